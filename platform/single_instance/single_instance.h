#pragma once

#include <QObject>
#include <memory>

class QLocalServer;
class QLockFile;

// Two programs on the same data would write each other's files. The second one only knocks at the first, so that it
// shows itself. Where the first one is ending already, the second waits and takes its place.
class SingleInstance : public QObject {
    Q_OBJECT

public:
    explicit SingleInstance(const QString &dataFolder); // may block while the first one ends
    ~SingleInstance() override;

    bool isFirst() const { return isFirst_; }
    void leave(); // the window has gone, but some work still has to end

signals:
    void knocked();

private:
    bool knock();

    const QString socket_;
    std::unique_ptr<QLockFile> lock_;
    bool isFirst_ = false;
    std::unique_ptr<QLocalServer> server_;
};
