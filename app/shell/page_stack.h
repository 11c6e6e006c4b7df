#pragma once

#include "core/page_handle.h"
#include "shell/route_table.h"

#include <QPointer>
#include <QQuickItem>

// One opened page with its view model. A page asks for others by signals that it may declare:
//   signal openRoute(string route, var values)      // values: what the page behind the route wants to know, or nothing
//   signal closePage(var result)
class OpenPage : public QObject {
    Q_OBJECT

public:
    OpenPage(const Navigator::Page &page, Navigator &navigator)
        : page_(page), navigator_(navigator), handle_(navigator, page) {}
    ~OpenPage() override;

    // Never fails: a page that is broken shows its title and says so.
    void create(const RouteTable::Route &route, QQuickItem &stack);
    int id() const { return page_.id; }
    QQuickItem *item() const { return item_; }

private slots:
    void openRoute(const QString &route, const QVariant &values) { navigator_.openRoute(route, values.toMap()); }
    void closePage(const QVariant &result) { handle_.close(result); }

private:
    const Navigator::Page page_;
    Navigator &navigator_;
    PageHandle handle_;
    std::unique_ptr<QObject> model_;
    QPointer<QQuickItem> item_; // dies before the model that it shows
};

// Shows the page on top of the navigator's. Those below rest unseen, with their dialogs.
class PageStack : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT

public:
    void show(Navigator &navigator, const RouteTable &routes, const AppModeHolder &mode);
    bool hasDialog() const { return dialogs_ > 0; }

signals:
    void dialogOpened(); // told at once, before anybody has it say something

protected:
    void geometryChange(const QRectF &now, const QRectF &before) override;
    void itemChange(ItemChange change, const ItemChangeData &data) override;
    bool eventFilter(QObject *target, QEvent *event) override;

private:
    struct Tap {
        QPointF place;
        quint64 time = 0;
        QPointer<const QQuickItem> target; // that took it
        QPointer<const QQuickItem> line;   // of text, finished by Enter
    };

    void update();
    void showPages(QList<Navigator::Page> pages);
    void closeDialogs(bool coveredOnly);
    void closeLateDialogs() { closeDialogs(true); } // a slow answer has opened them
    void countDialogs();
    const QQuickItem *targetAt(QPointF place) const;
    const QQuickItem *onceAt(QPointF place) const;
    bool isNeedless(QPointF place, quint64 time, bool isSecond, const QQuickItem *line = nullptr);

    Navigator *navigator_ = nullptr;
    const RouteTable *routes_ = nullptr;
    const AppModeHolder *mode_ = nullptr;
    std::vector<std::unique_ptr<OpenPage>> open_;
    bool updating_ = false, outdated_ = false;
    qsizetype dialogs_ = 0;
    Tap lastTap_;
    quint64 judged_ = 0; // the time of the last one, and what was found
    bool wasNeedless_ = false;
};
