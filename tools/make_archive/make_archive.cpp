// make_archive HOME EVENTS PRINTS: fills the booth that this home folder holds.

#include "gallery/tests/archive.h"
#include "platform/app_paths/app_paths.h"

#include <QGuiApplication>
#include <cstdio>

int main(int argc, char **argv) {
    if (argc != 4) {
        std::fputs("usage: make_archive HOME EVENTS PRINTS\n", stderr);
        return 2;
    }
    const QString home = QFileInfo(argv[1]).absoluteFilePath();
    QDir().mkpath(home);
    // Qt derives its standard folders from HOME, but the XDG variables come before it. They are
    // removed so that nothing lands in the folders of the user who runs this.
    qputenv("HOME", home.toUtf8());
    for (const char *name : {"XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_CONFIG_HOME"})
        qunsetenv(name);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    // Has to be set before the paths are asked for, since Qt makes the name a part of the data
    // folder.
    QCoreApplication::setApplicationName("snapkiosk_app");
    try {
        Booth booth(AppPaths::ofThisUser().dataFolder());
        const Archive archive(booth, atoi(argv[2]), atoi(argv[3]), 4);
        // The first event becomes the active one, so EVENTS must be at least 1.
        async::wait(booth.events.activate(archive.events().first().id));
        std::printf("HOME=%s scripts/run-booth\n", argv[1]);
        return 0;
    } catch (const std::exception &error) {
        std::fprintf(stderr, "make_archive: %s\n", error.what());
        return 1;
    }
}
