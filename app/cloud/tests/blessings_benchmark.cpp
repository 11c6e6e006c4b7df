/*
 * Measures two jobs at the size of a busy season: the blessing card over 300 events and the saving
 * of 200 table codes. Events, photos and videos are prepared before the timed loop, and an
 * incomplete result marks the run as failed, so that a fast but wrong one doesn't count.
 */
#include "cloud/blessings/blessing_card_model.h"
#include "cloud/codes/qr_export.h"
#include "cloud/tests/blessing_guest.h"
#include "testing/page.h"

#include <QElapsedTimer>
#include <benchmark/benchmark.h>

namespace {

// A whole season's events, each with a blessing, until the page shows them.
void cardOfASeason(benchmark::State &state) {
    constexpr int count = 300;
    MakerServer server(MakerServer::Plain);
    useServer(server);
    QTemporaryDir folder;
    UploadBooth booth(server, folder.path());
    // Without a sink the photos stay local, and no uploads run beside the measurement.
    booth.archive.setUploadSink(nullptr);
    HttpClient walls(server.authority());
    BlessingVideos blessings(booth.api, walls);
    CloudAlbum album({booth.config, booth.events, booth.folders, booth.archive}, folder.filePath("thumbnails"),
                     folder.filePath("tools"));
    for (int i = 0; i < count; ++i) {
        const Event event = booth.add(QStringLiteral("婚礼 %1").arg(i));
        booth.shoot(booth.guest(event), "a photo");
        sendBlessing(booth, server, async::wait(blessings.entry(event.id, event.name)).guests, "王小明", 12);
    }
    // The album has to know all events before the card asks for them, and the scan isn't part of
    // what is measured.
    async::wait(album.rescan());
    for (auto _ : state) {
        QElapsedTimer timer;
        timer.start();
        BlessingCardModel card(blessings, album, booth.events);
        QQuickView view;
        page::open(view, "Cloud/blessings/BlessingVideoCard", card);
        QEventLoop loop;
        // The model reports changes while it is still loading, so the loop goes on until loading
        // is over.
        QObject::connect(&card, &BlessingCardModel::changed, &loop, [&] {
            if (!card.property("loading").toBool()) loop.quit();
        });
        loop.exec();
        // Grabbing the window forces a frame, so drawing is in the time as well. Taking down the
        // view and model is not, because the time is noted before.
        view.grabWindow();
        state.SetIterationTime(double(timer.nsecsElapsed()) / 1e9);
        if (card.property("videos") != count) state.SkipWithError("not all blessings were counted");
    }
    booth.end();
    state.counters["goal"] = 1000;
}
BENCHMARK(cardOfASeason)
    ->Name("blessings/card_of_300_events")
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(5);

void tableCodes(benchmark::State &state) {
    QTemporaryDir home;
    QDir(home.path()).mkdir("Downloads");
    // Sends the saved files to a temporary home, whose Downloads folder was made just before.
    qputenv("HOME", home.path().toUtf8());
    QList<NamedCode> codes;
    // Each link ends in the number as ten hexadecimal digits, so 200 becomes 00000000c8 and all
    // links have the same length.
    for (int i = 1; i <= 200; ++i)
        codes << NamedCode{QStringLiteral("桌码_%1").arg(i),
                           QStringLiteral("https://photos.example/v/%1").arg(i, 10, 16, QChar('0'))};
    for (auto _ : state)
        if (async::wait(saveQrPngs("桌码", codes)).count != codes.size()) state.SkipWithError("not all were saved");
    state.counters["goal"] = 1500;
}
BENCHMARK(tableCodes)->Name("blessings/200_table_codes")->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);

} // namespace
