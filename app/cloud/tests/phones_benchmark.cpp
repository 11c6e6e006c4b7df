/*
 * Measures how soon the album of a big event can be read on an old and a new phone, and how many
 * bytes its page takes. A local server hands out the album, a script opens it, and the benchmarks
 * pick their numbers from that one run.
 */
#include "cloud/tests/phone_figures.h"
#include "cloud/tests/thousand_photos.h"

#include "platform/app_paths/app_paths.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace {

// What phone_speed.js has found, by phone.
QMap<QByteArray, QByteArrayList> measure() {
    const QTemporaryDir folder;
    AlbumSite site(folder.filePath("thumbnails"));
    site.show({thousandPhotos(folder.path(), AppPaths::shipped("assets/ai_styles/none.jpg")), {}, {}});
    // Port 0 lets the system choose a free port, which is asked for below.
    const HttpServer::Door anyPort{0, true};
    const HttpServer server({anyPort},
                            [&site](const WebRequest &request) { return site.answer(AlbumDoor::Venue, request); });
    return phoneFigures("phone_speed.js", QString("http://127.0.0.1:%1/a/evt-1").arg(server.port(0)));
}

// A thousand photos over the line of a crowded venue, on a processor that is slowed four times.
void openEvent(benchmark::State &state, const char *phone, int figure, double goal, const char *unit) {
    // Static, so the first benchmark pays for the run and the others share its figures.
    static const QMap<QByteArray, QByteArrayList> figures = measure();
    tellFigure(state, figures.value(phone), figure, goal, unit);
}

PHONE_FIGURE("cloud/album_readable_on_old_phone", openEvent, "old", 0, 1000, "ms");
PHONE_FIGURE("cloud/album_readable_on_new_phone", openEvent, "new", 0, 1000, "ms");
PHONE_FIGURE("cloud/album_first_row_on_old_phone", openEvent, "old", 1, 2500, "ms");
PHONE_FIGURE("cloud/album_first_row_on_new_phone", openEvent, "new", 1, 2500, "ms");
PHONE_FIGURE("cloud/album_page_without_pictures", openEvent, "new", 2, 20'000, "bytes");

} // namespace
