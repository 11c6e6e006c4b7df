/*
 * Drives the support page: it gathers logs, sends a question, and reads the list of earlier ones
 * page by page. Each of these runs as a detached coroutine that notes shownAccount_ before it
 * waits and compares it afterwards, while a QPointer tells whether the model still lives. busy_
 * keeps gathering and sending apart, since they share logs_ and question_; reading the list runs
 * beside them under listLoading_. Errors reach the operator through say or message_.
 */
#include "cloud/feedback/feedback_model.h"

#include "core/log_redaction.h"

#include <QUuid>

namespace {

// Texts of errors can end up on the page, so each goes through the redaction for reports first.
QString told(const Problem &problem) { return redactForReport(problem.text()); }

} // namespace

FeedbackModel::FeedbackModel(AccountService &account, VendorApi &api, const LocaleService &locale, Navigator &navigator,
                             GatherLogs gatherLogs)
    : account_(account), api_(api), locale_(locale), navigator_(navigator), gatherLogs_(std::move(gatherLogs)),
      shownAccount_(presentAccount()) {
    connect(&account, &AccountService::changed, this, &FeedbackModel::followAccount);
    refresh();
}

void FeedbackModel::back() {
    const QList<Navigator::Page> &pages = navigator_.pages();
    if (pages.size() > 1)
        navigator_.close(pages.last().id);
    else
        navigator_.replaceRoute("/settings");
}

QStringList FeedbackModel::categories() const {
    return {"camera", "beauty", "audio", "print", "ai", "account", "suggestion", "other"};
}

QString FeedbackModel::shownTime(const QDateTime &time) const {
    return time.isValid() ? time.toString("yyyy-MM-dd HH:mm:ss") : "—";
}

// A known status is looked up, "open" as "support_status_open"; one that is not in the list
// appears as the server wrote it.
QString FeedbackModel::statusName(const QString &status) const {
    static const QStringList known{"open", "in_progress", "resolved"};
    return known.contains(status) ? locale_.text("support_status_" + status) : status;
}

QVariantList FeedbackModel::rows() const {
    QVariantList rows;
    for (const Feedback &feedback : list_.rows)
        rows << QVariantMap{{"id", feedback.id},
                            {"title", feedback.title},
                            {"time", shownTime(feedback.createdAt)},
                            {"status", statusName(feedback.status)},
                            {"answered", feedback.status == "resolved"}};
    return rows;
}

// Answers for the account before never reach the page: whoever waits for one compares the account.
void FeedbackModel::followAccount() {
    emit changed();
    // The signal also comes for changes that leave server and store as they were; then question,
    // logs and list must survive.
    if (shownAccount_ == presentAccount()) return;
    shownAccount_ = presentAccount();
    // busy_ is left alone here: a gather or send still under way clears it itself when it ends,
    // whatever the account is then.
    question_.reset();
    logs_.reset();
    list_ = {};
    listLoading_ = false;
    page_ = 1;
    emit listChanged();
    emit emptied();
    say(locale_.text("support_account_changed"));
    refresh();
}

void FeedbackModel::say(const QString &message) {
    message_ = message;
    emit changed();
}

void FeedbackModel::attachLogs(bool attach) {
    if (busy_) return;
    // Old logs go in either case, so attaching again gathers them afresh, and detaching needs no
    // more than this.
    logs_.reset();
    busy_ = attach;
    emit changed();
    if (attach) async::detach(this, gather(), [](const Problem &) {});
}

QCoro::Task<> FeedbackModel::gather() {
    const QPointer self = this;
    const Account account = shownAccount_;
    QString logs, problem;
    auto gathering = gatherLogs_();
    try {
        logs = co_await gathering;
    } catch (const std::exception &error) {
        problem = told(Problem::of(error));
    }
    if (!self) co_return;
    busy_ = false;
    // Logs that turn out empty still count as attached, since logs_ then holds a value. For
    // another account neither the logs nor the error are kept.
    if (account == shownAccount_ && problem.isEmpty()) logs_ = logs;
    if (account == shownAccount_ && !problem.isEmpty())
        message_ = locale_.text("support_logs_failed", {{"reason", problem}});
    emit changed();
}

void FeedbackModel::submit(const QString &title, const QString &description) {
    if (busy_ || !isSignedIn()) return;
    if (title.trimmed().isEmpty() || description.trimmed().isEmpty()) return say(locale_.text("support_incomplete"));
    // A question without an answer goes out again with its first id, texts, category and logs;
    // what is typed by then is checked for being empty but not sent. Only startAnew, a success or
    // another account makes room for a new one.
    if (!question_)
        question_ = {QUuid::createUuid().toString(QUuid::WithoutBraces), title.trimmed(), description.trimmed(),
                     category_, logs_};
    busy_ = true;
    // Its changed signal also tells the page of busy_ and question_, which were set just before.
    say({});
    async::detach(this, send(), [](const Problem &) {});
}

QCoro::Task<> FeedbackModel::send() {
    const QPointer self = this;
    const Account account = shownAccount_;
    // A copy, because startAnew or followAccount may reset question_ while the request is under
    // way.
    const SupportRequests::Question question = *question_;
    QString id, problem;
    auto sending = requests_.send(question);
    try {
        id = co_await sending;
    } catch (const Problem &caught) {
        problem = told(caught);
    }
    if (!self) co_return;
    busy_ = false;
    // followAccount has already emptied the page for the new account, so only the end of busy_ is
    // left to tell.
    if (account != shownAccount_) {
        emit changed();
        co_return;
    }
    // question_ stays after a failure, so the next submit repeats it.
    if (!problem.isEmpty()) {
        say(locale_.text("support_not_sent", {{"reason", problem}}));
        co_return;
    }
    question_.reset();
    logs_.reset();
    // Back to the first page, which the refresh below then reads.
    page_ = 1;
    emit emptied();
    say(locale_.text("support_sent", {{"id", id}}));
    refresh();
}

void FeedbackModel::startAnew() {
    question_.reset();
    say(locale_.text("support_anew"));
}

void FeedbackModel::refresh() {
    if (isSignedIn()) async::detach(this, load(), [](const Problem &) {});
}

void FeedbackModel::turnPage(int by) {
    // Never below 1: from page 1, a step of -1 reads page 1 again.
    page_ = std::max(1, page_ + by);
    refresh();
}

QCoro::Task<> FeedbackModel::load() {
    const QPointer self = this;
    const Account account = shownAccount_;
    // Kept to recognise an answer that comes after the operator has turned the page: if 2 was
    // asked for and page_ is 3 by then, the answer for 2 is dropped.
    const int page = page_;
    listLoading_ = true;
    emit listChanged();
    SupportRequests::Page list;
    QString problem;
    auto loading = requests_.list(page);
    try {
        list = co_await loading;
    } catch (const Problem &caught) {
        problem = told(caught);
    }
    if (!self || account != shownAccount_ || page != page_) co_return; // a newer one is on its way
    listLoading_ = false;
    // After a failure the rows read before stay in view.
    if (problem.isEmpty())
        list_ = list;
    else
        say(problem);
    emit listChanged();
}

void FeedbackModel::open(const QString &id) {
    async::detach(this, show(id), [](const Problem &) {});
}

QCoro::Task<> FeedbackModel::show(QString id) {
    const QPointer self = this;
    const Account account = shownAccount_;
    Feedback found;
    QString problem;
    auto finding = requests_.find(id);
    try {
        found = co_await finding;
    } catch (const Problem &caught) {
        problem = told(caught);
    }
    if (!self || account != shownAccount_) co_return;
    if (!problem.isEmpty()) {
        say(problem);
        co_return;
    }
    QVariantList history;
    for (const Feedback::Reply &reply : found.history)
        history << QVariantMap{
            {"time", shownTime(reply.createdAt)}, {"status", statusName(reply.status)}, {"text", reply.text}};
    // The details are not stored in the model; they go to the page with this signal, and only
    // after a success.
    emit opened({{"id", found.id},
                 {"title", found.title},
                 {"status", statusName(found.status)},
                 {"time", shownTime(found.createdAt)},
                 {"message", found.message},
                 {"reply", found.reply},
                 {"history", history}});
}
