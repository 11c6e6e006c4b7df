#pragma once

#include <QMutex>
#include <QObject>
#include <QTime>
#include <QTimer>

#include "base/chain.h"

// The booth's running log: the latest lines in memory for the log page, all lines in a file. Everything that the
// program prints (qInfo() and its sisters) lands here, from any thread.
class AppLog : public QObject {
    Q_OBJECT

public:
    struct Entry {
        QTime time;
        QString text;
    };

    explicit AppLog(QString folder);
    ~AppLog() override;

    // Opens the file; lines from before follow into it. Without a file the log lives in memory only.
    QCoro::Task<> setUpFile();

    void append(const QString &text);
    QCoro::Task<> flush(); // ends when all lines so far are in the file, or can't be
    QCoro::Task<> clear();

    QList<Entry> entries() const { return latest().entries; }
    qint64 totalCount() const { return latest().totalCount; } // lines since the program started
    struct Latest {
        QList<Entry> entries;
        qint64 totalCount; // up to the last one
    };
    Latest latest() const;
    QString filePath() const { return filePath_; } // empty without a file
    QString oldFilePath() const { return file_ + ".old"; }
    static QString formatLine(const Entry &entry);

    // Also prints everything that the program prints into this log, until the log dies.
    void capturePrints();

signals:
    void changed(qint64 totalCount); // on the GUI thread, from whichever thread the line came

private:
    QCoro::Task<> writePending();

    const QString file_;
    QString filePath_;
    QTimer flushing_;
    async::Chain writes_;
    bool setUp_ = false;

    mutable QMutex mutex_; // guards what follows
    QList<Entry> entries_;
    QStringList pending_;
    qint64 totalCount_ = 0;
    bool announced_ = false;
};
