// design_speed: measures what an operator waits for while designing templates. Pictures of 5000 × 3333 pixels are
// measured against the time P in which Qt reads one on one core, in one run, since the machine's speed changes. Prints
// the lines of scripts/run-benchmarks.

#include "base/wait.h"
#include "template_screens/editor/design_canvas.h"
#include "template_screens/editor/new_elements.h"
#include "templates/photo_slots.h"
#include "templates/png_file.h"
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
#include <malloc.h>
#include <sys/resource.h>

namespace {

void report(const char *name, double value, const char *unit, double goal) {
    std::printf("templates %s %.2f %s %g %s\n", name, value, unit, goal, value <= goal ? "met" : "missed");
    // Puts the line out at once, even into a pipe; a later qFatal() would end the program without
    // writing what is still buffered.
    std::fflush(stdout);
}

template <class Work>
double timeOf(Work work) { // seconds
    QElapsedTimer time;
    time.start();
    work();
    return double(time.nsecsElapsed()) / 1e9;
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
    // Remainders scatter the ornaments, yet put them in the same places in every run, so that runs
    // can be compared. Number 10, for example, has its centre at 4970, 2797 and both radii 19.
    for (int i = 0; i < 3000; ++i) {
        painter.setBrush(QColor::fromHsv(i * 7 % 360, 120, 200));
        painter.drawEllipse(QPoint(i * 997 % 5000, i * 613 % 3333), 9 + i % 23, 9 + i % 17);
    }
    // Painted last, so that no ornament reaches into the white. Three openings stand in a row:
    // number 4 begins at x = 200 + 1600 and y = 250 + 1500. The last one ends at 4800, 3050,
    // inside the picture.
    for (int i = 0; i < 6; ++i)
        painter.fillRect(200 + i % 3 * 1600, 250 + i / 3 * 1500, 1400, 1300, Qt::white);
    // The painter must let go of the picture before it is saved.
    painter.end();
    QByteArray file;
    QBuffer buffer(&file);
    picture.save(&buffer, "PNG");
    return file;
}

void measurePictures(const QByteArray &file) {
    // Decoded once for the cutting below, whose time therefore holds no decoding. The search
    // decodes the file anew within its own time.
    const QImage picture = decodeDesign(file);
    const QList<QRectF> openings = findOpenings(picture);
    // Each starts at one second and falls to the shortest round, as other load on the machine can
    // only lengthen one.
    double p = 1, search = 1, cut = 1, import = 1;
    for (int i = 0; i < 7; ++i) { // by turns, as the machine's speed changes
        p = std::min(p, timeOf([&] { QImage::fromData(file); }));
        search = std::min(search, timeOf([&] { findOpenings(decodeDesign(file)); }));
        cut = std::min(cut, timeOf([&] { smallCopy(cutOutOpenings(picture, openings, {.tolerance = 30}), 1600); }));
        import = std::min(import, timeOf([&] { templateFromPicture(file, "a.png", "a");
    }));
}
report("openings", search / p, "P", 1.3);
report("cut_out_preview", cut / p, "P", 0.4);
report("batch_import", import / p, "P", 2.8);
rusage usage{};
getrusage(RUSAGE_SELF, &usage);
report("batch_memory", double(usage.ru_maxrss) / 1024, "MB", 700);
std::fprintf(stderr, "P is %.0f ms, with %d openings\n", p * 1000, int(openings.size()));
} // namespace

// One of 60 elements is dragged over six large pictures.
void measureCanvas(const QByteArray &file) {
    Template design;
    design.id = "a";
    AssetSource assets;
    for (int i = 0; i < 60; ++i) {
        TemplateElement element = newElement(i < 6 ? ElementType::Image : ElementType::Text, design);
        element.assetPath = QString::number(i);
        element.h = i < 6 ? 0.2 : 0.05;
        // Six rows, from 0.1 down to 0.85. The elements repeat them, so ten share each row and the
        // texts lie over the pictures.
        element.y = 0.1 + i % 6 * 0.15;
        // Zero to five spaces after the file make the bytes of the six pictures differ, while the
        // PNG in front of them stays the same.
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
    // The last element is a text in the lowest row, which leaves it room to be dragged upwards. It
    // must be selected before frame() is asked where to press.
    document.select(design.elements.last().id);
    const QPoint start = canvas.frame().center().toPoint();
    QTest::mousePress(&window, Qt::LeftButton, {}, start);
    // Counts on through the drag, so that no two moves go to the same place: the first goes 21
    // pixels up from the start, the hundredth 120.
    int moves = 0;
    const auto drag = [&] {
        for (int i = 0; i < 100; ++i)
            QTest::mouseMove(&window, start + QPoint(0, -20 - ++moves));
    };
    // The time of 100 moves in seconds, made into milliseconds for one move.
    report("drag", timeOf(drag) * 1000 / 100, "ms", 3);
    // The mouse is now 120 pixels above the start. An element that is less than 100 higher did not
    // take part, and the figure above would tell nothing.
    if (canvas.frame().center().y() > start.y() - 100) qFatal("the element did not follow the mouse");
    QTest::mouseRelease(&window, Qt::LeftButton, {}, start);
}

// Counts what is allocated now and so falls when memory is freed, unlike the peak in ru_maxrss.
// That makes differences between two calls meaningful.
double usedMemory() { // MB
    ::malloc_trim(0);
    return double(::mallinfo2().uordblks) / 1e6;
}

// 500 templates, each with a large picture of its own.
void measureLibrary() {
    const QTemporaryDir folder;
    {
        // This store and service end with the block, so the rounds below open the folder with new
        // ones and have to load from it.
        PreferencesStore store(folder.filePath("preferences"));
        TemplateService service(store, folder.filePath("pictures"));
        QImage frame(5000, 3333, QImage::Format_ARGB32);
        frame.fill(Qt::red);
        const QByteArray file = encodePng(frame), small = encodePng(frame.scaled(800, 533));
        async::wait(service.change([&](TemplateLibrary &library) {
            for (int i = 0; i < 500; ++i) {
                // The number behind the file gives each asset a picture with bytes of its own,
                // though it was encoded just once.
                TemplateAsset asset{.id = QString("frame-%1").arg(i), .picture = file + QByteArray::number(i)};
                asset.picture.setSmall(small);
                // Copies the first template, so the library must already hold one. The copies go
                // to the end and leave the first where it is.
                Template design = library.templates.first();
                design.id = QString::number(i);
                design.elements << newElement(ElementType::Image, design);
                design.elements.last().assetPath = asset.id;
                library.templates << design;
                library.assets << asset;
            }
        }));
    }
    // Time keeps its shortest round, memory its largest, so that one lucky round can't hide what
    // loading needs.
    double loading = 1, memory = 0;
    for (int i = 0; i < 5; ++i) {
        PreferencesStore store(folder.filePath("preferences"));
        TemplateService service(store, folder.filePath("pictures"));
        // Taken after the store and the service are made, so that the difference holds what
        // ensureLoaded() adds.
        const double before = usedMemory();
        loading = std::min(loading, timeOf([&] { async::wait(service.ensureLoaded()); }));
        memory = std::max(memory, usedMemory() - before);
    }
    report("load_500", loading * 1000, "ms", 100);
    report("memory_500", memory, "MB", 100);
}

} // namespace

int main(int argc, char **argv) {
    // Both variables must be set before the application and its first window read them. With these
    // defaults it runs without a display or a graphics card.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    if (!qEnvironmentVariableIsSet("QT_QUICK_BACKEND")) qputenv("QT_QUICK_BACKEND", "software");
    const QGuiApplication app(argc, argv);
    const QByteArray file = designedPicture();
    measurePictures(file);
    measureCanvas(file);
    measureLibrary();
    // Gives work that still runs up to a minute to end while the application object exists.
    async::finishAll(std::chrono::minutes(1));
}
