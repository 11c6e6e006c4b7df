#pragma once

#include "cloud/album/tunnel_program.h"

#include <QObject>
#include <QProcess>
#include <QTimer>

enum class TunnelStatus { Off, Preparing, Starting, On, Error };

// What a line of the tunnel program says: the public address, or why there is none.
struct TunnelNews {
    QString address, problem;
    bool operator==(const TunnelNews &) const = default;
};
TunnelNews tunnelNews(const QString &line);

// For the operator: a text's key, and the number in it.
struct TunnelMessage {
    QString key;
    int number = 0;
};

// Leads phones from anywhere to the album, by a program that forwards to a port of this machine. It is a child of the
// booth and dies with it.
class PublicTunnel : public QObject {
    Q_OBJECT

public:
    explicit PublicTunnel(const QString &toolFolder, const TunnelRelease &release = tunnelRelease);
    ~PublicTunnel() override;

    TunnelStatus status() const { return status_; }
    const QString &address() const { return address_; } // https://…; empty while there is none
    const TunnelMessage &message() const { return message_; }
    bool hasProgram() const; // or may fetch one

    // Nothing happens while it is open or opening.
    void open(quint16 port);
    void close();

signals:
    void changed();

private:
    QCoro::Task<> fetchAndOpen(quint16 port);
    void run(const QString &program, quint16 port);
    void setStatus(TunnelStatus status, const TunnelMessage &message = {});
    void hear();
    void fail(const QString &reason);
    void end();

    const QString toolFolder_;
    const TunnelRelease release_;
    int opening_ = 0; // which time it is
    TunnelStatus status_ = TunnelStatus::Off;
    QString address_;
    TunnelMessage message_;
    std::unique_ptr<QProcess> program_;
    QByteArray heard_; // the beginning of a line
    QTimer waiting_;
};
