/*
 * Asks the vendor's API about AI jobs and turns each answer into an AiJobStatus or a Problem for
 * the operator. The caller first takes an Owner from connect() and hands it to submit() or
 * status(). Both build a call and leave the rest to ask(), which compares the Owner with the
 * present connection before sending and again once the answer is there. readJobAnswer() then
 * decodes it in a worker.
 */
#include "templates/ai_job_client.h"

#include "base/json.h"
#include "base/worker.h"

namespace {

// In base64, 12 MiB of picture become 16 MiB of text, so an answer of 18 MiB leaves 2 MiB for the
// rest of its JSON.
constexpr qint64 mostAnswerBytes = 18 << 20, mostPictureBytes = 12 << 20, mostPixels = 24'000'000;

Problem problemOf(const Problem &failure) {
    const QString &code = failure.code();
    const QString text = code == HttpClient::timedOut ? "网络等待超时，任务可能仍在生成；请继续查询同一任务"
                         : code == HttpClient::tooLarge ? "生成响应超过大小限制"
                                                        : "无法连接模板生成服务，请检查网络后继续查询";
    // An answer that is too large gets the code of an unusable picture, while other failures keep
    // their own.
    return Problem(text, code == HttpClient::tooLarge ? AiJobClient::unusablePicture : code, failure.logged());
}

bool isWhole(const QByteArray &picture, const QString &mime, QSize size) {
    // Only the first bytes are compared with the type that the server names; the picture isn't
    // decoded here.
    const bool isNamedRightly = (mime == "image/jpeg" && picture.startsWith("\xFF\xD8")) ||
                                (mime == "image/png" && picture.startsWith("\x89P"));
    return isNamedRightly && picture.size() >= 8 && picture.size() <= mostPictureBytes && !size.isEmpty() &&
           qint64(size.width()) * size.height() <= mostPixels;
}

void readPicture(const QJsonObject &answer, AiJobStatus &status) {
    const QJsonObject result = json::object(answer, u"result");
    if (!result["imageBase64"].isString()) throw Problem("后台未返回生成图片", AiJobClient::unusablePicture);
    const QByteArray text = result["imageBase64"].toString().toLatin1();
    // Without this option Qt would skip characters that aren't base64 and return a damaged picture
    // as if it were good.
    const auto picture = QByteArray::fromBase64Encoding(text, QByteArray::AbortOnBase64DecodingErrors);
    const auto side = [&](QStringView name) {
        // Clamped while still a double, as a huge number wouldn't fit an int. The upper end is one
        // above the pixel limit, so such a side fails isWhole() even if the other is 1; a negative
        // side becomes 0 and makes the size empty.
        return int(std::clamp(json::number(result, name), 0.0, double(mostPixels + 1)));
    };
    status.size = {side(u"width"), side(u"height")};
    if (!picture || !isWhole(*picture, json::text(result, u"mime"), status.size))
        throw Problem("生成图片无效，请联系管理员", AiJobClient::unusablePicture);
    status.picture = *picture;
}

} // namespace

AiJobStatus readJobAnswer(const HttpAnswer &answer) {
    const auto object = json::parseObject(answer.body);
    // Parsed before the HTTP status is looked at, since a refusal may bring its own text under
    // "error".
    if (!object) throw Problem("后台返回格式异常", "no_json", "HTTP " + QString::number(answer.status));
    if (!answer.isGood()) {
        const QString text = QStringLiteral("模板生成服务暂不可用 (%1)").arg(answer.status);
        throw Problem(json::text(*object, u"error", text), VendorApi::refusalCode(answer.status));
    }
    // The order must be that of AiJobStatus::State, because the index is cast to it: "succeeded"
    // is 2, as is Succeeded. An unknown word gives -1 and is refused below.
    const qsizetype state =
        QStringList{"queued", "running", "succeeded", "failed"}.indexOf(json::text(*object, u"status"));
    AiJobStatus status{.id = json::text(*object, u"id"), .error = json::text(*object, u"error")};
    if (status.id.isEmpty() || state < 0) throw Problem("后台任务状态无效", "no_status");
    status.state = AiJobStatus::State(state);
    if (status.state == AiJobStatus::Succeeded) readPicture(*object, status);
    return status;
}

AiJobClient::Owner AiJobClient::connect() const {
    if (!api_.isCloudReady() || api_.machineId().isEmpty())
        throw Problem("请先在云端绑定用户并连接后台，再使用 AI 模板复刻", "not_connected");
    return owner();
}

void AiJobClient::check(const Owner &expected) const {
    if (!api_.isCloudReady() || owner() != expected)
        throw Problem("云端账号或连接已改变，请重新进入模板复刻", VendorApi::connectionChanged);
}

QCoro::Task<AiJobStatus> AiJobClient::submit(Owner owner, QString requestId, AiTemplateRequest request,
                                             QByteArray reference) {
    // This is no coroutine itself, so what requestBody() throws for a bad request leaves the call
    // at once and not through the task.
    return ask(owner, {.method = "POST", .body = requestBody(request, requestId)}, reference);
}

QCoro::Task<AiJobStatus> AiJobClient::status(Owner owner, QString job) {
    // Encoded, so that a slash or question mark in the id stays part of this one path segment.
    return ask(owner, {.path = "/" + QString::fromLatin1(QUrl::toPercentEncoding(job))}, {});
}

// On a weak line a reference may take longer than any fixed time, and as long as it moves it will arrive.
QCoro::Task<AiJobStatus> AiJobClient::ask(Owner owner, VendorCall call, QByteArray picture) {
    check(owner);
    call.path.prepend("/api/ai/templates/jobs");
    call.query.addQueryItem("machineId", owner.machine);
    call.limit = {};
    std::optional<Problem> failure;
    HttpAnswer answer;
    auto asking = api_.orderAsMachine(call, picture);
    try {
        answer = co_await asking;
        if (answer.status == 403) { // the server doesn't know this booth, or no longer, and has done nothing
            co_await machine_.heartbeat();
            // The account may have changed during the heartbeat, and the second call must not go
            // out for another store.
            check(owner);
            auto again = api_.orderAsMachine(call, picture);
            answer = co_await again;
        }
    } catch (const Problem &problem) {
        failure = problemOf(problem);
    }
    // Comes before the failure is thrown: if the account has changed as well, the operator reads
    // that and not a network error.
    check(owner);
    if (failure) throw *failure;
    if (answer.body.size() > mostAnswerBytes) throw problemOf(Problem({}, HttpClient::tooLarge));
    // Decoding megabytes of base64 would hold up the calling thread.
    auto reading = async::inWorker([answer] { return readJobAnswer(answer); });
    co_return co_await reading;
}
