/*
 * Measures how smoothly the carousel changes pictures. Ten generated photos go through a
 * ScreensaverService into the QML view, which then steps eight times while events are processed on
 * this thread, and a frameSwapped handler keeps the longest gap. All of that happens before the
 * benchmark loop, which merely reports the number as manual time, so one iteration is enough.
 */
#include "base/wait.h"
#include "events/screensaver_service.h"

#include <QElapsedTimer>
#include <QImage>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickView>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace {

// The longest pause between two frames while one photo of 24 megapixels gives way to the next, 1920×1080, without a
// graphics card. Each photo comes for the first time.
void changePictures(benchmark::State &state) {
    const QTemporaryDir folder;
    PreferencesStore preferences(folder.filePath("preferences.sqlite"));
    ScreensaverService carousel(preferences, folder.path());
    async::wait(carousel.load());
    for (int i = 0; i < 10; ++i) {
        QImage photo(6000, 4000, QImage::Format_RGB32);
        // Each channel stays within 255: red ends at 25 * 9 = 225, green at 3999 / 16 = 249 and
        // blue at 199.
        for (int y = 0; y < photo.height(); ++y)
            std::fill_n(reinterpret_cast<QRgb *>(photo.scanLine(y)), photo.width(), qRgb(25 * i, y / 16, y % 200));
        photo.save(folder.filePath("photo.jpg"));
        async::wait(carousel.add(folder.filePath("photo.jpg"), "photo"));
    }
    QQuickView view;
    view.engine()->addImportPath("qrc:/qt/qml");
    QQmlComponent component(view.engine(), QUrl("qrc:/qt/qml/Kiosk/GuestScreens/carousel/CarouselView.qml"));
    view.setContent({}, nullptr, component.createWithInitialProperties({{"carousel", QVariant::fromValue(&carousel)}}));
    view.setResizeMode(QQuickView::SizeRootObjectToView);
    view.resize(1920, 1080);
    view.show();
    const auto run = [](int milliseconds) {
        QElapsedTimer time;
        time.start();
        while (!time.hasExpired(milliseconds))
            QCoreApplication::processEvents(QEventLoop::AllEvents, 2);
    };
    // The start-up frames pass before frameSwapped is connected, so they cannot count as a pause.
    run(2000);

    QElapsedTimer sinceFrame;
    qint64 longest = 0;
    QObject::connect(&view, &QQuickWindow::frameSwapped, [&] {
        if (sinceFrame.isValid()) longest = std::max(longest, sinceFrame.nsecsElapsed());
        sinceFrame.start();
    });
    for (int i = 0; i < 8; ++i) {
        ScreensaverService::Settings settings = carousel.settings();
        settings.transition = ScreensaverTransition(i % 4);
        settings.seconds = 30;
        carousel.change(settings);
        // Started just before the step, so that the wait for the first new frame counts too;
        // invalidate() below keeps the still time out.
        sinceFrame.start();
        carousel.step(1);
        run(640);
        sinceFrame.invalidate();
        run(1400); // as long as a picture stands at least
    }
    for (auto _ : state)
        state.SetIterationTime(double(longest) / 1e9);
    state.counters["goal"] = 80;
}
BENCHMARK(changePictures)->Name("events/carousel_pause")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
