/*
 * Measures the album over TCP: the first thumbnails, many phones at once, the start and memory of
 * a ZIP, and what loading phones cost the booth's printing and its GUI thread. Wedding prepares a
 * booth with photos and a running album; Line plays a phone's connection, which asks and then
 * reads. Preparing stays outside the times, as the benchmarks set them by hand. Megabytes and
 * percent are passed off as times too, scaled so that the milliseconds shown are that number. The
 * goal counter is only shown beside the result.
 */
#include "cloud/tests/album_booth.h"

#include "templates/built_in_templates.h"
#include "templates/print_composer.h"

#include <QBuffer>
#include <QPainter>
#include <QTemporaryDir>
#include <arpa/inet.h>
#include <benchmark/benchmark.h>
#include <random>
#include <sys/socket.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

double secondsSince(Clock::time_point start) { return std::chrono::duration<double>(Clock::now() - start).count(); }

// 24 megapixels with something to see in every corner, as a camera gives them.
QByteArray photo(unsigned seed) {
    std::mt19937 random(seed);
    QImage grain(1500, 1000, QImage::Format_RGB32);
    // Noise is made for a sixteenth of the pixels, then scaled up fourfold each way. No channel
    // overflows: the largest red is 1499 / 8 + 23 = 210.
    for (int y = 0; y < grain.height(); ++y)
        for (int x = 0; x < grain.width(); ++x)
            reinterpret_cast<QRgb *>(grain.scanLine(y))[x] =
                qRgb(x / 8 + int(random() % 24), y / 8 + int(random() % 24), 90 + int(random() % 24));
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    grain.scaled(6000, 4000, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).save(&file, "JPG", 95);
    return file.data();
}

// One connection of a phone.
class Line {
public:
    explicit Line(int port) : socket_(::socket(AF_INET, SOCK_STREAM, 0)) {
        // Has to be set before connect, since TCP settles the window scale in the handshake.
        const int window = 128 << 10; // as on Wi-Fi; on one machine it would take megabytes at once
        ::setsockopt(socket_, SOL_SOCKET, SO_RCVBUF, &window, sizeof window);
        sockaddr_in place{};
        place.sin_family = AF_INET;
        place.sin_port = htons(uint16_t(port));
        place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        // A failed connect is only printed; a later read then returns -1, which the benchmarks
        // that check sizes count as too little.
        if (::connect(socket_, reinterpret_cast<sockaddr *>(&place), sizeof place) != 0) std::perror("connect");
    }
    ~Line() { ::close(socket_); }
    Q_DISABLE_COPY(Line)

    void ask(const QByteArray &path) {
        const QByteArray request = "GET " + path + " HTTP/1.1\r\nHost: a\r\nAccept-Encoding: gzip\r\n\r\n";
        ::send(socket_, request.constData(), size_t(request.size()), MSG_NOSIGNAL);
    }

    // The size of the answer's body, of which `most` bytes are read, at a speed.
    qint64 read(qint64 most = std::numeric_limits<qint64>::max(), qint64 bytesASecond = 0) {
        const auto start = Clock::now();
        QByteArray head;
        QByteArray piece(64 << 10, Qt::Uninitialized);
        qsizetype end = -1;
        while ((end = head.indexOf("\r\n\r\n")) < 0) {
            const ssize_t bytes = ::recv(socket_, piece.data(), size_t(piece.size()), 0);
            if (bytes <= 0) return -1;
            head.append(piece.constData(), bytes);
        }
        const qsizetype length = head.indexOf("Content-Length: ") + 16;
        const qint64 size = head.mid(length, head.indexOf('\r', length) - length).toLongLong();
        // The first pieces may have brought body bytes along: of 1000 bytes with the blank line at
        // 200, 796 are body. If the limit ends the loop early, the rest stays unread and this
        // connection can't be asked again.
        for (qint64 got = head.size() - end - 4; got < std::min(size, most);) {
            const ssize_t bytes = ::recv(socket_, piece.data(), size_t(std::min<qint64>(piece.size(), size - got)), 0);
            if (bytes <= 0) return -1;
            got += bytes;
            // Measured from the start, so that delays don't add up: at 1,000,000 bytes a second,
            // 500,000 bytes are due after half a second. Meanwhile the small receive window fills
            // and holds the sender back.
            if (bytesASecond > 0)
                std::this_thread::sleep_until(start + std::chrono::microseconds(got * 1'000'000 / bytesASecond));
        }
        return size;
    }

private:
    const int socket_;
};

// A wedding whose folder holds `count` names of a few photos.
struct Wedding {
    explicit Wedding(int count, int different = 1) : booth(folder.path()) {
        event = booth.add("婚礼");
        async::wait(booth.events.activate(event.id));
        const PhotoGroup group = booth.start(event);
        for (int i = 0; i < count; ++i) {
            const QString path = QString("%1/合成图/H%2.jpg").arg(group.folder).arg(i, 4, 10, QChar('0'));
            names << QString("/p/%1/composed/H%2.jpg").arg(event.id).arg(i, 4, 10, QChar('0')).toUtf8();
            // Only the first names get a file of their own; the others are hard links to these.
            // With 18 different photos, name 20 links to name 2, so 1000 names take the disk space
            // of 18. There has to be at least one different photo.
            if (i < different)
                replaceFile(path, photo(unsigned(i)));
            else if (::link(QFile::encodeName(paths[i % different]), QFile::encodeName(path)) != 0)
                std::perror("link");
            paths << path;
        }
        async::wait(booth.album.start());
        async::wait(booth.album.rescan());
    }
    QByteArray thumbnail(int i) const { return QByteArray(names[i]).replace(0, 2, "/t"); }
    QByteArray page() const { return "/a/" + event.id.toUtf8(); }

    // Made before the booth, which lives in it, and removed after the booth's album has stopped.
    QTemporaryDir folder;
    AlbumBooth booth;
    Event event;
    QStringList paths;
    QByteArrayList names;
};

void firstRow(benchmark::State &state) {
    for (auto _ : state) {
        // A new booth for each iteration, so that no thumbnail has been asked for before.
        const Wedding wedding(3, 3);
        std::vector<std::unique_ptr<Line>> lines;
        const auto start = Clock::now();
        for (int i = 0; i < 3; ++i) {
            lines.push_back(std::make_unique<Line>(wedding.booth.album.port()));
            lines.back()->ask(wedding.thumbnail(i));
        }
        for (const auto &line : lines)
            if (line->read() < 1000) state.SkipWithError("no picture");
        state.SetIterationTime(secondsSince(start));
    }
    state.counters["goal"] = 300;
}
BENCHMARK(firstRow)
    ->Name("album/first_row_of_photos_nobody_has_seen")
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(3);

void manyPhones(benchmark::State &state) {
    constexpr int phones = 300, thumbnails = 18, lines = 6;
    const Wedding wedding(1000, thumbnails);
    const int port = wedding.booth.album.port();
    // Asks for each thumbnail once beforehand, so that the phones measure delivery, not the making
    // of pictures.
    for (int i = 0; i < thumbnails; ++i) {
        Line line(port);
        line.ask(wedding.thumbnail(i));
        line.read();
    }
    std::atomic<int> failures = 0;
    // One phone: the page on the first line, then 18 thumbnails in three rounds of six, one per
    // line. With 300 phones that makes 5700 answers an iteration over 1800 connections.
    const auto open = [&] {
        std::vector<std::unique_ptr<Line>> opened;
        for (int i = 0; i < lines; ++i)
            opened.push_back(std::make_unique<Line>(port));
        opened[0]->ask(wedding.page());
        if (opened[0]->read() < 1000) ++failures;
        for (int i = 0; i < thumbnails; i += lines) {
            for (int line = 0; line < lines; ++line)
                opened[size_t(line)]->ask(wedding.thumbnail(i + line));
            for (const auto &line : opened)
                if (line->read() < 1000) ++failures;
        }
    };
    for (auto _ : state) {
        const auto start = Clock::now();
        std::vector<std::thread> threads;
        for (int i = 0; i < phones; ++i)
            threads.emplace_back(open);
        for (std::thread &phone : threads)
            phone.join();
        state.SetIterationTime(secondsSince(start));
    }
    if (failures > 0) state.SkipWithError("a phone got less than it asked for");
    state.counters["goal"] = 1.5;
}
BENCHMARK(manyPhones)->Name("album/300_phones_at_once")->Unit(benchmark::kSecond)->UseManualTime()->Iterations(3);

// Counts anonymous memory only, so that mapped pages of files don't blur the result. An entry of
// 20480 kB gives 20.
double megabytesInUse() {
    const QByteArray status = readFile("/proc/self/status");
    const qsizetype at = status.indexOf("RssAnon:") + 8;
    return status.mid(at, status.indexOf("kB", at) - at).trimmed().toDouble() / 1024;
}

void zip(benchmark::State &state) {
    const Wedding wedding(800);
    const bool isMemory = state.range(0) == 1;
    for (auto _ : state) {
        const double before = megabytesInUse();
        const auto start = Clock::now();
        Line line(wedding.booth.album.port());
        line.ask("/z/" + wedding.event.id.toUtf8());
        // For the time, one byte of the body ends the reading, yet read still returns the whole
        // size that the head announces. For the memory, up to 1 GiB is fetched first.
        if (line.read(isMemory ? 1 << 30 : 1) < 800'000'000) state.SkipWithError("no ZIP");
        // The unit shown is the millisecond, so a growth of 15 MB becomes 0.015 seconds and
        // appears as 15.
        state.SetIterationTime(isMemory ? (megabytesInUse() - before) / 1000 : secondsSince(start));
    }
    if (isMemory) state.SetLabel("MB");
    state.counters["goal"] = isMemory ? 20 : 200;
}
BENCHMARK(zip)
    ->Name("album/zip_of_800_photos_begins")
    ->Arg(0)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(3);
BENCHMARK(zip)->Name("album/memory_for_a_zip")->Arg(1)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1);

// What 100 phones that load whole photos take from the booth's own work.
void besidePhones(benchmark::State &state) {
    const Wedding wedding(100);
    const bool isGui = state.range(0) == 1;
    FontCatalog fonts(wedding.folder.filePath("fonts"));
    PreferencesStore preferences(wedding.folder.filePath("templates"));
    TemplateService templates(preferences, wedding.folder.filePath("pictures"));
    TemplateCompose composing(templates, fonts, [](const Template &) { return 0; });
    PrintComposer composer(composing, {}, [](const QString &) { return QUrl(); });
    const Template design = buildDefaultTemplates().first();
    const QList<QByteArray> photos(4, photo(1));

    double longestHold = 0;
    const auto timeToCompose = [&] {
        std::vector<double> times;
        for (int i = 0; i < 9; ++i) {
            const auto start = Clock::now();
            async::wait(composer.composeWithCodes(design, photos, {.previewMode = true}));
            times.push_back(secondsSince(start));
        }
        // Puts the fifth of nine times in its place: the median, which one slow run doesn't move.
        std::nth_element(times.begin(), times.begin() + 4, times.end());
        return times[4];
    };
    for (auto _ : state) {
        if (!isGui) timeToCompose(); // the first ones take longer
        const double before = isGui ? 0 : timeToCompose();
        std::atomic<bool> isOver = false;
        std::vector<std::thread> phones;
        for (int i = 0; i < 100; ++i)
            phones.emplace_back([&, i] {
                while (!isOver) {
                    Line line(wedding.booth.album.port());
                    line.ask(wedding.names[i]);
                    line.read(std::numeric_limits<qint64>::max(), 1'000'000);
                }
            });
        std::this_thread::sleep_for(2s); // they have all begun
        QTimer ticks;
        auto last = Clock::now();
        // The timer is due each millisecond; what a gap has beyond that is time the thread was
        // held. Ticks 9 ms apart count as 8.
        QObject::connect(&ticks, &QTimer::timeout, [&] {
            longestHold = std::max(longestHold, secondsSince(std::exchange(last, Clock::now())) - 0.001);
        });
        if (isGui) { // the pages follow the album and its log meanwhile
            ticks.start(1ms);
            QTimer::singleShot(5s, &ticks, &QTimer::stop);
            while (ticks.isActive())
                QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        }
        const double beside = isGui ? 0 : timeToCompose();
        // A phone finishes its present photo before it sees this, so the last composing waits for
        // join and runs with no phone beside it.
        isOver = true;
        for (std::thread &phone : phones)
            phone.join();
        // Composing beside the phones is set against the mean of before and after. With 100 ms
        // alone and 110 ms beside them, 0.1 / 10 gives 0.01 seconds, which appears as 10, the
        // percentage.
        if (isGui)
            state.SetIterationTime(longestHold);
        else
            state.SetIterationTime((2 * beside / (before + timeToCompose()) - 1) / 10);
    }
    if (!isGui) state.SetLabel("%");
    state.counters["goal"] = isGui ? 8 : 10;
}
BENCHMARK(besidePhones)
    ->Name("album/print_takes_longer_beside_100_phones")
    ->Arg(0)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(1);
BENCHMARK(besidePhones)
    ->Name("album/gui_thread_held_beside_100_phones")
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(1);

} // namespace
