// design_speed: measures what an operator waits for while designing templates. Pictures of 5000 × 3333 pixels are
// measured against the time P in which Qt reads one on one core, in one run, since the machine's speed changes. Prints
// the lines of scripts/run-benchmarks.

#include "base/wait.h"
#include "template_screens/editor/design_canvas.h"
#include "template_screens/editor/new_elements.h"
#include "templates/photo_slots.h"
#include "templates/slot_images.h"
#include "templates/template_from_picture.h"
#include "templates/template_service.h"

#include <QBuffer>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QPainter>
#include <QQuickWindow>
#include <QTemporaryDir>
#include <QTest>
#include <algorithm>
#include <cstdio>
#include <sys/resource.h>

namespace {

void report(const char *name, double value, const char *unit, double goal) {
    std::printf("templates %s %.2f %s %g %s\n", name, value, unit, goal, value <= goal ? "met" : "missed");
    std::fflush(stdout);
}

template <class Work>
double median(int times, Work work) { // seconds
    std::vector<double> seconds;
    for (int i = 0; i < times; ++i) {
        QElapsedTimer time;
        time.start();
        work();
        seconds.push_back(double(time.nsecsElapsed()) / 1e9);
    }
    std::sort(seconds.begin(), seconds.end());
    return seconds[seconds.size() / 2];
}

// A coloured ground with ornaments and six white openings.
QByteArray designedPicture() {
    QImage picture(5000, 3333, QImage::Format_RGB32);
    QPainter painter(&picture);
    QLinearGradient ground(0, 0, 5000, 3333);
    ground.setColorAt(0, "#7A4B8C");
    ground.setColorAt(1, "#C85432");
    painter.fillRect(picture.rect(), ground);
    painter.setRenderHint(QPainter::Antialiasing);
    for (int i = 0; i < 3000; ++i) {
        painter.setBrush(QColor::fromHsv(i * 7 % 360, 120, 200));
        painter.drawEllipse(QPoint(i * 997 % 5000, i * 613 % 3333), 9 + i % 23, 9 + i % 17);
    }
    for (int i = 0; i < 6; ++i)
        painter.fillRect(200 + i % 3 * 1600, 250 + i / 3 * 1500, 1400, 1300, Qt::white);
    painter.end();
    QByteArray file;
    QBuffer buffer(&file);
    picture.save(&buffer, "PNG");
    return file;
}

void measurePictures(const QByteArray &file) {
    const double p = median(3, [&] { QImage::fromData(file); });
    const QImage picture = decodeDesign(file);
    const QList<QRectF> openings = findOpenings(picture);
    report("openings", median(3, [&] { findOpenings(decodeDesign(file)); }) / p, "P", 1.3);
    report("cut_out_preview",
           median(3, [&] { smallCopy(cutOutOpenings(picture, openings, {.tolerance = 30}), 1600); }) / p, "P", 0.4);
    report("batch_import", median(3, [&] { templateFromPicture(file, "a.png", "a"); }) / p, "P", 2.8);
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    report("batch_memory", double(usage.ru_maxrss) / 1024, "MB", 700);
    std::fprintf(stderr, "P is %.0f ms, with %d openings\n", p * 1000, int(openings.size()));
}

// One of 60 elements is dragged over six large pictures.
void measureCanvas(const QByteArray &file) {
    Template design;
    design.id = "a";
    AssetSource assets;
    for (int i = 0; i < 60; ++i) {
        TemplateElement element = newElement(i < 6 ? ElementType::Image : ElementType::Text, design);
        element.assetPath = QString::number(i);
        element.h = i < 6 ? 0.2 : 0.05;
        element.y = 0.1 + i % 6 * 0.15;
        if (i < 6) assets.pictures[*element.assetPath] = file + QByteArray(i, ' ');
        design.elements << element;
    }
    EditorState document;
    document.follow({design});
    QQuickWindow window;
    window.resize(600, 900);
    DesignCanvas canvas;
    canvas.setParentItem(window.contentItem());
    canvas.setSize({600, 900});
    canvas.setDocument(&document);
    canvas.setPreview(QVariant::fromValue(TemplatePreview{design, assets}));
    window.show();
    async::finishAll(std::chrono::minutes(1)); // the pictures are there
    document.select(design.elements.last().id);
    const QPoint start = canvas.frame().center().toPoint();
    QTest::mousePress(&window, Qt::LeftButton, {}, start);
    int moves = 0;
    report("drag", median(100, [&] { QTest::mouseMove(&window, start + QPoint(0, -20 - ++moves)); }) * 1000, "ms", 3);
    QTest::mouseRelease(&window, Qt::LeftButton, {}, start);
}

void measureLibrary() {
    const QTemporaryDir folder;
    {
        PreferencesStore store(folder.filePath("preferences"));
        TemplateService service(store, folder.filePath("pictures"));
        async::wait(service.change([](TemplateLibrary &library) {
            for (int i = 0; i < 500; ++i) {
                Template design = library.templates.first();
                design.id = QString::number(i);
                library.templates << design;
            }
        }));
    }
    PreferencesStore store(folder.filePath("preferences"));
    TemplateService service(store, folder.filePath("pictures"));
    report("load_500", median(1, [&] { async::wait(service.ensureLoaded()); }) * 1000, "ms", 100);
}

} // namespace

int main(int argc, char **argv) {
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    if (!qEnvironmentVariableIsSet("QT_QUICK_BACKEND")) qputenv("QT_QUICK_BACKEND", "software");
    const QGuiApplication app(argc, argv);
    const QByteArray file = designedPicture();
    measurePictures(file);
    measureCanvas(file);
    measureLibrary();
    async::finishAll(std::chrono::minutes(1));
}
