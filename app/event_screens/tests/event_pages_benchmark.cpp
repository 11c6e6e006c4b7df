/*
 * Measures five things a person does on the event pages, with a large store: opening the list,
 * searching, opening the editor, typing on its welcome tab and changing the month. Each benchmark
 * builds the pages and a model, prepares the page and passes the action to measured(), which
 * repeats it and picks the middle time. report() then hands that time to the benchmark library. An
 * action ends with draw(), so that the layout is part of its time.
 */
#include "event_screens/schedule_model.h"
#include "event_screens/tests/event_booth.h"

#include <QElapsedTimer>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickItem>
#include <QQuickView>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace {

// The pages in a window that draws without a graphics card, with 1 000 events and 200 templates.
struct Pages {
    Pages() {
        booth = std::make_unique<EventBooth>(folder.path());
        booth->addMany(1000);
        async::wait(booth->templates.ensureLoaded());
        async::wait(booth->templates.change([](TemplateLibrary &library) {
            // A copy, because the list may move its elements as it grows and a reference into it
            // would then dangle. first() needs a template to be there, so the library is loaded
            // before.
            const Template first = library.templates.first();
            while (library.templates.size() < 200) {
                library.templates << first;
                // The number is the size after adding: if three templates exist, the first new one
                // is "own-4" and the last "own-200".
                library.templates.last().id = QStringLiteral("own-%1").arg(library.templates.size());
            }
        }));
        view.engine()->addImportPath("qrc:/qt/qml");
        view.resize(1280, 800);
        view.show();
    }
    // The model is passed at creation, so bindings have it from the start. The caller owns the
    // item and has to drop it before the model; setParentItem() only places it in the window.
    std::unique_ptr<QObject> open(const QString &page, QObject &model) {
        QQmlComponent component(view.engine(), QUrl("qrc:/qt/qml/Kiosk/EventScreens/" + page + ".qml"));
        std::unique_ptr<QObject> item(component.createWithInitialProperties({{"model", QVariant::fromValue(&model)}}));
        auto *root = qobject_cast<QQuickItem *>(item.get());
        root->setSize(view.size());
        root->setParentItem(view.contentItem());
        draw();
        return item;
    }
    // Lays out whatever lies in the window without waiting for a frame, then handles the events
    // that are queued.
    void draw() {
        for (QQuickItem *item : view.contentItem()->childItems())
            item->ensurePolished();
        QCoreApplication::processEvents();
    }

    QTemporaryDir folder;
    std::unique_ptr<EventBooth> booth;
    QQuickView view;
};

// The middle one of some runs, in seconds. The first run, which also compiles the page, doesn't count.
double measured(
    const std::function<void()> &act, const std::function<void()> &undo = [] {}) {
    // Eight runs give seven times, since the first isn't kept; sorted, index 3 is the middle. The
    // time is read before undo(), so cleaning up isn't counted.
    QList<double> seconds;
    for (int i = 0; i < 8; ++i) {
        QElapsedTimer timer;
        timer.start();
        act();
        if (i > 0) seconds << double(timer.nsecsElapsed()) / 1e9;
        undo();
    }
    std::sort(seconds.begin(), seconds.end());
    return seconds[3];
}

void report(benchmark::State &state, double seconds, double goal) {
    // The measuring is over by now. The loop only passes on the seconds, which the library takes
    // as the time of its single iteration.
    for (auto _ : state)
        state.SetIterationTime(seconds);
    state.counters["goal"] = goal;
}

// From the tap on "活动" until the cards can be drawn.
void openList(benchmark::State &state) {
    Pages pages;
    // Declared before the page, so that it is destroyed after it. Between runs the page is dropped
    // first, and the next run can replace the model that it showed.
    std::unique_ptr<EventListModel> model;
    std::unique_ptr<QObject> page;
    const auto open = [&] {
        model = std::make_unique<EventListModel>(pages.booth->list);
        page = pages.open("EventListPage", *model);
    };
    report(state, measured(open, [&] { page.reset(); }), 80);
}

void searchList(benchmark::State &state) {
    Pages pages;
    EventListModel model(pages.booth->list);
    const auto page = pages.open("EventListPage", model);
    int key = 0;
    const auto type = [&] {
        // The number grows with each run, so the query is a new one each time and the list has to
        // be filtered again.
        model.setQuery(QStringLiteral("婚礼 %1").arg(++key));
        pages.draw();
    };
    report(state, measured(type), 16);
}

void openEditor(benchmark::State &state) {
    Pages pages;
    EventListModel model(pages.booth->list);
    const auto page = pages.open("EventListPage", model);
    const auto open = [&] {
        // One of the fixed ids that addMany() gives. Closing is the undo step, so each run starts
        // without an editor.
        model.edit("evt-5");
        pages.draw();
    };
    const auto close = [&] {
        model.editing()->close();
        pages.draw();
    };
    report(state, measured(open, close), 100);
}

void typeWelcome(benchmark::State &state) {
    Pages pages;
    EventListModel model(pages.booth->list);
    const auto page = pages.open("EventListPage", model);
    model.edit("evt-5");
    pages.draw();
    // Goes to the welcome tab and draws it before the measuring, so that only typing is timed.
    page->findChild<QObject *>("eventEditor")->setProperty("tab", 1);
    pages.draw();
    const auto type = [&] {
        EventDraft draft = model.editor()->draft();
        // Adds a character in each run, so the draft does change and the page has something to
        // update.
        draft.titleZh += "好";
        model.editor()->setDraft(draft);
        pages.draw();
    };
    report(state, measured(type), 16);
}

void changeMonth(benchmark::State &state) {
    Pages pages;
    ScheduleModel model(pages.booth->events, pages.booth->navigator);
    const auto page = pages.open("SchedulePage", model);
    const auto step = [&] {
        // Goes one month further in each run, eight in all. The events reach 599 days ahead, so
        // these months aren't empty.
        model.step(1);
        pages.draw();
    };
    report(state, measured(step), 30);
}

// One iteration is enough, as measured() does the repeating. The manual time replaces the
// library's own clock, which would see only the empty loop.
BENCHMARK(openList)->Name("events/open_list")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(searchList)->Name("events/search_key")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(openEditor)->Name("events/open_editor")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(typeWelcome)->Name("events/welcome_key")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(changeMonth)->Name("events/other_month")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
