/*
 * Measures the template store as an operator meets it: showing the list, getting one bundle,
 * installing it, and scrolling through all of it. Each benchmark builds its own Store, which
 * starts a server, fills it with copies of one large template and opens the page. The times are
 * taken here by hand and handed to the benchmark library as a single result, next to the goal they
 * should meet. Waiting is done by running the event loop, since page and models work on this
 * thread.
 */
#include "base/json.h"
#include "base/worker.h"
#include "template_screens/store/template_store_model.h"
#include "template_screens/tests/template_booth.h"
#include "templates/png_file.h"
#include "templates/template_json.h"
#include "testing/page.h"

#include <QElapsedTimer>
#include <QPainter>
#include <QQmlEngine>
#include <QQuickItem>
#include <QQuickView>
#include <benchmark/benchmark.h>

// The store of cloud templates, with its server on this machine. Each template has a picture of 5000 × 3333 pixels.

namespace {

// A frame with two clear windows, as a real template has. The grain makes the PNG costly to pack
// and to read.
QByteArray largePicture(bool hasGrain) {
    QImage picture(5000, 3333, QImage::Format_ARGB32);
    QPainter painter(&picture);
    QLinearGradient sky(0, 0, 5000, 3333);
    sky.setColorAt(0, "#F5D9C8");
    sky.setColorAt(1, "#7A4B8C");
    painter.fillRect(picture.rect(), sky);
    // Clears to full transparency; the white given below has no effect in this mode.
    painter.setCompositionMode(QPainter::CompositionMode_Clear);
    painter.fillRect(300, 300, 2000, 2600, Qt::white);
    painter.fillRect(2700, 300, 2000, 2600, Qt::white);
    // Painting has to end before the pixels are written directly.
    painter.end();
    quint32 grain = 1; // as in a photo: a flat picture would be read too fast
    for (int y = 0; hasGrain && y < picture.height(); ++y)
        for (auto *pixel = reinterpret_cast<QRgb *>(picture.scanLine(y)), *end = pixel + 5000; pixel < end; ++pixel)
            if (qAlpha(*pixel)) *pixel ^= (grain = grain * 1664525 + 1013904223) >> 24 & 7;
    return encodePng(picture);
}

// A base class, and the first one, so that the server runs and its address is in the environment
// before TemplateBooth is built.
struct Server {
    MakerServer server{MakerServer::Plain};
    Server() { qputenv("BOOTH_SERVER", server.address().toUtf8()); }
};

struct Store : Server, TemplateBooth {
    const QByteArray picture;
    std::unique_ptr<TemplateStoreModel> model;
    QQuickView view;

    explicit Store(int count) // of many, the disk holds only flat ones
        : TemplateBooth(server.authority()), picture(largePicture(count < 100)) {
        signIn(server);
        Template design{.id = "wide", .name = "宽幅", .series = "测试"};
        design.elements << TemplateElement{.id = "photo", .w = 0.8, .h = 0.8}
                        << TemplateElement{.id = "frame", .type = ElementType::Image, .w = 1, .h = 1, .assetPath = "a"};
        // The key "a" is what the frame's assetPath names, so the two must be changed together.
        const QJsonObject asset{{"name", "a.png"}, {"data", QString(picture.toBase64())}};
        const QJsonObject bundle{{"id", design.id},
                                 {"template", templateToJson(design)},
                                 {"series", "测试"},
                                 {"assets", QJsonObject{{"a", asset}}}};
        replaceFile(folder.filePath("wide.json"), json::compact(bundle));
        server.call({"template", folder.filePath("wide.json"), QString::number(count)});
        view.engine()->addImportPath("qrc:/qt/qml");
        open();
    }
    // Waits until the list is loaded before choosing the series, because the series comes with the
    // list.
    void open() {
        model = std::make_unique<TemplateStoreModel>(
            TemplateStoreModel::Services{cloud, templates, locale, notices, navigator});
        page::open(view, "TemplateScreens/store/TemplateStorePage", *model, {1280, 800});
        until([&] { return !model->property("loading").toBool(); });
        model->setSeries("测试"); // has no folders: all cards are there
    }
    // Keeps the page alive while waiting. It has no deadline of its own: a caller that wants one
    // puts it into the condition, as scroll() does.
    void until(const std::function<bool()> &isTrue) {
        while (!isTrue())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 50);
    }
    // In milliseconds, as a fraction, so that short work isn't rounded to 0.
    double timeOf(const std::function<void()> &act) {
        QElapsedTimer timer;
        timer.start();
        act();
        return double(timer.nsecsElapsed()) / 1e6;
    }
    // The middle one of five.
    double usualTimeOf(const std::function<void()> &act) {
        QList<double> times;
        for (int i = 0; i < 5; ++i)
            times << timeOf(act);
        // One slow run doesn't matter: 10, 11, 12, 13 and 90 give 12.
        std::sort(times.begin(), times.end());
        return times[2];
    }
};

// The library takes seconds and shows milliseconds, so dividing by 1000 makes it print the value
// itself, whatever its unit: 84 MB appear as 84, and the label tells what they are. The goal is
// only shown beside it; missing it fails nothing.
void tell(benchmark::State &state, double value, double goal, const char *unit) {
    for (auto _ : state)
        state.SetIterationTime(value / 1000); // told in milliseconds
    state.counters["goal"] = goal;
    state.SetLabel(unit);
}

// Counts the items whose name begins with "store-", through all levels below the given one.
int cardsIn(const QQuickItem &item) {
    int cards = item.objectName().startsWith("store-");
    for (const QQuickItem *child : item.childItems())
        cards += cardsIn(*child);
    return cards;
}

// From the server's answer to the page.
void list(benchmark::State &state) {
    Store store(480);
    // The server's share, measured alone and taken off below: 130 ms in all with an answer of 40
    // ms would be told as 90.
    const double answer =
        store.usualTimeOf([&] { async::wait(store.api.askAsMachine({.path = "/api/templates/manifest"})); });
    const double all = store.usualTimeOf([&] {
        store.model->refresh();
        store.until([&] { return !store.model->property("loading").toBool(); });
        store.until([&] { return cardsIn(*store.view.contentItem()) >= 3; }); // as many as one sees at first
        // Makes the view draw, so the time includes the first picture and not just the creation of
        // its items.
        store.view.grabWindow();
    });
    tell(state, all - answer, 100, "ms");
}

// From a bundle's last byte to its card, in times that Qt needs to read its picture.
void card(benchmark::State &state) {
    Store store(12);
    // The yardstick: reading the same picture once. A result in this unit depends less on how fast
    // the machine is.
    const double reading = store.usualTimeOf([&] { QImage::fromData(store.picture); });
    const QString file = store.folder.filePath("download");
    const double download =
        store.usualTimeOf([&] { async::wait(store.storage.download("templates/wide/template.json", file, 1 << 30)); });
    const auto fetch = [&] { async::wait(store.cloud.newBundles()->get("wide")); };
    // With 500 ms to fetch, 100 ms of them download, and 320 ms to read the picture, this gives
    // 1.25, just within the goal.
    tell(state, (store.usualTimeOf(fetch) - download) / reading, 1.3, "P");
}

void install(benchmark::State &state) {
    Store store(12);
    store.model->look("wide");
    // The bundle must be here before the clock starts, so that only the installation is measured.
    store.until([&] { return store.model->bundles()->find("wide"); });
    // Timed once and not five times: the notice of the first run could end the wait of the second
    // at once.
    const double time = store.timeOf([&] {
        store.model->install("wide");
        store.until([&] { return store.notices.text().startsWith("已安装"); });
    });
    tell(state, time, 300, "ms");
}

// The second number in statm is the resident memory in pages, taken here as 4096 bytes each: 50000
// pages are 204.8 MB. Where the file can't be opened the answer is 0.
double megabytesInUse() {
    QFile file("/proc/self/statm");
    if (!file.open(QIODevice::ReadOnly)) return 0;
    return file.readAll().split(' ')[1].toDouble() * 4096 / 1e6;
}

// All the way down, a screen at a time, as soon as its cards have come.
void scroll(benchmark::State &state) {
    Store store(300);
    auto *const grid = store.view.rootObject()->findChild<QQuickItem *>("cloudTemplates");
    const StoreRows &rows = *store.model->rows();
    // True when the bundle of each card in the row has arrived.
    const auto areHere = [&](int row) {
        const int cells = rows.roleNames().key("cells");
        for (const QVariant &cell : rows.data(rows.index(row), cells).toList())
            if (!store.model->bundles()->find(cell.value<StoreCard>().id)) return false;
        return true;
    };
    double before = 0, most = 0, longest = 0, drawing = 0;
    QElapsedTimer turn, frame;
    // Time spent drawing is added up for each turn, to be taken off the turn's length.
    QObject::connect(&store.view, &QQuickWindow::beforeRendering, [&] { frame.start(); });
    QObject::connect(&store.view, &QQuickWindow::afterRendering,
                     [&] { drawing += double(frame.nsecsElapsed()) / 1e6; });
    QTimer everyTurn;
    // A timer of 0 ms fires once in each round of the event loop, so the time between two calls is
    // how long the thread was held. A turn of 30 ms with 18 ms of drawing counts as 12. Turns are
    // ignored until the memory baseline is set.
    QObject::connect(&everyTurn, &QTimer::timeout, [&] {
        if (before > 0) longest = std::max(longest, double(turn.nsecsElapsed()) / 1e6 - drawing);
        drawing = 0;
        turn.start();
    });
    turn.start();
    everyTurn.start(0);
    const double row = 450;
    for (int i = 0; i < rows.rowCount(); ++i) {
        grid->setProperty("contentY", i * row);
        QElapsedTimer patience;
        patience.start();
        // After 20 seconds the row is given up, so that one missing card doesn't stop the run.
        store.until([&] { return areHere(i) || patience.elapsed() > 20'000; });
        // Taken at the fourth row, so that the cost of the first screens counts neither as growth
        // nor as a held thread.
        if (i == 3) before = megabytesInUse();
        most = std::max(most, megabytesInUse());
    }
    qInfo("scrolled: %.0f MB more, the GUI thread was held for %.1f ms at most", most - before, longest);
    // Both results come from the same scroll, but a benchmark can tell only one. The argument
    // chooses, and each registration scrolls anew.
    if (state.range(0) == 0)
        tell(state, most - before, 150, "MB");
    else
        tell(state, longest, 16, "ms");
}

// The functions measure for themselves before tell() enters the loop, so more than one iteration
// would only repeat the same number.
void once(benchmark::internal::Benchmark *benchmark) {
    benchmark->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
}

BENCHMARK(list)->Name("templates/store_list")->Apply(once);
BENCHMARK(card)->Name("templates/store_card")->Apply(once);
BENCHMARK(install)->Name("templates/store_install")->Apply(once);
BENCHMARK(scroll)->Name("templates/store_scroll_memory")->Arg(0)->Apply(once);
BENCHMARK(scroll)->Name("templates/store_scroll_hold")->Arg(1)->Apply(once);

} // namespace
