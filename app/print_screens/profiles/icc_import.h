/*
 * Runs one import at a time and reports its start, its result and its end.
 */
#pragma once

#include "base/async.h"
#include "printing/icc/icc_profile_store.h"

#include <QObject>

// Takes a colour profile into the booth, one at a time.
class IccImport : public QObject {
    Q_OBJECT

public:
    explicit IccImport(IccProfileStore store) : store_(std::move(store)) {}

    // Does nothing while an import is running.
    void start(const QString &path);
    bool isRunning() const { return isRunning_; }

signals:
    void changed();
    // `stored` is what the store returned, `name` the file name of the path that was picked.
    void imported(const QString &stored, const QString &name);
    void failed(const QString &reason);

private:
    QCoro::Task<> run(QString path);

    const IccProfileStore store_;
    bool isRunning_ = false;
};
