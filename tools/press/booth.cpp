/*
 * Sets up a whole booth in a given home folder and lets a program work it as a person would.
 * Furnishing is a separate step: it uses the stores directly, without a window, to add events, a
 * filter and a font. A Booth object instead builds the application around a window; signIn types
 * and clicks in that window, and open then brings up a route from a known state. Between steps,
 * newLines hands out what the log has gained since it was last asked.
 */
#include "booth.h"

#include "base/wait.h"
#include "controls.h"
#include "looks/custom_filters.h"
#include "runner/camera_method_bridge/eos_camera_methods.h"
#include "runner/camera_method_bridge/webcam_methods.h"
#include "templates/font_catalog.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QDir>

static AppPaths pathsIn(const QString &home) {
    return AppPaths(home + "/.local/share/snapkiosk_app", home, home + "/.cache/snapkiosk_app");
}

// Writes the smallest colour table, two points a side and so eight lines. The three bits of the
// counter are the three channels, the lowest running fastest, and the third reaches only 0.8:
// counter 5 is binary 101 and gives "1 0 0.8". The table thus visibly changes a picture.
static QString cubeIn(const QString &folder) {
    QFile file(folder + "/Warm.cube");
    if (!file.open(QIODevice::WriteOnly)) qFatal("no place for a filter");
    QByteArray lines = "LUT_3D_SIZE 2\n";
    for (int colour = 0; colour < 8; ++colour)
        lines += QByteArray::number(colour & 1) + " " + QByteArray::number(colour >> 1 & 1) + " " +
                 QByteArray::number((colour >> 2) * 0.8) + "\n";
    file.write(lines);
    return file.fileName();
}

void Booth::furnish(const QString &home) {
    const AppPaths paths = pathsIn(home);
    PreferencesStore preferences(paths.preferences());
    AppConfig config(preferences);
    async::wait(config.load());
    EventService events(preferences, paths.dataFolder());
    async::wait(events.load());
    EventFolders folders(config, preferences, events, paths.dataFolder());
    RecycleBin bin(events, folders, paths.dataFolder());
    // New events take over the templates of the first event in the home. In a home without events
    // they get none.
    const QStringList templates = events.events().isEmpty() ? QStringList() : events.events().first().templateIds;
    const QDateTime today = QDateTime::currentDateTime();
    // The days count from today: one event is still to come and two are past. The one 40 days back
    // goes straight into the recycle bin after it is made, so that the bin has something to show.
    for (const auto &[name, days] : {std::pair{"林晚 & 陈屿", 3}, {"公司年会", -20}, {"旧活动", -40}}) {
        Event wish;
        wish.name = name;
        wish.type = "wedding";
        wish.location = "外滩";
        wish.date = today.addDays(days);
        wish.start = wish.date;
        wish.end = wish.date.addSecs(7200);
        wish.templateIds = templates;
        const Event made = async::wait(events.create(wish));
        if (days == -40) async::wait(bin.remove(made.id, true));
    }
    CustomFilters filters(paths.dataFolder() + "/filters");
    async::wait(filters.load());
    async::wait(filters.import(cubeIn(home), "暖色"));
    FontCatalog fonts(paths.dataFolder() + "/imported_fonts");
    async::wait(fonts.prewarmFonts());
    async::wait(fonts.importFonts({"/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf"}));
}

// The application is created in the body, after both sets of camera methods have been added and
// all the members it is given exist.
Booth::Booth(const QString &home)
    : paths_(pathsIn(home)), eos_(channels_, paths_.dataFolder(), EosSimulation::fromEnvironment()),
      webcams_(channels_, captureDevices_, paths_.dataFolder()),
      videos_(channels_.video, microphones_, paths_.dataFolder()) {
    addEosCameraMethods(cameraMethods_, eos_.driver());
    addWebcamMethods(cameraMethods_, webcams_.manager());
    application_ = std::make_unique<Application>(paths_, channels_, captureDevices_, noOtherCameras_, window_);
}

// Clicks each field and sends its text key by key. toLatin1 turns a letter outside Latin-1 into 0,
// so phone and password must keep to that range. Signing in has worked once the navigator has a
// route; a missing field or a wait that runs out gives false.
bool Booth::signIn(const QString &phone, const QString &password) {
    for (const auto &[field, text] : {std::pair{"loginPhoneInput", phone}, {"loginPasswordInput", password}}) {
        if (!page::click(window_, field)) return false;
        for (const QChar letter : text)
            QTest::keyClick(&window_, letter.toLatin1());
    }
    return page::click(window_, "loginSubmit") &&
           waitFor([this] { return !core().navigator.currentRoute().isEmpty(); });
}

// Clears away what the step before may have left, such as a popup, a minimized window or another
// size. Open pages are closed before the mode changes, and the route is opened last, in the new
// mode.
void Booth::open(AppMode mode, const QString &route) {
    if (QQuickItem *const popup = controls::frontPopup(window_)) QMetaObject::invokeMethod(popup->parent(), "close");
    if (window_.windowStates() & Qt::WindowMinimized) window_.showNormal();
    window_.resize(1280, 800);
    core().navigator.closeAll(); // asks nobody
    core().mode.set(mode);
    core().navigator.openRoute(route);
}

QStringList Booth::newLines() {
    QStringList lines;
    const AppLog::Latest latest = core().log.latest();
    // Takes only the entries added since the last call. With 50 kept, 105 in total and 100 read,
    // it starts at 50 - 5 = 45 and returns five. If 80 had come, 50 - 80 would be negative; the
    // max makes it 0, and all that are still kept are returned.
    for (const AppLog::Entry &entry :
         latest.entries.mid(std::max<qsizetype>(0, latest.entries.size() - (latest.totalCount - linesRead_))))
        lines << entry.text;
    linesRead_ = latest.totalCount;
    return lines;
}
