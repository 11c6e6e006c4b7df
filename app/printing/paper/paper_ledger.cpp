/*
 * Keeps the paper book in memory and in a ledger file. Loading reads the file in a worker, then
 * the print history, and books the records that the book lacks. Later changes await that load and
 * go through change(), which lines up the writes and takes the book it gets back as the new one. A
 * failure leaves its text in problem_, and the next ended print then goes through all records
 * again.
 */
#include "printing/paper/paper_ledger.h"

#include "base/worker.h"

PaperLedger::PaperLedger(QString folder, PrintHistoryStore &history) : folder_(std::move(folder)), history_(history) {}
PaperLedger::~PaperLedger() = default;

QCoro::Task<> PaperLedger::load() {
    return loading_.run([this] { return loadNow(); });
}

QCoro::Task<> PaperLedger::loadNow() {
    const QString folder = folder_;
    const auto read = [folder] {
        if (!QDir().mkpath(folder)) throw Problem("相纸账本目录不可用");
        const File::Form form{PaperBook::fromJson, &PaperBook::toJson, &PaperBook::apply,
                              [folder](const QString &aside) {
                                  // No name means a new, empty book. Otherwise ledger.json.bak is
                                  // tried, and the book is empty only if that can't be parsed
                                  // either.
                                  if (aside.isEmpty()) return PaperBook();
                                  qWarning().noquote() << "[PaperLedger] 相纸账本已损坏，原文件保留在" << aside;
                                  const QByteArray last = readFile(folder + "/ledger.json.bak");
                                  return PaperBook::fromJson(last).value_or(PaperBook());
                              }};
        const auto file = std::make_shared<File>(folder + "/ledger.json", form);
        return std::pair(file, file->read());
    };
    try {
        auto [file, book] = co_await async::inWorker(read);
        file_ = file;
        // Set before the history loads, so that a failure there still leaves the saved count to
        // show.
        book_ = std::move(book);
        co_await history_.load();
    } catch (const std::exception &error) {
        problem_ = Problem::of(error).text();
        emit changed();
        throw;
    }
    co_await catchUp();
}

QCoro::Task<QJsonObject> PaperLedger::held() const {
    // Works on copies, so book_ may change meanwhile. The booking is only looked at, not written;
    // its reason wins where a printer is in both.
    const auto find = [book = book_, jobs = history_.history().records()] {
        QJsonObject held = book.held();
        const QJsonObject open = book.booking(jobs).value_or(QJsonObject());
        const QJsonObject more = open["blockedPrinters"].toObject();
        for (auto printer = more.begin(); printer != more.end(); ++printer)
            held[printer.key()] = *printer;
        return held;
    };
    co_return co_await async::inWorker(find);
}

QCoro::Task<> PaperLedger::change(Decision decide) {
    const std::shared_ptr<File> file = file_;
    const auto write = [file, decide] { return file->change(decide); };
    const auto inTurn = [write] { return async::inWorker(write); };
    try {
        // A failed write leaves the old book in place; only a successful one clears the problem.
        book_ = co_await writes_.run(inTurn);
        problem_.clear();
    } catch (const std::exception &error) {
        problem_ = Problem::of(error).text();
        emit changed();
        throw;
    }
    emit changed();
}

// Every record that the book doesn't know yet, at once.
QCoro::Task<> PaperLedger::catchUp() {
    const std::vector<PrintJobRef> jobs = history_.history().records(); // shares them
    const Decision decide = [jobs](const PaperBook &book) { return book.booking(jobs); };
    auto booking = change(decide);
    co_await booking;
}

QCoro::Task<> PaperLedger::bookEnded(PrintJobRef job) {
    // Asked before load(), whose own booking may clear problem_. If the count was behind, the
    // history is booked as a whole instead of this job alone.
    const bool isBehind = !file_ || !problem_.isEmpty();
    co_await load();
    if (isBehind) {
        co_await catchUp();
        co_return;
    }
    const Decision decide = [job](const PaperBook &book) { return book.booking({job}); };
    auto booking = change(decide);
    co_await booking;
}

QCoro::Task<> PaperLedger::calibrate(PaperStock stock, int remaining) {
    co_await load();
    const Decision decide = [stock, remaining](const PaperBook &book) {
        // The clock is read when the decision runs, which may be after other writes, not when the
        // call came in.
        return std::optional(book.calibration(stock, remaining, QDateTime::currentDateTime()));
    };
    auto calibrating = change(decide);
    co_await calibrating;
}

QCoro::Task<> PaperLedger::add(PaperStock stock, int sheets) {
    co_await load();
    const Decision decide = [stock, sheets](const PaperBook &book) {
        return std::optional(book.addition(stock, sheets, QDateTime::currentDateTime()));
    };
    auto adding = change(decide);
    co_await adding;
}

QCoro::Task<> PaperLedger::review(QString printerId) {
    co_await load();
    const Decision decide = [printerId](const PaperBook &) {
        return std::optional(PaperBook::review(printerId, QDateTime::currentDateTime()));
    };
    auto reviewing = change(decide);
    co_await reviewing;
}

QCoro::Task<> PaperLedger::fold() {
    // Without a file nothing was loaded, so there is nothing to fold. Otherwise this takes its
    // turn with the writes.
    if (!file_) co_return;
    const std::shared_ptr<File> file = file_;
    const auto write = [file] { file->fold(); };
    const auto inTurn = [write] { return async::inWorker(write); };
    co_await writes_.run(inTurn);
}
