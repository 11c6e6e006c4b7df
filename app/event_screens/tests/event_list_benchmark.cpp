/*
 * Measures how long the list page takes to open with 200 stored events, in a window that is drawn
 * by software and shown nowhere. The store is filled before the clock starts. Each run then makes
 * a new model and a new page, and the middle of five runs is reported.
 */
#include "base/wait.h"
#include "event_screens/event_list_model.h"

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickItem>
#include <QQuickView>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace {

// From the tap on "活动" until the cards can be drawn, with 200 events.
void openList(benchmark::State &state) {
    // The application keeps references to both the count and the arguments, so they have to
    // outlive it.
    int count = 1;
    char name[] = "benchmark", *arguments[] = {name};
    // Qt picks its platform when the application is made, so this comes before it.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_QUICK_BACKEND", "software");
    const QGuiApplication application(count, arguments);
    const QTemporaryDir folder;
    PreferencesStore preferences(folder.filePath("preferences.sqlite"));
    AppConfig config(preferences);
    EventService events(preferences, folder.path());
    EventFolders folders(config, preferences, events, folder.path());
    for (int i = 0; i < 200; ++i) {
        Event wish;
        wish.name = QStringLiteral("活动 %1").arg(i);
        async::wait(events.create(wish));
    }
    NoticeService notices;
    AppModeHolder mode;
    Navigator navigator(mode);
    QQuickView view;
    view.engine()->addImportPath("qrc:/qt/qml");
    view.resize(1280, 800);
    view.show();
    QQmlComponent page(view.engine(), QUrl("qrc:/qt/qml/Kiosk/EventScreens/EventListPage.qml"));

    const auto open = [&] {
        QElapsedTimer timer;
        timer.start();
        EventListModel model(events, folders, notices, navigator);
        // Declared after the model, so the page is destroyed first and never outlives what it
        // shows. Both go after the time is read.
        const std::unique_ptr<QObject> item(page.createWithInitialProperties({{"model", QVariant::fromValue(&model)}}));
        auto *root = qobject_cast<QQuickItem *>(item.get());
        root->setSize(view.size());
        root->setParentItem(view.contentItem());
        // Lays the items out at once instead of waiting for the next frame.
        root->ensurePolished();
        QCoreApplication::processEvents();
        return double(timer.nsecsElapsed()) / 1e9;
    };
    for (auto _ : state) {
        QList<double> seconds;
        for (int i = 0; i < 5; ++i)
            seconds << open();
        std::sort(seconds.begin(), seconds.end());
        // Of five sorted runs, index 2 is the middle one, so a single slow run doesn't count.
        state.SetIterationTime(seconds[2]);
    }
    state.counters["goal"] = 50;
}
BENCHMARK(openList)->Name("events/open_list")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
