#include "platform/fake_wifi_cameras/fake_canon_wifi.h"
#include "platform/fake_wifi_cameras/mdns_announcer.h"
#include "platform/scripted_cameras/scripted_network_plug.h"

#include <QGuiApplication>
#include <QSocketNotifier>
#include <QTimer>
#include <cstdio>
#include <unistd.h>

static int quit(const char *problem) {
    std::fprintf(stderr, "fake_wifi_cameras: %s\n", problem);
    return EXIT_FAILURE;
}

static void tell(const QByteArray &line) {
    std::puts(line.constData());
    std::fflush(stdout);
}

// fake_wifi_cameras canon-wifi|ptpip [PHOTO_FOLDER [PORT]]
// Plays a camera on the network of this machine alone, and says where: "127.0.0.1 PORT". A PTP/IP camera also tells of
// itself by multicast DNS. Each line that is read is something that goes wrong: for the Canon see FakeCanonWifi::hear,
// for the other "away MS", after which it is back at another port; nothing does "count". Both tell their shots. The
// program ends with its input, so it never outlives its starter.
int main(int argc, char **argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const QStringList arguments = QGuiApplication::arguments();
    const QString kind = arguments.value(1), photos = arguments.value(2);
    quint16 port = arguments.value(3).toUShort();
    std::unique_ptr<FakeCanonWifi> canon;
    std::shared_ptr<ScriptedCamera> nikon;
    std::unique_ptr<ScriptedNetworkPlug> plug;
    std::unique_ptr<MdnsAnnouncer> announcer;
    std::string name = "Nikon Z 6 模拟 ";
    int told = 0;
    const auto moveAway = [&](const QString &line) {
        for (; told < nikon->shots(); ++told)
            tell("shot");
        if (line == "count") return true;
        if (!line.startsWith("away ")) return false;
        announcer.reset();
        plug->leave();
        QTimer::singleShot(line.section(' ', 1).toInt(), plug.get(), [&] {
            plug->listen(QHostAddress::LocalHost);
            announcer = std::make_unique<MdnsAnnouncer>(name, plug->serverPort());
        });
        return true;
    };
    if (kind == "canon-wifi") {
        canon = std::make_unique<FakeCanonWifi>(photos);
        port = canon->switchOn(port);
        if (port == 0) return quit("the port is taken");
    } else if (kind == "ptpip") {
        nikon = makeScriptedCamera("nikon", {.photoFolder = photos});
        plug = std::make_unique<ScriptedNetworkPlug>(nikon);
        if (!plug->listen(QHostAddress::LocalHost, port)) return quit("the port is taken");
        port = plug->serverPort();
        name += std::to_string(port);
        announcer = std::make_unique<MdnsAnnouncer>(name, port);
    } else {
        return quit("there are canon-wifi and ptpip");
    }
    tell("127.0.0.1 " + QByteArray::number(port));

    QByteArray heard;
    QSocketNotifier input(STDIN_FILENO, QSocketNotifier::Read);
    QObject::connect(&input, &QSocketNotifier::activated, [&] {
        std::array<char, 4096> piece;
        const ssize_t size = ::read(STDIN_FILENO, piece.data(), piece.size());
        if (size <= 0) std::_Exit(EXIT_SUCCESS); // whatever its connections wait for
        heard.append(piece.data(), size);
        for (qsizetype end; (end = heard.indexOf('\n')) >= 0; heard.remove(0, end + 1)) {
            const QString line = QString::fromUtf8(heard.first(end));
            tell((canon ? canon->hear(line) : moveAway(line)) ? "heard" : "not understood");
        }
    });
    return QGuiApplication::exec();
}
