#include "platform/secure_store/secure_store.h"

#include <QCoroSignal>
#include <qt6keychain/keychain.h>

using namespace std::chrono_literals;

namespace {

// Runs a job of the keyring. True also if there was no such entry: the job's text is empty then.
template <class Job>
QCoro::Task<bool> finish(std::unique_ptr<Job> &job, QString key) {
    job->setAutoDelete(false);
    job->setKey(key);
    job->start();
    const auto ended = co_await qCoro(job.get(), &QKeychain::Job::finished, 10s);
    if (ended && (job->error() == QKeychain::NoError || job->error() == QKeychain::EntryNotFound)) co_return true;
    qWarning().noquote() << "[SecureStore] 密钥环不可用，密钥只保留到程序退出:" << job->errorString();
    if (!ended) job.release()->setAutoDelete(true); // it may still wait for somebody to type a password
    co_return false;
}

} // namespace

QCoro::Task<std::optional<QString>> SecureStore::read(QString key) {
    if (const auto held = withoutKeyring_.find(key); held != withoutKeyring_.end()) {
        const QString secret = held->second; // co_return would empty what is held
        co_return secret;
    }
    auto job = std::make_unique<QKeychain::ReadPasswordJob>(service_);
    const bool read = co_await finish(job, key);
    if (!read || job->error() == QKeychain::EntryNotFound) co_return std::nullopt;
    co_return job->textData();
}

QCoro::Task<bool> SecureStore::write(QString key, QString secret) {
    auto job = std::make_unique<QKeychain::WritePasswordJob>(service_);
    job->setTextData(secret);
    const bool written = co_await finish(job, key);
    if (written)
        withoutKeyring_.erase(key);
    else
        withoutKeyring_[key] = secret;
    co_return written;
}

QCoro::Task<bool> SecureStore::remove(QString key) {
    withoutKeyring_.erase(key);
    auto job = std::make_unique<QKeychain::DeletePasswordJob>(service_);
    const bool removed = co_await finish(job, key);
    co_return removed;
}
