/*
 * Gathers the texts of the about page: the version label, a legal document in the display
 * language, and the licences.
 */
#include "console_screens/about_model.h"

#include "core/build_info.h"
#include "core/legal_documents.h"
#include "templates/font_licences.h"

QString AboutModel::version() const { return build::versionLabel(); }

QString AboutModel::documentText(const QString &id) const { return legalDocument(id, locale_.displayLocale()); }

QString AboutModel::licences() const {
    // The fonts' licences come first, then the shipped files in this order, with a blank line
    // between them.
    QStringList texts{fontLicences(fonts_.allFonts())};
    for (const char *file :
         {"licenses/libjpeg-turbo/LICENSE.md", "licenses/libjpeg-turbo/README.ijg", "filters/didur/ATTRIBUTION.txt",
          "filters/didur/UPSTREAM_THIRD_PARTY.md", "filters/didur/DIDUR_GPL2.txt"})
        texts << readFile(AppPaths::shipped(QString("assets/") + file));
    return texts.join("\n\n");
}
