#include "platform/fake_wifi_cameras/fake_canon_wifi.h"

#include <QGuiApplication>
#include <QSocketNotifier>
#include <cstdio>
#include <iostream>
#include <unistd.h>

// fake_wifi_cameras [PHOTO_FOLDER [PORT]]
// Plays a Canon body on the Wi-Fi of this machine alone, and says where: "canon-wifi 127.0.0.1 PORT". Each line that it
// reads is something that goes wrong (see FakeCanonWifi::hear); it ends with its input, so it never outlives its
// starter.
int main(int argc, char **argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const QStringList arguments = QGuiApplication::arguments();
    FakeCanonWifi canon(arguments.value(1));
    const quint16 port = canon.switchOn(arguments.value(2).toUShort());
    if (port == 0) {
        std::fprintf(stderr, "fake_wifi_cameras: port %s is taken\n", qPrintable(arguments.value(2)));
        return EXIT_FAILURE;
    }
    std::printf("canon-wifi 127.0.0.1 %d\n", port);
    std::fflush(stdout);

    QByteArray heard;
    QSocketNotifier input(STDIN_FILENO, QSocketNotifier::Read);
    QObject::connect(&input, &QSocketNotifier::activated, [&] {
        std::array<char, 4096> piece;
        const ssize_t size = ::read(STDIN_FILENO, piece.data(), piece.size());
        if (size <= 0) return QGuiApplication::quit();
        heard.append(piece.data(), size);
        for (qsizetype end; (end = heard.indexOf('\n')) >= 0; heard.remove(0, end + 1)) {
            const bool isUnderstood = canon.hear(QString::fromUtf8(heard.first(end)));
            std::puts(isUnderstood ? "heard" : "not understood");
            std::fflush(stdout);
        }
    });
    return QGuiApplication::exec();
}
