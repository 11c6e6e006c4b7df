#pragma once

#include "base/chain.h"
#include "base/single_flight.h"
#include "templates/imported_fonts.h"
#include "templates/template.h"

#include <QObject>

// Sorted by number. Throws if a font can't be told from another or its file would lie elsewhere.
QList<FontEntry> fontsFromJson(const QByteArray &catalogue);

struct FontImport {
    int count = 0;
    QStringList refused; // "FILE：reason"
};

// The fonts that templates can use: those shipped in assets/fonts and listed in assets/font_catalog, and those that the
// operator brought.
class FontCatalog : public QObject {
    Q_OBJECT

public:
    // Without a folder there are only the shipped ones.
    explicit FontCatalog(const QString &importedFolder = {}) : imported_(importedFolder) {}

    // Makes the fonts known to Qt. Never fails: what can't be used is left out and logged, and a catalogue that can't
    // be read is tried again by the next caller.
    QCoro::Task<> prewarmFonts();

    const QList<FontEntry> &allFonts() const { return all_; }
    const QList<FontEntry> &registeredFonts() const { return registered_; }
    const FontEntry *find(const QString &family) const;     // also one that can't be used
    QStringList missingFonts(const Template &design) const; // what the operator would have to import for it

    // Nothing for a family that nobody can draw here: such a text is set in the booth's own font.
    std::optional<QString> resolveFamily(const std::optional<QString> &family) const;

    // One after the other; a font that can't be used doesn't hold up the next.
    QCoro::Task<FontImport> importFonts(QStringList files);
    // Throws if the list can't be saved; the font stays then. Texts that name it are set in the booth's own font.
    QCoro::Task<> deleteImportedFont(int number);

signals:
    void changed();

private:
    QCoro::Task<> prewarmNow();
    QCoro::Task<> importNow(QString file);
    QCoro::Task<> deleteNow(int number);
    QList<FontEntry> importedFonts() const;

    ImportedFonts imported_; // its work runs in workers, one at a time
    QList<FontEntry> all_, registered_;
    SingleFlight<void> prewarming_;
    bool prewarmed_ = false;
    async::Chain changes_;
};
