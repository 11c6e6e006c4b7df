#pragma once

#include "base/queued_file_writer.h"
#include "core/app_log.h"

#include <QDateTime>

// Watches the booth over days without people: notices at the next start that the last run ended badly, keeps what went
// wrong, and logs the memory every minute.
class StabilityMonitor : public QObject {
    Q_OBJECT

public:
    struct Pictures { // decoded, in memory
        int count = 0;
        qint64 bytes = 0;
    };

    StabilityMonitor(AppLog &log, QueuedFileWriter &writer);
    ~StabilityMonitor() override;

    QCoro::Task<> start(); // when the log has its file; without one there is nothing to watch with
    QCoro::Task<> markClean();

    // Who shows pictures tells how many there are.
    void setPictures(std::function<Pictures()> pictures) { pictures_ = std::move(pictures); }

    // An error that nobody caught, on the disk before this returns.
    void recordCrash(const QString &kind, const QString &message, const QString &stack = {});

private:
    QCoro::Task<> reportLastSession();
    enum State { Running, Clean };
    QCoro::Task<> writeMarker(State state);
    QCoro::Task<> writeMarkerNow(State state);
    QCoro::Task<> healthTick();
    void tick();
    QString sessionFile() const { return folder_ + "/session.txt"; }

    std::function<Pictures()> pictures_ = [] { return Pictures(); };
    AppLog &log_;
    QueuedFileWriter &writer_;
    QString folder_;
    QDateTime startedAt_;
    qint64 residentMb_ = 0;
    bool closed_ = false;
    QTimer firstTick_, ticks_;
    async::Chain markers_;
};

// The last bytes of the log, from the file before it when the log has just begun anew.
QString logTail(const QString &logFile);

// "26h0m"
QString uptimeText(qint64 seconds);
