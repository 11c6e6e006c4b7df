#pragma once

#include "cloud/core/account_service.h"
#include "cloud/core/support_requests.h"
#include "core/locale_service.h"
#include "core/navigator.h"

#include <QtQml/qqmlregistration.h>

// The page on which the operator asks the maker's support and reads its answers. What is typed stands in the page; a
// question that was sent without an answer stays here, as it was, until that has come or the operator drops it.
class FeedbackModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool signedIn READ isSignedIn NOTIFY changed)
    Q_PROPERTY(QString storeName READ storeName NOTIFY changed)
    Q_PROPERTY(QStringList categories READ categories CONSTANT)
    Q_PROPERTY(QString category MEMBER category_ NOTIFY changed)
    Q_PROPERTY(bool logsAttached READ areLogsAttached NOTIFY changed)
    Q_PROPERTY(QString logs READ logs NOTIFY changed) // exactly what goes along
    Q_PROPERTY(int logsSize READ logsSize NOTIFY changed)
    Q_PROPERTY(bool busy READ isBusy NOTIFY changed)
    Q_PROPERTY(bool unanswered READ isUnanswered NOTIFY changed)
    Q_PROPERTY(QString message READ message NOTIFY changed)
    Q_PROPERTY(QVariantList rows READ rows NOTIFY listChanged)
    Q_PROPERTY(int total READ total NOTIFY listChanged)
    Q_PROPERTY(int page READ page NOTIFY listChanged)
    Q_PROPERTY(bool listLoading READ isListLoading NOTIFY listChanged)
    Q_PROPERTY(bool hasNextPage READ hasNextPage NOTIFY listChanged)

public:
    using GatherLogs = std::function<QCoro::Task<QString>()>;

    FeedbackModel(AccountService &account, VendorApi &api, const LocaleService &locale, Navigator &navigator,
                  GatherLogs gatherLogs);

    bool isSignedIn() const { return account_.isSignedIn(); }
    QString storeName() const { return account_.storeName(); }
    QStringList categories() const;
    bool areLogsAttached() const { return logs_.has_value(); }
    QString logs() const { return logs_.value_or(QString()); }
    int logsSize() const { return int(logs().toUtf8().size()); }
    bool isBusy() const { return busy_; }
    bool isUnanswered() const { return question_.has_value(); }
    QString message() const { return message_; }
    QVariantList rows() const;
    int total() const { return int(list_.total); }
    int page() const { return page_; }
    bool isListLoading() const { return listLoading_; }
    bool hasNextPage() const { return qint64(page_) * SupportRequests::pageSize < list_.total; }

    Q_INVOKABLE void attachLogs(bool attach);
    Q_INVOKABLE void submit(const QString &title, const QString &description);
    Q_INVOKABLE void startAnew(); // the unanswered question is let go
    Q_INVOKABLE void refresh();
    Q_INVOKABLE void turnPage(int by);
    Q_INVOKABLE void open(const QString &id);
    Q_INVOKABLE void signIn() { navigator_.openRoute("/account-center"); }
    Q_INVOKABLE void back(); // to the page before; the settings if there is none

signals:
    void changed();
    void listChanged();
    void emptied(); // what was typed has arrived, or belongs to another account
    void opened(const QVariantMap &feedback);

private:
    using Account = std::pair<QString, QString>; // server and store

    Account presentAccount() const { return {api_.base(), account_.storeId()}; }
    QString shownTime(const QDateTime &time) const;
    QString statusName(const QString &status) const;
    void followAccount();
    void say(const QString &message);
    QCoro::Task<> gather();
    QCoro::Task<> send();
    QCoro::Task<> load();
    QCoro::Task<> show(QString id);

    AccountService &account_;
    VendorApi &api_;
    const LocaleService &locale_;
    Navigator &navigator_;
    const GatherLogs gatherLogs_;
    SupportRequests requests_{api_};
    Account shownAccount_;
    QString category_ = "other", message_;
    std::optional<QString> logs_;
    std::optional<SupportRequests::Question> question_; // sent, and not answered yet
    bool busy_ = false, listLoading_ = false;
    SupportRequests::Page list_;
    int page_ = 1;
};
