#pragma once

#include "base/async.h"

#include <QObject>
#include <QStringList>

struct FontEntry {
    int number = 0;
    QString family, fileName;
    QString disabledReason; // a font without one is in use
    bool operator==(const FontEntry &) const = default;
};

// Sorted by number. Throws if a font can't be told from another or its file would lie elsewhere.
QList<FontEntry> fontsFromJson(const QByteArray &catalogue);

// The fonts that templates can use: those shipped in assets/fonts and listed in assets/font_catalog.
class FontCatalog : public QObject {
    Q_OBJECT

public:
    // Makes the fonts known to Qt. Never fails: what can't be used is left out and logged, and a catalogue that can't
    // be read is tried again by the next caller.
    QCoro::Task<> prewarmFonts();

    const QList<FontEntry> &registeredFonts() const { return registered_; }

    // Nothing for a family that nobody can draw here: such a text is set in the booth's own font.
    std::optional<QString> resolveFamily(const std::optional<QString> &family) const;

signals:
    void changed();

private:
    QCoro::Task<> prewarmNow();

    QList<FontEntry> registered_;
    std::optional<async::Shared<void>> prewarming_;
    bool prewarmed_ = false;
};
