#include "platform/secure_store/secure_store.h"

#include <QCoroDBusPendingCall>
#include <QCoroSignal>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <qt6keychain/keychain.h>

using namespace std::chrono_literals;

namespace {

// Runs a job of the keyring. True also if there was no such entry: the job's text is empty then.
template <class Job>
QCoro::Task<bool> finish(std::unique_ptr<Job> &job, QString key, std::chrono::milliseconds limit = 10s) {
    job->setAutoDelete(false);
    job->setKey(key);
    job->start();
    const auto ended = co_await qCoro(job.get(), &QKeychain::Job::finished, limit);
    if (ended && (job->error() == QKeychain::NoError || job->error() == QKeychain::EntryNotFound)) co_return true;
    qWarning().noquote() << "[SecureStore] 密钥环不可用，密钥只保留到程序退出:" << job->errorString();
    if (!ended) job.release()->setAutoDelete(true); // it may still wait for somebody to type a password
    co_return false;
}

QCoro::Task<QVariantList> askKeyring(QString path, QString interface, QString method, QVariantList arguments = {}) {
    auto call =
        QDBusMessage::createMethodCall("org.freedesktop.secrets", path, "org.freedesktop.Secret." + interface, method);
    call.setArguments(arguments);
    const QDBusPendingCall answer = QDBusConnection::sessionBus().asyncCall(call, 5000);
    const QDBusMessage message = co_await answer;
    co_return message.type() == QDBusMessage::ReplyMessage ? message.arguments() : QVariantList();
}

QString pathIn(const QVariantList &answer, qsizetype place) {
    return answer.value(place).value<QDBusObjectPath>().path();
}

} // namespace

// The keyring's own library would open its dialog at the first question. Asked like this, the keyring opens if it can,
// and else prepares a dialog that nobody has to show.
QCoro::Task<bool> SecureStore::isOpen() const {
    const QString service = "/org/freedesktop/secrets";
    auto finding = askKeyring(service, "Service", "ReadAlias", {"default"});
    const QVariantList found = co_await finding;
    const QString keyring = pathIn(found, 0);
    if (keyring.size() < 2) co_return false; // there is none yet
    const auto keyrings = QVariant::fromValue(QList{QDBusObjectPath(keyring)});
    auto opening = askKeyring(service, "Service", "Unlock", {keyrings});
    const QVariantList opened = co_await opening;
    const QString dialog = pathIn(opened, 1);
    if (dialog.size() < 2) co_return !dialog.isEmpty();
    auto dismissing = askKeyring(dialog, "Prompt", "Dismiss");
    co_await dismissing;
    co_return false;
}

QCoro::Task<bool> SecureStore::unlock() {
    bool isOpened = co_await isOpen();
    if (!isOpened) {
        // Whoever writes is asked for the password, or for a new one if there is no keyring yet.
        auto opening = writeToKeyring("unlocked", Secret("1"), 3min);
        isOpened = co_await opening;
    }
    if (!isOpened) co_return false;
    const auto waiting = std::exchange(withoutKeyring_, {});
    for (const auto &[key, secret] : waiting) {
        auto writing = write(key, secret);
        co_await writing;
    }
    co_return true;
}

QCoro::Task<std::optional<Secret>> SecureStore::read(QString key) {
    if (const auto held = withoutKeyring_.find(key); held != withoutKeyring_.end()) {
        const Secret secret = held->second; // co_return would empty what is held
        co_return secret;
    }
    const bool answers = co_await isOpen();
    if (!answers) co_return std::nullopt;
    auto job = std::make_unique<QKeychain::ReadPasswordJob>(service_);
    const bool read = co_await finish(job, key);
    if (!read) co_return std::nullopt;
    co_return Secret(job->textData());
}

QCoro::Task<bool> SecureStore::write(QString key, Secret secret) {
    bool written = co_await isOpen();
    if (written) {
        auto writing = writeToKeyring(key, secret, 10s);
        written = co_await writing;
    }
    if (written)
        withoutKeyring_.erase(key);
    else
        withoutKeyring_[key] = secret;
    co_return written;
}

QCoro::Task<bool> SecureStore::writeToKeyring(QString key, Secret secret, std::chrono::milliseconds limit) {
    auto job = std::make_unique<QKeychain::WritePasswordJob>(service_);
    job->setTextData(secret.reveal());
    const bool written = co_await finish(job, key, limit);
    co_return written;
}

QCoro::Task<bool> SecureStore::remove(QString key) {
    withoutKeyring_.erase(key);
    const bool answers = co_await isOpen();
    if (!answers) co_return false;
    auto job = std::make_unique<QKeychain::DeletePasswordJob>(service_);
    const bool removed = co_await finish(job, key);
    co_return removed;
}
