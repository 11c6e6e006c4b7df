#pragma once

#include <QObject>
#include <QStringList>
#include <QTimer>

// One network interface of this machine, with its IPv4 addresses.
struct LanInterface {
    QString name;
    QStringList addresses;
};

// Where phones on the venue's Wi-Fi probably reach the booth, the likeliest first. Addresses of tunnels and virtual
// machines count only if there are no others.
QStringList lanAddresses(const QList<LanInterface> &interfaces);

// Follows the booth from one network to another.
class LanAddresses : public QObject {
    Q_OBJECT

public:
    LanAddresses();

    const QStringList &all() const { return addresses_; }
    void refresh();

signals:
    void changed();

private:
    QStringList addresses_;
    QTimer timer_;
};
