#pragma once

#include <QFile>
#include <QObject>
#include <chrono>
#include <memory>

class QLocalServer;

// Two programs on the same data would write each other's files. The second one only knocks at the first, so that it
// shows itself. Where the first one is ending already, the second waits and takes its place.
class SingleInstance : public QObject {
    Q_OBJECT

public:
    // May block while the first one ends, or for `patience` when it doesn't answer.
    explicit SingleInstance(const QString &dataFolder, std::chrono::milliseconds patience = std::chrono::seconds(5));
    ~SingleInstance() override;

    bool isFirst() const { return isFirst_; }
    bool isAnswered() const { return isAnswered_; } // otherwise the first one hangs
    void leave();                                   // this program ends, but some work still has to

signals:
    void knocked();

private:
    bool knock(std::chrono::milliseconds patience); // false if nobody is there

    const QString socket_;
    QFile lock_;
    bool isFirst_ = false, isAnswered_ = false;
    std::unique_ptr<QLocalServer> server_;
};
