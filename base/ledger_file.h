#pragma once

#include "base/files.h"

#include <QFile>
#include <QJsonObject>
#include <functional>
#include <optional>

// The part of a LedgerFile that doesn't depend on its document: the log beside the file, its lock, and what others did.
class LedgerLog {
public:
    explicit LedgerLog(QString path);
    ~LedgerLog();
    Q_DISABLE_COPY(LedgerLog)

    // Keeps other processes out. Throws if the folder can't be written.
    class Lock {
    public:
        explicit Lock(LedgerLog &log);
        ~Lock();
        Q_DISABLE_COPY(Lock)

    private:
        LedgerLog &log_;
    };

    // All of these need the lock.
    bool wasReplaced() const;           // another process has folded the log in, or nothing was read yet
    std::optional<QByteArray> reread(); // the file, if there is one; the log is read anew after it
    QList<QJsonObject> readNewLines();  // what was added since the last call
    void append(const QJsonObject &change);
    void fold(const QByteArray &content); // which is kept as PATH.bak too
    // The file is written already, and has this many of the log's lines. With more of them the log stays: applied to
    // the new file it gives the same.
    void fold(const QString &written, int lines);
    void forget() { file_.reset(); } // the file counts as replaced

    QString path() const { return path_; }
    int lines() const { return lines_; }

private:
    struct Stamp {
        quint64 inode = 0;
        qint64 time = 0, size = -1;
        bool operator==(const Stamp &) const = default;
    };
    Stamp stampOfFile() const;

    QString path_;
    int log_ = -1;
    qint64 read_ = 0; // bytes of the log that are known
    int lines_ = 0;
    std::optional<Stamp> file_;
};

// A file that grows by one entry at a time. It keeps its written form, but a change is first one synced line in a log
// beside it (PATH.log), which is folded in now and then. Several processes may change it. All calls block: make them
// in a worker, one at a time.
//
// After a crash the log may be applied to a file that has it already, so `apply` must give the same result twice: a
// change sets or removes entries by their key.
template <class Document>
class LedgerFile {
public:
    struct Form {
        std::function<std::optional<Document>(const QByteArray &)> read; // nothing if the file is damaged
        std::function<QByteArray(const Document &)> write;
        std::function<void(Document &, const QJsonObject &change)> apply;
        // Makes what can be known without the file: at the first start, or after a damaged one was set aside under the
        // given path. PATH.bak together with the log is as good as the file was; where nothing else is left, it is the
        // given path.
        std::function<Document(const QString &aside)> rebuild = [](const QString &) { return Document(); };
    };

    LedgerFile(QString path, Form form) : log_(std::move(path)), form_(std::move(form)) {}

    // The document as it stands on the disk now.
    const Document &read() {
        const LedgerLog::Lock lock(log_);
        return refresh();
    }

    // Reads a file that the first change would wait for. A damaged or missing one is left to that change.
    void readAhead() {
        const LedgerLog::Lock lock(log_);
        if (!log_.wasReplaced()) return;
        const std::optional<QByteArray> content = log_.reread();
        if (auto document = content ? form_.read(*content) : std::nullopt)
            document_ = std::move(*document);
        else
            log_.forget();
    }

    // Decides on the newest document and makes the change last. Without a change nothing is written.
    const Document &change(const std::function<std::optional<QJsonObject>(const Document &)> &decide) {
        const LedgerLog::Lock lock(log_);
        const std::optional<QJsonObject> change = decide(refresh());
        if (!change) return document_;
        log_.append(*change);
        form_.apply(document_, *change);
        return document_;
    }

    // Worth a fold() in a quiet moment.
    bool isLong() const { return log_.lines() >= 1000; }

    // Writes the whole file and empties the log. Also to be called at the end of the program.
    void fold() {
        const LedgerLog::Lock lock(log_);
        refresh();
        if (log_.lines() > 0) log_.fold(form_.write(document_));
    }

    // The same for a large document, whose changes must not wait: only the first and the last step need the ledger, and
    // they are short. If something changed meanwhile, it stays long until the next time.
    class Folding {
    public:
        void write() const { // may run beside everything else
            const QByteArray content = write_(document_);
            replaceFile(path_ + ".bak", content); // with the log it is as good as the file
            writeSynced(path_ + ".new", content);
        }

    private:
        friend LedgerFile;
        QString path_;
        Document document_;
        std::function<QByteArray(const Document &)> write_;
        int lines_ = 0;
    };
    Folding startFolding() {
        const LedgerLog::Lock lock(log_);
        Folding folding;
        folding.path_ = log_.path();
        folding.document_ = refresh();
        folding.write_ = form_.write;
        folding.lines_ = log_.lines();
        return folding;
    }
    void finishFolding(const Folding &folding) {
        const LedgerLog::Lock lock(log_);
        const QString written = folding.path_ + ".new";
        if (log_.wasReplaced()) { // another process was faster
            QFile::remove(written);
            return;
        }
        refresh();
        log_.fold(written, folding.lines_);
    }

private:
    const Document &refresh() {
        if (log_.wasReplaced()) document_ = readOrRebuild();
        for (const QJsonObject &change : log_.readNewLines())
            form_.apply(document_, change);
        return document_;
    }

    Document readOrRebuild() {
        const std::optional<QByteArray> content = log_.reread();
        if (auto document = content ? form_.read(*content) : std::nullopt) return std::move(*document);
        const QString backup = log_.path() + ".bak"; // alone after a power cut while the file was rebuilt
        const QString aside = content ? setFileAside(log_.path()) : QFile::exists(backup) ? backup : QString();
        try {
            Document document = form_.rebuild(aside);
            replaceFile(log_.path(), form_.write(document));
            log_.reread();
            return document;
        } catch (const std::exception &) { // a full disk: the next try needs the damaged file once more
            if (content) QFile::rename(aside, log_.path());
            log_.forget();
            throw;
        }
    }

    LedgerLog log_;
    Form form_;
    Document document_{};
};
