#pragma once

#include "templates/font_entry.h"

// The fonts that the operator brought, in a folder of their own beside a list of them. A number is never given twice,
// even if the list is lost. All of it blocks; one change at a time.
class ImportedFonts {
public:
    explicit ImportedFonts(QString folder) : folder_(std::move(folder)) {}

    // Never fails: a list that can't be read costs only itself and gives a line for the log.
    QList<FontEntry> load(QStringList &log);

    // Both throw with a message for the operator, and leave everything as it was.
    FontEntry add(const QList<FontEntry> &imported, const QString &file);
    void remove(const QList<FontEntry> &imported, int number);

    QString pathOf(const FontEntry &font) const { return folder_ + "/" + font.fileName; }

private:
    void save(const QList<FontEntry> &imported) const;
    int highestOnDisk() const;

    QString folder_;
    int next_ = 1000;
};

// What is left of a font's name for its file.
QString fontFileStem(const QString &name);
