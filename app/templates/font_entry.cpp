/*
 * Converts font entries from and to the JSON objects of the font lists, and makes the name that
 * people see. Reading and writing both go through eachField(), so each key is paired with its
 * member in one place.
 */
#include "templates/font_entry.h"

#include "base/stored_record.h"

#include <QRegularExpression>

namespace {

// Font is deduced as const when writing, which lets one function serve the reader and the writer.
template <class Font, class Visitor>
void eachField(Font &font, Visitor &&visit) {
    visit("number", font.number);
    visit("family", font.family);
    visit("fileName", font.fileName);
    visit("licenseStatus", font.licenseStatus);
    visit("disabledReason", font.disabledReason);
    visit("isImported", font.isImported);
    visit("importedAt", font.importedAt);
    visit("sha256", font.digest);
    visit("copyright", font.copyright);
    visit("originalNames", font.originalNames);
    visit("license", font.license);
    visit("licenseUrls", font.licenseUrls);
}

} // namespace

FontEntry fontFromJson(const QJsonObject &json) {
    FontEntry font;
    eachField(font, RecordReader(json));
    return font;
}

QJsonObject fontToJson(const FontEntry &font) {
    QJsonObject json;
    eachField(font, RecordWriter(json));
    // These keys are dropped at their defaults, so a font that wasn't imported is written without
    // them.
    if (!font.isImported) json.remove("isImported");
    if (font.importedAt.isEmpty()) json.remove("importedAt");
    if (font.digest.isEmpty()) json.remove("sha256");
    return json;
}

QString fontDisplayName(const FontEntry &font) {
    static const QRegularExpression ending(R"(\.(ttf|otf|ttc)$)", QRegularExpression::CaseInsensitiveOption);
    if (!font.isImported) return "晴岚映像专属字体-" + QString::number(font.number);
    // Without original names, 1000.Song.ttf gives "1000.Song". A first original name that is empty
    // leads to the numbered name below, not to the file name.
    QString name = font.originalNames.isEmpty() ? QString(font.fileName).remove(ending) : font.originalNames.first();
    return name.isEmpty() ? "导入字体-" + QString::number(font.number) : name;
}
