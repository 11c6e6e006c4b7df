#pragma once

#include <QObject>
#include <memory>

class QLocalServer;
class QLockFile;

// Two programs on the same data would write each other's files. The second one only knocks at the first.
class SingleInstance : public QObject {
    Q_OBJECT

public:
    explicit SingleInstance(const QString &dataFolder);
    ~SingleInstance() override;

    bool isFirst() const;
    void knock(); // so that the first one shows itself

signals:
    void knocked();

private:
    const QString socket_;
    std::unique_ptr<QLockFile> lock_;
    std::unique_ptr<QLocalServer> server_;
};
