#pragma once

#include "base/chain.h"

// A page's changes on their way to the camera: one at a time, each when its control has rested for a moment. A newer
// change of the same setting takes the place of one that has not begun. What the page has shown reaches the camera, in
// order, whatever becomes of the page.
class ParamWriteQueue : public QObject {
    Q_OBJECT

public:
    using Job = std::function<QCoro::Task<>()>;

    ~ParamWriteQueue() override { writeAll(); }

    // `job` writes it and tells the page; `write` does without one.
    void schedule(const QString &name, std::chrono::milliseconds pause, const Job &job, const Job &write);
    void drop() { waiting_.clear(); } // the camera has gone
    void writeAll();                  // at once; the page doesn't hear of it
    QCoro::Task<> writeAllAndWait();  // for what runs as well

private:
    struct Change {
        QString name;
        int ticket = 0;
        Job write;
    };
    void begin(int ticket, const Job &job);
    bool take(int ticket); // false: it is no longer wanted

    async::Chain chain_;
    QList<Change> waiting_; // the newest of each setting
    int lastTicket_ = 0;
};
