/*
 * Finds the IPv4 addresses under which phones may reach this machine and keeps them up to date.
 * Every three seconds, or when asked, it lists the running interfaces, sorts their addresses by
 * likelihood and signals if the result differs from the last. The sorting takes a plain list of
 * interfaces, so it doesn't depend on the machine it runs on.
 */
#include "cloud/album/lan_addresses.h"

#include <QNetworkInterface>

using namespace std::chrono_literals;

namespace {

// Goes by the beginning of the name in lower case: docker0 and br-12ab count as virtual, but br0
// doesn't.
bool isVirtual(const QString &name) {
    static const char *const beginnings[] = {"vnic",   "vmnet", "vboxnet", "utun", "tap",      "tun",
                                             "bridge", "ppp",   "ipsec",   "gif",  "stf",      "docker",
                                             "br-",    "virbr", "veth",    "wg",   "tailscale"};
    return std::any_of(std::begin(beginnings), std::end(beginnings),
                       [&](const char *beginning) { return name.toLower().startsWith(beginning); });
}

int rankOf(const QString &address) {
    const int second = address.section('.', 1, 1).toInt();
    if (address.startsWith("192.168.")) return 3;
    if (address.startsWith("172.") && second >= 16 && second <= 31) return 2;
    return address.startsWith("10.") ? 1 : 0;
}

QList<LanInterface> interfacesOfThisMachine() {
    QList<LanInterface> interfaces;
    for (const QNetworkInterface &interface : QNetworkInterface::allInterfaces()) {
        const auto flags = interface.flags();
        if (!flags.testFlag(QNetworkInterface::IsRunning) || flags.testFlag(QNetworkInterface::IsLoopBack)) continue;
        LanInterface found{interface.name()};
        for (const QNetworkAddressEntry &entry : interface.addressEntries())
            if (entry.ip().protocol() == QAbstractSocket::IPv4Protocol) found.addresses << entry.ip().toString();
        interfaces << found;
    }
    return interfaces;
}

} // namespace

QStringList lanAddresses(const QList<LanInterface> &interfaces) {
    QStringList real, others;
    // Addresses in 169.254 are ones a machine gives itself when no network assigned any, so they
    // are dropped even if nothing else is left.
    for (const LanInterface &interface : interfaces)
        for (const QString &address : interface.addresses)
            if (!address.startsWith("169.254.")) (isVirtual(interface.name) ? others : real) << address;
    QStringList &addresses = real.isEmpty() ? others : real;
    // Equal ranks keep the system's order, so the list doesn't change from one look to the next
    // without cause.
    std::stable_sort(addresses.begin(), addresses.end(),
                     [](const QString &a, const QString &b) { return rankOf(a) > rankOf(b); });
    return addresses;
}

LanAddresses::LanAddresses() {
    connect(&timer_, &QTimer::timeout, this, &LanAddresses::refresh);
    timer_.start(3s);
    // Fills the list before the constructor returns, without waiting for the first tick.
    refresh();
}

void LanAddresses::refresh() {
    const QStringList addresses = lanAddresses(interfacesOfThisMachine());
    if (std::exchange(addresses_, addresses) != addresses) emit changed();
}
