/*
 * Joins the shipped font list with the fonts that the operator imported, registers the usable ones
 * and answers lookups by family. Prewarming fills two lists: all_ has the disabled and failed
 * fonts too, registered_ just those that texts can be drawn with. Parsing, registering and file
 * work happen in a worker, while the lists change after the co_await, once its result is there.
 * Imports and deletions go through changes_, and each copies the imported entries as it starts, so
 * that the list it saves includes the changes finished before it.
 */
#include "templates/font_catalog.h"

#include "base/files.h"
#include "base/json.h"
#include "base/worker.h"
#include "platform/app_paths/app_paths.h"
#include "platform/font_registry/font_registry.h"
#include "templates/travelling_fonts.h"

#include <QDebug>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QFontDatabase>
#include <QRegularExpression>
#include <QSet>
#include <algorithm>

namespace {

void log(const QString &line) { qInfo().noquote() << "[FontCatalog]" << line; }

struct Fonts {
    QList<FontEntry> all, registered;
};

// A family that the system has already needs no second copy in memory.
bool makeDrawable(const FontEntry &font, const ImportedFonts &imported) {
    // An imported font is registered under the family that ImportedFonts::add() made up, such as
    // imported_1000, since resolveFamily() hands that one out.
    if (font.isImported) return registerFontAs(imported.pathOf(font), font.family);
    return QFontDatabase::hasFamily(font.family) ||
           registerFont(AppPaths::shipped("assets/fonts/" + font.fileName), font.family);
}

Fonts registerFonts(ImportedFonts &imported) {
    Fonts fonts;
    QStringList lines;
    // A shipped catalogue that can't be parsed throws and ends the whole prewarming, while a
    // broken list of imported fonts only adds to `lines`.
    fonts.all = fontsFromJson(readFile(AppPaths::shipped("assets/font_catalog/catalog.json"))) + imported.load(lines);
    for (const QString &line : lines)
        log(line);
    for (const FontEntry &font : fonts.all) {
        // A disabled font stays in `all`, so find() still returns it, but resolveFamily() doesn't
        // know it.
        if (!font.disabledReason.isEmpty()) continue;
        if (makeDrawable(font, imported))
            fonts.registered << font;
        else
            log("注册失败 " + fontDisplayName(font));
    }
    return fonts;
}

} // namespace

QList<FontEntry> fontsFromJson(const QByteArray &catalogue) {
    const std::optional<QJsonObject> object = json::parseObject(catalogue);
    if (!object) throw Problem("字体目录无法读取");
    QList<FontEntry> fonts;
    for (const QJsonValue &entry : json::array(*object, u"fonts"))
        fonts << fontFromJson(entry.toObject());
    std::sort(fonts.begin(), fonts.end(), [](const FontEntry &a, const FontEntry &b) { return a.number < b.number; });

    static const QRegularExpression fontFile(R"(^[^/\\]+\.(ttf|otf|ttc)$)");
    QSet<int> numbers;
    QSet<QString> families;
    for (const FontEntry &font : fonts) {
        // The sets hold what the entries before this one use, so the second of two equal numbers
        // or families fails. One bad entry rejects the whole catalogue.
        const bool valid = font.number >= 1 && !numbers.contains(font.number) && !font.family.isEmpty() &&
                           !families.contains(font.family) && fontFile.match(font.fileName).hasMatch();
        if (!valid) throw Problem("字体目录包含无效或重复标识");
        numbers << font.number;
        families << font.family;
    }
    return fonts;
}

QCoro::Task<> FontCatalog::prewarmFonts() {
    if (prewarmed_) co_return;
    auto prewarming = prewarming_.run([this] { return prewarmNow(); });
    co_await prewarming;
}

QCoro::Task<> FontCatalog::prewarmNow() {
    QElapsedTimer time;
    time.start();
    try {
        const auto work = [this] { return registerFonts(imported_); };
        const Fonts fonts = co_await async::inWorker(work);
        // Assigned only after the worker has succeeded: a throw skips to the catch and leaves both
        // lists and prewarmed_ as they were, so the next call does the work again.
        all_ = fonts.all;
        registered_ = fonts.registered;
        prewarmed_ = true;
        log(QString("字体预热完成 %1ms，共 %2 个").arg(time.elapsed()).arg(registered_.size()));
        emit changed();
    } catch (const std::exception &error) {
        log(QString("预热失败: ") + error.what());
    }
}

// The pointer leads into all_, so it must not be kept across an import, a deletion or the
// prewarming.
const FontEntry *FontCatalog::find(const QString &family) const {
    const auto found =
        std::find_if(all_.begin(), all_.end(), [&](const auto &font) { return isFamilyOf(font, family); });
    return found == all_.end() ? nullptr : &*found;
}

QStringList FontCatalog::missingFonts(const Template &design) const {
    QStringList names;
    for (const TemplateElement &element : design.elements) {
        // An element without a family gives an empty string here, and an empty name is skipped.
        // Each name is listed once, in the order of first use.
        const QString name = nameOfForeignFont(element.fontFamily.value_or(QString()));
        if (!name.isEmpty() && !names.contains(name) && !resolveFamily(element.fontFamily)) names << name;
    }
    return names;
}

std::optional<QString> FontCatalog::resolveFamily(const std::optional<QString> &family) const {
    if (!family) return {};
    const auto known = std::find_if(registered_.begin(), registered_.end(),
                                    [&](const FontEntry &font) { return isFamilyOf(font, *family); });
    // Gives the family of the entry that matched, not the text that was asked for.
    return known == registered_.end() ? std::nullopt : std::optional(known->family);
}

QList<FontEntry> FontCatalog::importedFonts() const {
    QList<FontEntry> fonts;
    std::copy_if(all_.begin(), all_.end(), std::back_inserter(fonts), [](const auto &font) { return font.isImported; });
    return fonts;
}

QCoro::Task<FontImport> FontCatalog::importFonts(QStringList files) {
    // Has to come first: load() raises the next free number, and all_ supplies the earlier imports
    // that are saved along with the new one.
    co_await prewarmFonts();
    FontImport result;
    for (const QString &file : files) {
        try {
            auto importing = changes_.run([this, file] { return importNow(file); });
            co_await importing;
            ++result.count;
        } catch (const std::exception &error) {
            result.refused << QFileInfo(file).fileName() + "：" + Problem::of(error).text();
        }
    }
    // One signal for the whole batch: of three files with one refused, count is 2 and changed() is
    // emitted once.
    if (result.count > 0) emit changed();
    co_return result;
}

QCoro::Task<> FontCatalog::importNow(QString file) {
    // `others` is copied before the worker starts, so the worker doesn't read all_ while this
    // object may change it.
    const auto work = [this, others = importedFonts(), file] { return imported_.add(others, file); };
    const FontEntry font = co_await async::inWorker(work);
    all_ << font;
    registered_ << font;
}

QCoro::Task<> FontCatalog::deleteImportedFont(int number) {
    return changes_.run([this, number] { return deleteNow(number); });
}

QCoro::Task<> FontCatalog::deleteNow(int number) {
    const auto work = [this, others = importedFonts(), number] { imported_.remove(others, number); };
    co_await async::inWorker(work);
    // Not reached if remove() throws, so a failed save leaves the font in both lists and sends no
    // signal.
    for (QList<FontEntry> *fonts : {&all_, &registered_})
        fonts->removeIf([&](const FontEntry &font) { return font.number == number; });
    emit changed();
}
