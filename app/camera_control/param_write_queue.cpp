#include "camera_control/param_write_queue.h"

#include <QDebug>
#include <QPointer>

static QCoro::Task<> nothing() { co_return; }

void ParamWriteQueue::schedule(const QString &name, std::chrono::milliseconds pause, const Job &job) {
    const int ticket = wanted_[name] = ++lastTicket_;
    QTimer::singleShot(pause, this, [this, name, ticket, job] { begin(name, ticket, job); });
}

void ParamWriteQueue::begin(const QString &name, int ticket, const Job &job) {
    if (!isWanted(name, ticket)) return;
    const auto run = [self = QPointer(this), name, ticket, job] {
        return self && self->isWanted(name, ticket) ? job() : nothing();
    };
    async::detach(this, chain_.run(run),
                  [](const Problem &problem) { qWarning().noquote() << "[DeviceCenter]" << problem.logged(); });
}

QCoro::Task<> ParamWriteQueue::cancelAndWait() {
    cancelAll();
    return chain_.run(nothing);
}
