/*
 * Measures how long an operator waits for the template pages: opening the library, undoing a step,
 * and three stages of making a template from an AI picture. All benchmarks share one booth and one
 * window, built on first use. Each prepares its input, then hands report() the act to time;
 * report() does the repeating itself and gives the benchmark library a finished number. Pages
 * count as shown once grabWindow() has drawn them.
 */
#include "base/files.h"
#include "pictures/jpeg_codec.h"
#include "template_screens/ai/ai_template_model.h"
#include "template_screens/editor/new_elements.h"
#include "template_screens/tests/template_booth.h"
#include "templates/png_file.h"
#include "templates/slot_images.h"

#include <QElapsedTimer>
#include <QPainter>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickItem>
#include <QQuickView>
#include <benchmark/benchmark.h>

// Pages of a booth with 500 templates, in a window that draws without a graphics card.

namespace {

struct Pages : TemplateBooth {
    QQuickView view;

    Pages() {
        async::wait(templates.change([](TemplateLibrary &library) {
            // Each frame takes 5000 x 3333 x 4 bytes, about 67 MB when decoded, so a page that
            // decodes frames at full size shows up clearly in the times. The alpha of 128 makes
            // them half transparent.
            QImage frame(5000, 3333, QImage::Format_ARGB32);
            for (int i = 0; i < 6; ++i) {
                frame.fill(QColor::fromHsv(i * 60, 100, 200, 128));
                library.assets << TemplateAsset{.id = QString("frame-%1").arg(i), .picture = encodePng(frame)};
            }
            // A copy, since the list grows below and a reference into it could be left dangling.
            const Template first = library.templates.first();
            // The size before the append gives both the id and the frame: at size 7 the template
            // is own-7 and uses asset 7 % 6 = 1.
            while (library.templates.size() < 500) {
                Template design = first;
                design.id = QString("own-%1").arg(library.templates.size());
                TemplateElement picture = newElement(ElementType::Image, design);
                picture.assetPath = library.assets[library.templates.size() % 6].id;
                design.elements << picture;
                library.templates << design;
            }
            Template busy = first;
            busy.id = "busy";
            // Six pictures, then 54 texts, spread over six rows: element 7 is in row 7 % 6 = 1, at
            // y = 0.1 + 0.15 = 0.25.
            for (int i = 0; i < 60; ++i) {
                TemplateElement element = newElement(i < 6 ? ElementType::Image : ElementType::Text, busy);
                element.assetPath = library.assets[i % 6].id;
                element.h = i < 6 ? 0.2 : 0.05;
                element.y = 0.1 + i % 6 * 0.15;
                busy.elements << element;
            }
            library.templates << busy;
        }));
        view.engine()->addImportPath("qrc:/qt/qml");
        view.resize(1280, 800);
        view.show();
    }
    // The caller owns the page, because a parent item only places it in the window. Callers
    // declare it after its model, so it is destroyed first.
    std::unique_ptr<QObject> open(const QString &file, QObject &model) {
        QQmlComponent component(view.engine(), QUrl("qrc:/qt/qml/Kiosk/TemplateScreens/" + file + ".qml"));
        // The model is passed as an initial property, so the page's bindings have it from the
        // start.
        std::unique_ptr<QObject> item(component.createWithInitialProperties({{"model", QVariant::fromValue(&model)}}));
        auto *root = qobject_cast<QQuickItem *>(item.get());
        root->setSize(view.size());
        root->setParentItem(view.contentItem());
        return item;
    }
};

// Built at the first call. Each benchmark gets here before its timer starts, so the cost of 500
// templates is in none of the times.
Pages &pages() {
    static Pages pages;
    return pages;
}

// The middle one of some runs. The first one, which also compiles the page, doesn't count.
void report(
    benchmark::State &state, double goal, const std::function<void()> &act,
    const std::function<void()> &prepare = [] {}) {
    QList<double> seconds;
    // Eight runs, of which seven are kept; after sorting, index 3 has three faster and three
    // slower ones beside it.
    for (int i = 0; i < 8; ++i) {
        // Runs before each act and outside its time.
        prepare();
        QElapsedTimer timer;
        timer.start();
        act();
        if (i > 0) seconds << double(timer.nsecsElapsed()) / 1e9;
    }
    std::sort(seconds.begin(), seconds.end());
    // The work is already done. With manual time and one iteration, the loop only hands over the
    // measured seconds.
    for (auto _ : state)
        state.SetIterationTime(seconds[3]);
    // Shown beside the time for comparison; a slower result doesn't fail here.
    state.counters["goal"] = goal;
}

// From the tap on "模板" until every card that is seen has its picture.
void openLibrary(benchmark::State &state) {
    std::unique_ptr<TemplateService> templates; // a new one has decoded no picture yet
    const auto load = [&] {
        templates = std::make_unique<TemplateService>(pages().preferences, pages().folder.filePath("pictures"));
        async::wait(templates->ensureLoaded());
    };
    const auto open = [&] {
        TemplateLibraryModel model(*templates, pages().cloud, pages().notices, pages().navigator);
        const auto page = pages().open("library/TemplateLibraryPage", model);
        // The first grab lays out and draws the page, which sets its pictures loading. The second
        // one, after that work has finished, draws them.
        pages().view.grabWindow();
        async::finishAll(std::chrono::minutes(1));
        pages().view.grabWindow();
    };
    report(state, 250, open, load);
}

// One of 60 elements over six large pictures goes back to where it was.
void undo(benchmark::State &state) {
    const auto model = pages().edit("busy");
    const auto page = pages().open("editor/TemplateEditorPage", *model);
    async::finishAll(std::chrono::minutes(1));
    pages().view.grabWindow();
    const QString element = model->document()->current().elements.last().id;
    // One step for each of the eight runs in report(). The last one goes from 0.52 back to 0.51;
    // with fewer steps the later runs would have nothing to undo.
    for (int i = 0; i < 8; ++i)
        model->setLayer(element, {{"x", 0.45 + i / 100.0}});
    report(state, 30, [&] {
        model->undo();
        pages().view.grabWindow();
    });
}

// A picture as detailed as photos are, with white openings at these places.
QByteArray painted(QSize size, const QList<QRectF> &openings) {
    pages(); // without an application nobody finds what we ship
    const QImage ground(AppPaths::shipped("assets/welcome_themes/premium_v3/backgrounds/wedding_garden.jpg"));
    QImage picture = ground.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    picture.convertTo(QImage::Format_RGB32);
    QPainter painter(&picture);
    // From here on coordinates are fractions of the picture: an opening at x 0.1 with width 0.8
    // covers about pixels 273 to 2458 of 2731.
    painter.scale(size.width(), size.height());
    for (const QRectF &opening : openings)
        painter.fillRect(opening, Qt::white);
    // The painter has to let go of the picture before it is compressed.
    painter.end();
    return compressJpeg(picture, 92);
}

// A reference of 24 megapixels, from its choice to the canvas.
void showReference(benchmark::State &state) {
    replaceFile(pages().folder.filePath("reference.jpg"), painted({4000, 6000}, {}));
    AiJobClient client(pages().api, pages().machine);
    PageHandle handle(pages().navigator, pages().navigator.pages().last());
    AiTemplateModel model(client, pages().templates, pages().locale, handle);
    const auto page = pages().open("ai/AiTemplatePage", model);
    // Page and model stay open over all runs, so this times the choice of a picture and not the
    // opening of the page.
    report(state, 250, [&] {
        model.chooseReference(pages().folder.filePath("reference.jpg"));
        async::finishAll(std::chrono::minutes(1));
        pages().view.grabWindow();
    });
}

const QList<QRectF> openings{{0.1, 0.08, 0.8, 0.33}, {0.1, 0.44, 0.8, 0.33}};

// The picture in the service's answer, until the canvas can draw it.
void readPainted(benchmark::State &state) {
    const QByteArray picture = painted({2731, 4096}, openings).toBase64();
    // Built before the timer starts. What is timed is reading the JSON, decoding the picture,
    // fitting it to 2:3 and making the small copy.
    const HttpAnswer answer{.status = 200,
                            .body =
                                R"({"id": "1", "status": "succeeded", "result": {"mime": "image/jpeg", "width": 2731,
                                        "height": 4096, "imageBase64": ")" +
                                picture + R"("}})"};
    report(state, 250, [&] {
        const AiJobStatus status = readJobAnswer(answer);
        smallCopy(fitImageToAspect(status.picture, {.aspect = 2 / 3.0, .longSide = 4096}), 1600);
    });
}

// From "保存并进入编辑器" until the editor shows the template.
void saveAndEdit(benchmark::State &state) {
    const QImage ground = fitImageToAspect(painted({2731, 4096}, openings), {.aspect = 2 / 3.0, .longSide = 4096});
    int number = 0;
    report(state, 700, [&] {
        // A new id each time, ai-1 to ai-8, so every run adds a template instead of overwriting
        // the last one.
        const QString id = QString("ai-%1").arg(++number);
        const AiTemplateRequest request{.name = "Roses", .description = "Roses", .photos = openings};
        const DesignedTemplate made = templateFromAi(request, ground, id);
        async::wait(pages().templates.saveTemplateWithAsset(made.design, made.picture));
        const auto model = pages().edit(id);
        const auto page = pages().open("editor/TemplateEditorPage", *model);
        async::finishAll(std::chrono::minutes(1));
        pages().view.grabWindow();
    });
}

// One iteration each, because report() repeats the act. All share pages(), so the templates that
// saveAndEdit adds stay in its library for the benchmarks after it.
BENCHMARK(showReference)->Name("templates/ai_reference")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(readPainted)->Name("templates/ai_painted")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(saveAndEdit)->Name("templates/ai_saved")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(openLibrary)->Name("templates/open_library")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(undo)->Name("templates/undo")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
