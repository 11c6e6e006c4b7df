#pragma once

#include "base/async.h"
#include "core/app_mode.h"

#include <QVariant>
#include <map>
#include <set>

// Which pages are open, by route name; the last one is seen. Pages and services call it, the window shows what it
// holds. A page that has a question is left only after its answer: what was asked for then happens, or doesn't.
class Navigator : public QObject {
    Q_OBJECT

public:
    struct Page {
        int id = 0;
        QString route;
        QVariantMap arguments;
    };
    // Gets what leaves the page, and calls it if the page may go: at once, later or never.
    using Question = std::function<void(std::function<void()> leave)>;

    struct Target {
        QString route;
        QVariantMap arguments;
    };
    // Prepares what a page needs before it opens, or names another page that opens in its place.
    using Entrance = std::function<Target(const QVariantMap &arguments)>;

    static constexpr const char *startPage = "/dashboard"; // "/" is another name for it
    static QString nameOf(const QString &route) { return route == "/" ? startPage : route; }

    explicit Navigator(AppModeHolder &mode) : mode_(mode) {}

    // Only these can be opened; asking for another logs a line and does nothing.
    void setRoutes(std::set<QString> routes) { routes_ = std::move(routes); }

    void setEntrance(const QString &route, Entrance entrance); // once for each route

    // Puts a page on top of the others.
    void openRoute(const QString &route, const QVariantMap &arguments = {});
    // The same, and waits for what the page closes with: nothing if it was closed by its frame or replaced.
    QCoro::Task<QVariant> askRoute(QString route, QVariantMap arguments = {});
    // Puts a page in the place of the one on top: how the console changes between its pages. If it is open already
    // below, that one is shown again, so the pages never pile up.
    void replaceRoute(const QString &route, const QVariantMap &arguments = {});
    // Gives the booth back to the guests: nothing stays open but their start page.
    void enterKioskHome();

    // Behind the last page lies the start page.
    void close(int page, const QVariant &result = {});
    void closeAll(); // at the program's end, so that nobody waits for a page any more
    // Before the program ends: `go` is called when all pages may be left.
    void askAll(std::function<void()> go);
    void setQuestion(int page, Question question) { questions_[page] = std::move(question); }

    const QList<Page> &pages() const { return pages_; }
    QString currentRoute() const { return pages_.isEmpty() ? QString() : pages_.last().route; }
    bool isTopmost(int page) const { return !pages_.isEmpty() && pages_.last().id == page; }

signals:
    void changed();

private:
    // Asks the topmost question of the pages from `first` on, and calls `again` if that one may go. False if none has
    // any.
    bool asks(qsizetype first, std::function<void()> again);
    int push(QString route, QVariantMap arguments); // 0 if there is no such route
    void remove(qsizetype index, const QVariant &result);

    AppModeHolder &mode_;
    std::set<QString> routes_;
    std::map<QString, Entrance> entrances_;
    QList<Page> pages_;
    int lastId_ = 0;
    std::map<int, QPromise<QVariant>> waiting_; // for what the page closes with
    std::map<int, Question> questions_;
};
