#pragma once

#include "base/chain.h"
#include "base/ledger_file.h"
#include "base/once.h"
#include "printing/paper/paper_book.h"
#include "printing/print_history_store.h"

#include <QObject>

// Counts the paper: each print is booked when it has ended, and what a crash or a full disk left out is booked later.
// Printing never waits for it.
class PaperLedger : public QObject {
    Q_OBJECT

public:
    PaperLedger(QString folder, PrintHistoryStore &history);
    ~PaperLedger() override;

    // Also books what is missing. After a failure the next call tries anew.
    QCoro::Task<> load();

    const PaperBook &book() const { return book_; }
    QString problem() const { return problem_; } // why the count is behind; empty if all is well

    // The printers that are held, with their reasons: also by prints that could not be booked yet.
    QCoro::Task<QJsonObject> held() const;

    QCoro::Task<> bookEnded(PrintJobRef job);
    QCoro::Task<> calibrate(PaperStock stock, int remaining); // by hand, unless the stock has another source
    QCoro::Task<> add(PaperStock stock, int sheets);
    QCoro::Task<> review(QString printerId); // its sheets were looked at: it isn't held any more

    QCoro::Task<> fold(); // for the program's end

signals:
    void changed();

private:
    using File = LedgerFile<PaperBook>;
    using Decision = std::function<std::optional<QJsonObject>(const PaperBook &)>;

    QCoro::Task<> loadNow();
    QCoro::Task<> change(Decision decide);
    QCoro::Task<> catchUp();

    const QString folder_;
    PrintHistoryStore &history_;
    std::shared_ptr<File> file_; // used by one worker at a time
    async::Chain writes_;
    async::Once loading_;
    PaperBook book_;
    QString problem_;
};
