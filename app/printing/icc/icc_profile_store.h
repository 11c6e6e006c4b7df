#pragma once

#include "base/problem.h"

#include <QByteArray>

// Throws unless this is a whole colour profile that photos can print with.
void validateIccHeader(const QByteArray &profile);

// The colour files of printers and papers. Each is kept under the SHA-256 of its content, so that a damaged or
// exchanged one is noticed before it prints. All functions block.
class IccProfileStore {
public:
    explicit IccProfileStore(QString folder) : folder_(std::move(folder)) {}

    QByteArray load(const QString &name) const; // throws if it isn't what was imported
    QString import(const QString &path) const;  // the answer is the name

private:
    QString folder_;
};
