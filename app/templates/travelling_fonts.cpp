/*
 * Gives imported fonts a name that holds on another booth. On leaving, their families are listed
 * with digest and name; on arrival, that list turns a family into one text of both, which
 * isFamilyOf matches against the fonts at hand.
 */
#include "templates/travelling_fonts.h"

#include "base/json.h"

#include <algorithm>

namespace {

const QString foreign = "font:"; // then the digest, ":" and the name

} // namespace

QJsonObject nameFontsOf(Template &leaving, const QList<FontEntry> &fonts) {
    QJsonObject named;
    for (TemplateElement &element : leaving.elements) {
        const QString family = element.fontFamily.value_or(QString());
        if (!family.startsWith("imported_")) continue;
        const auto font = std::find_if(fonts.begin(), fonts.end(), [&](const auto &f) { return f.family == family; });
        if (font == fonts.end() || font->digest.isEmpty())
            element.fontFamily.reset();
        else
            named[family] = QJsonObject{{"name", fontDisplayName(*font)}, {"sha256", font->digest}};
    }
    return named;
}

void takeFontNames(Template &arrived, const QJsonObject &named) {
    for (TemplateElement &element : arrived.elements) {
        const QJsonObject font = json::object(named, element.fontFamily.value_or(QString()));
        const QString digest = json::text(font, u"sha256");
        // "imported_3" becomes "font:ab12:Rose", for instance; families that aren't listed stay.
        if (!digest.isEmpty()) element.fontFamily = foreign + digest + ":" + json::text(font, u"name");
    }
}

bool isFamilyOf(const FontEntry &font, const QString &family) {
    // Without the check, a font with no digest would match "font::".
    return font.family == family || (!font.digest.isEmpty() && family.startsWith(foreign + font.digest + ":"));
}

QString nameOfForeignFont(const QString &family) {
    // Everything after the second colon, so a name may contain colons.
    return family.startsWith(foreign) ? family.section(':', 2) : QString();
}
