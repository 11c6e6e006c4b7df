#include "platform/fake_wifi_cameras/fake_canon_wifi.h"
#include "platform/fake_wifi_cameras/mdns_announcer.h"
#include "platform/scripted_cameras/scripted_network_plug.h"

#include <QGuiApplication>
#include <QSocketNotifier>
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
// itself by multicast DNS. Each line that the Canon reads is something that goes wrong (see FakeCanonWifi::hear). The
// program ends with its input, so it never outlives its starter.
int main(int argc, char **argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const QStringList arguments = QGuiApplication::arguments();
    const QString kind = arguments.value(1), photos = arguments.value(2);
    quint16 port = arguments.value(3).toUShort();
    std::unique_ptr<FakeCanonWifi> canon;
    std::unique_ptr<ScriptedNetworkPlug> plug;
    std::unique_ptr<MdnsAnnouncer> announcer;
    if (kind == "canon-wifi") {
        canon = std::make_unique<FakeCanonWifi>(photos);
        port = canon->switchOn(port);
        if (port == 0) return quit("the port is taken");
    } else if (kind == "ptpip") {
        plug = std::make_unique<ScriptedNetworkPlug>(makeScriptedCamera("nikon", {.photoFolder = photos}));
        if (!plug->listen(QHostAddress::LocalHost, port)) return quit("the port is taken");
        port = plug->serverPort();
        announcer = std::make_unique<MdnsAnnouncer>("Nikon Z 6 模拟 " + std::to_string(port), port);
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
        for (qsizetype end; (end = heard.indexOf('\n')) >= 0; heard.remove(0, end + 1))
            tell(canon && canon->hear(QString::fromUtf8(heard.first(end))) ? "heard" : "not understood");
    });
    return QGuiApplication::exec();
}
