#pragma once

#include "base/chain.h"

#include <QHash>

// A page's changes on their way to the camera: one at a time, each when its control has rested for a moment. A newer
// change of the same setting takes the place of one that has not begun. What runs ends in order, whatever becomes of
// the page.
class ParamWriteQueue : public QObject {
    Q_OBJECT

public:
    using Job = std::function<QCoro::Task<>()>;

    void schedule(const QString &name, std::chrono::milliseconds pause, const Job &job);
    void cancelAll() { wanted_.clear(); }
    QCoro::Task<> cancelAndWait(); // for the one that runs

private:
    bool isWanted(const QString &name, int ticket) const { return wanted_.value(name) == ticket; }
    void begin(const QString &name, int ticket, const Job &job);

    async::Chain chain_;
    QHash<QString, int> wanted_; // the ticket of each setting's newest change
    int lastTicket_ = 0;
};
