// Times panoramas from the order to the first byte at the printer: see benchmarks/printing-panorama.
// panorama_timing FOLDER PHOTO, with the environment of the simulated DS620 in DS620_BUS

#include "base/files.h"
#include "base/json.h"
#include "panorama_booth.h"
#include "timing.h"

#include <QDir>
#include <QGuiApplication>

namespace {

// When tintpress first said so, in ms since 1970.
double timeOf(const QString &events, const QString &word) {
    // The first line with the word counts. It is sought in the raw text, so a word given with its
    // quotes matches only a whole JSON string.
    for (const QByteArray &line : readFile(events).split('\n')) {
        const QJsonObject event = json::parseObject(line).value_or(QJsonObject());
        if (line.contains(word.toUtf8()))
            return double(QDateTime::fromString(json::text(event, u"at"), Qt::ISODateWithMs).toMSecsSinceEpoch());
    }
    qFatal("the panorama was not printed");
}

} // namespace

int main(int argc, char **argv) {
    const QGuiApplication application(argc, argv);
    const QString folder = application.arguments().value(1);
    const QByteArray picture = readFile(application.arguments().value(2));
    PanoramaBooth booth(folder, qEnvironmentVariable("DS620_BUS").split(' '));
    // Done ahead, so that neither warming up nor loading the ledger counts in the times below.
    async::wait(booth.service.warmUp());
    async::wait(booth.paper.load());

    QElapsedTimer sinceTick;
    qint64 longestPause = 0;
    QTimer ticks;
    ticks.setTimerType(Qt::PreciseTimer);
    // The timer is due each millisecond, so that one is taken off: 5 ms between two ticks are a
    // pause of 4.
    QObject::connect(&ticks, &QTimer::timeout, [&] { longestPause = std::max(longestPause, sinceTick.restart() - 1); });

    const auto ask = [&] { async::wait(readPaperOfDs620(booth.service, booth.paper, ds620, "DS620")); };
    tell("panorama_paper_read", timeOf(ask), 300);

    const auto ordered = double(QDateTime::currentMSecsSinceEpoch());
    sinceTick.start();
    ticks.start(1);
    // Both are ordered at once, so the second is already waiting when the first is cut.
    const QString first = booth.order("ds620_panorama_3", picture), second = booth.order("ds620_panorama_3", picture);
    for (const QString &job : {first, second}) // end() would sleep between two looks
        while (!booth.store.history().byKey(job)->isOver())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    ticks.stop();
    QStringList events;
    // Sorting by name has to put the first order first, and the folder must hold no older
    // panoramas, or events[0] and events[1] would belong to other jobs.
    for (const QString &job : QDir(folder + "/panoramas").entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name))
        events << folder + "/panoramas/" + job + "/events.jsonl";
    tell("panorama_first_byte", timeOf(events[0], "\"sending\"") - ordered, 1'000);
    // From the cut of the first panorama to the first data of the second.
    tell("panorama_next_copy", timeOf(events[1], "\"sending\"") - timeOf(events[0], "cutVerified"), 3'000);
    tell("panorama_gui_pause", double(longestPause), 4);
    booth.service.stop();
    async::finishAll(std::chrono::seconds(5));
}
