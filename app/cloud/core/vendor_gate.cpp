/*
 * Keeps a record for each server, and for each slow part of one, of its failures in a row and the
 * time before which it isn't asked again. A request in that pause fails at once. While a server
 * has yet to answer or has failed last, one request serves as the trial and the others wait for
 * its end; after a good answer they run side by side.
 */
#include "cloud/core/vendor_gate.h"

namespace {

bool isAway(const Problem &problem) {
    return problem.code() == HttpClient::timedOut || problem.code() == HttpClient::unreachable ||
           problem.code() == HttpClient::untrusted; // somebody else answers at its address
}

} // namespace

ServerAway::ServerAway(const QString &server, const QString &cause)
    : Problem("后台暂不可用，正在自动重连 (" + server + ")", VendorGate::away), cause(cause) {}

std::chrono::seconds pauseAfter(int failures) {
    // The third failure gives 5 << 2 = 20 s, the seventh 320, cut to 300. The clamp keeps the
    // shift small however long the server is away.
    return std::chrono::seconds(std::min(5 << std::clamp(failures - 1, 0, 6), 300));
}

QCoro::Task<HttpAnswer> VendorGate::pass(QString server, std::function<QCoro::Task<HttpAnswer>()> send, QString part) {
    if (now_() < servers_[server].nextTry) throw ServerAway(server, {});
    server += part;
    Health &health = servers_[server]; // stays where it is
    if (health.trial.isValid() && !health.trial.isFinished()) {
        QFuture<void> trial = health.trial;
        co_await trial;
        if (health.failures > 0) throw ServerAway(server, health.lastFailure);
    }
    if (now_() < health.nextTry) throw ServerAway(server, {});

    QPromise<void> trial;
    trial.start();
    // Runs on every way out, also when send fails; otherwise those waiting for the trial would
    // wait on.
    const auto end = qScopeGuard([&trial] { trial.finish(); });
    if (!health.hasAnswered || health.failures > 0) health.trial = trial.future();

    HttpAnswer answer;
    auto sending = send();
    try {
        answer = co_await sending;
    } catch (const Problem &problem) {
        if (!isAway(problem)) throw;
        countFailure(server, health, problem);
        throw ServerAway(server, problem.code());
    }
    health.hasAnswered = true;
    health.nextTry = {};
    if (std::exchange(health.failures, 0) > 0) {
        qInfo().noquote() << "[VendorCloud] 后台连接已恢复:" << server;
        emit changed();
    }
    co_return answer;
}

void VendorGate::retryNow(const QString &server) { servers_[server].nextTry = {}; }

// Of several requests that were under way together, each counts and the first one tells.
void VendorGate::countFailure(const QString &server, Health &health, const Problem &problem) {
    // Has to be read before nextTry moves: failures that arrive within the new pause find it ahead
    // and stay quiet.
    const bool isNews = health.nextTry <= now_();
    health.lastFailure = problem.code();
    const auto pause = pauseAfter(++health.failures);
    health.nextTry = now_() + pause;
    if (!isNews) return;
    qWarning().noquote()
        << QStringLiteral("[VendorCloud] ⚠️ 请求暂不可用: %1 (%2)；%3s后探测，本地拍摄打印继续")
               .arg(server, problem.logged())
               .arg(pause.count());
    emit changed();
}
