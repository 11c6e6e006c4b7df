#pragma once

#include "base/chain.h"
#include "base/ledger_file.h"
#include "base/worker.h"

// A ledger that changes in workers, one at a time and in order. A large one is folded beside that, so that no change
// waits for it.
template <class Document>
class LedgerQueue {
public:
    using Ledger = LedgerFile<Document>;

    explicit LedgerQueue(std::shared_ptr<Ledger> ledger) : ledger_(std::move(ledger)) {}

    // Ends when the line is safe on the disk.
    QCoro::Task<> append(QJsonObject change) {
        const auto work = [change](Ledger &ledger) { ledger.change([&](const Document &) { return change; }); };
        co_await inTurn(work);
    }

    // For whatever needs the ledger to itself.
    template <class Work>
    QCoro::Task<> inTurn(Work work) {
        const auto start = [ledger = ledger_, work] {
            const auto run = [ledger, work] { work(*ledger); };
            return async::inWorker(run);
        };
        co_await turns_.run(start);
    }

    // If that is worth it. Also shortens the next start.
    QCoro::Task<> fold() {
        const auto start = [this] { return foldNow(); };
        co_await folds_.run(start);
    }

private:
    QCoro::Task<> foldNow() {
        const auto folding = std::make_shared<std::optional<typename Ledger::Folding>>();
        const auto start = [folding](Ledger &ledger) {
            if (ledger.isLong()) *folding = ledger.startFolding();
        };
        const auto write = [folding] { (*folding)->write(); };
        const auto finish = [folding](Ledger &ledger) { ledger.finishFolding(**folding); };
        co_await inTurn(start);
        if (!*folding) co_return;
        co_await async::inWorker(write);
        co_await inTurn(finish);
    }

    const std::shared_ptr<Ledger> ledger_;
    async::Chain turns_, folds_;
};
