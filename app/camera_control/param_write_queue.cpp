/*
 * Holds back changes until their timers fire, then passes them to one chain. A ticket decides
 * whether a change is still wanted.
 */
#include "camera_control/param_write_queue.h"

#include <QDebug>
#include <QPointer>

static QCoro::Task<> nothing() { co_return; }

static void logProblem(const Problem &problem) { qWarning().noquote() << "[DeviceCenter]" << problem.logged(); }

void ParamWriteQueue::schedule(const QString &name, std::chrono::milliseconds pause, const Job &job, const Job &write) {
    const int ticket = ++lastTicket_;
    // The replaced change's timer still fires, but take no longer finds its ticket.
    waiting_.removeIf([&](const Change &change) { return change.name == name; });
    waiting_ << Change{name, ticket, write};
    QTimer::singleShot(pause, this, [this, ticket, job] { begin(ticket, job); });
}

void ParamWriteQueue::begin(int ticket, const Job &job) {
    // The ticket is taken when the chain gets to the job, not when the timer fires, so a newer
    // change can still replace it while it queues.
    const auto run = [self = QPointer(this), ticket, job] { return self && self->take(ticket) ? job() : nothing(); };
    async::detach(this, chain_.run(run), logProblem);
}

bool ParamWriteQueue::take(int ticket) {
    return waiting_.removeIf([ticket](const Change &change) { return change.ticket == ticket; }) > 0;
}

void ParamWriteQueue::writeAll() {
    for (const Change &change : std::exchange(waiting_, {}))
        async::detach(this, chain_.run(change.write), logProblem);
}

QCoro::Task<> ParamWriteQueue::writeAllAndWait() {
    writeAll();
    // An empty job at the end of the chain finishes after those queued before it.
    return chain_.run(nothing);
}
