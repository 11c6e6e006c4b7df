/*
 * Sends a store's questions to support, lists them by page and fetches single ones. Each call
 * throws before any request if nobody is signed in, and otherwise asks as the store. Listed rows
 * and single questions go through the same feedbackOf, so both are read by the same rules.
 */
#include "cloud/core/support_requests.h"

#include "base/json.h"
#include "core/build_info.h"
#include "core/log_redaction.h"

#include <QSysInfo>

namespace {

QDateTime timeOf(const QJsonObject &object) {
    // Zero is a real moment, the start of 1970, so a missing time is read as -1 and becomes an
    // invalid QDateTime.
    const qint64 seconds = json::integer(object, u"createdAt", -1);
    return seconds < 0 ? QDateTime() : QDateTime::fromSecsSinceEpoch(seconds);
}

Feedback feedbackOf(const QJsonObject &object) {
    Feedback feedback{.id = json::text(object, u"id"),
                      .title = json::text(object, u"title"),
                      .status = json::text(object, u"status"),
                      .message = json::text(object, u"message"),
                      .reply = json::text(object, u"reply"),
                      .createdAt = timeOf(object)};
    for (const QJsonValue &entry : json::array(object, u"history")) {
        const QJsonObject reply = entry.toObject();
        feedback.history << Feedback::Reply{timeOf(reply), json::text(reply, u"status"), json::text(reply, u"reply")};
    }
    return feedback;
}

} // namespace

QCoro::Task<QString> SupportRequests::send(Question question) {
    if (!api_.isSignedIn()) throw Problem("请先登录账户再提交反馈");
    // The system's name is redacted before it is cut to 200 characters, so the cut can't split
    // something that redaction would have known whole.
    const QString system = QSysInfo::prettyProductName() + ", " + QSysInfo::kernelVersion();
    QJsonObject body{{"appVersion", build::version()},
                     {"appBuild", build::number()},
                     {"platform", "macos"}, // as the server knows booths
                     {"osVersion", redactForReport(system).left(200)},
                     {"machineId", api_.machineId()},
                     {"requestId", question.requestId},
                     {"title", question.title},
                     {"message", question.message},
                     {"category", question.category}};
    // Without logs the key is left out altogether, not sent empty.
    if (question.logs) body["logs"] = *question.logs;
    auto asking = api_.askAsStore({.method = "POST", .path = "/api/store/support", .body = body});
    const QJsonObject answer = co_await asking;
    const QString id = json::text(json::object(answer, u"feedback"), u"id");
    if (id.isEmpty()) throw Problem("会员服务器返回格式异常", "no_id"); // so that it is sent again
    co_return id;
}

QCoro::Task<SupportRequests::Page> SupportRequests::list(int page) {
    if (!api_.isSignedIn()) throw Problem("请先登录账户查看反馈");
    // Page numbers start at 1, so with 20 to a page, page 3 asks for the 41st to the 60th
    // question.
    const QUrlQuery query{{"page", QString::number(page)}, {"pageSize", QString::number(pageSize)}};
    auto asking = api_.askAsStore({.path = "/api/store/support", .query = query});
    const QJsonObject answer = co_await asking;
    // The total is read from the answer and not counted, since rows holds one page only.
    Page result{.total = json::integer(answer, u"total")};
    for (const QJsonValue &row : json::array(answer, u"rows"))
        result.rows << feedbackOf(row.toObject());
    co_return result;
}

QCoro::Task<Feedback> SupportRequests::find(QString id) {
    if (!api_.isSignedIn()) throw Problem("请先登录账户查看反馈");
    // The id must stay one segment of the path: a "/" in it is sent as "%2F".
    const QString path = "/api/store/support/" + QString::fromLatin1(QUrl::toPercentEncoding(id));
    auto asking = api_.askAsStore({.path = path});
    const QJsonObject answer = co_await asking;
    co_return feedbackOf(json::object(answer, u"feedback"));
}
