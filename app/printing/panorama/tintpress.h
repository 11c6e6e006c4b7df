#pragma once

#include <QElapsedTimer>
#include <QProcess>
#include <QTimer>

// Where the program for panoramas lies, with the printer's data. Both are as they were built, or nothing prints.
struct Tintpress {
    QString program, data;
    QStringList environment; // NAME=VALUE, where its printer is a simulated one

    static Tintpress installed(const QStringList &environment = {}); // beside this program

    void verify() const; // throws; blocks
    QStringList arguments(const QString &operation, const QString &printerId) const;
};

// One run of it, from start() on. A sheet that has begun is finished, even if the booth ends or dies meanwhile; before
// that the program stops when nobody listens any more.
class TintpressRun : public QProcess {
    Q_OBJECT

public:
    TintpressRun(const Tintpress &tintpress, const QStringList &arguments);
    ~TintpressRun() override;

    bool wasSilent() const { return wasSilent_; } // so long that it was ended
    QString problem() const { return problem_; }  // the last one that it told

signals:
    void said(const QByteArray &line);
    void ended(); // also if it never started

private:
    void hear();
    void log();
    void watch();

    QString problem_;
    QTimer watch_;
    QElapsedTimer sinceLine_;
    bool wasSilent_ = false;
};
