/*
 * Builds one text from a notice for each font that isn't disabled, followed by the full licences
 * that those fonts mention. The licence lines are gathered first and searched once at the end, so
 * ten fonts under one licence add its text once.
 */
#include "templates/font_licences.h"

#include "base/files.h"
#include "platform/app_paths/app_paths.h"

namespace {

QString noticeOf(const FontEntry &font) {
    QStringList lines{"字体 · " + fontDisplayName(font), "原字体文件：" + font.fileName};
    lines += font.copyright + font.license + font.licenseUrls;
    // Only the licence text counts here: a font that has just licence URLs gets this line too.
    if (font.license.isEmpty()) lines << "未提供完整内嵌许可，请核对原始授权；此条目不代表商用或分发授权。";
    return lines.join('\n');
}

} // namespace

// Each licence is told once, below the fonts that have it.
QString fontLicences(const QList<FontEntry> &fonts) {
    QStringList notices;
    QString licences;
    for (const FontEntry &font : fonts) {
        if (!font.disabledReason.isEmpty()) continue;
        notices << noticeOf(font);
        // In lower case, because the searches below are for lower-case words.
        licences += (font.license + font.licenseUrls).join('\n').toLower();
    }
    const auto add = [&](const char *file) {
        notices << readFile(AppPaths::shipped(QString("assets/font_catalog/") + file));
    };
    if (licences.contains("open font license") || licences.contains("scripts.sil.org/ofl")) add("OFL-1.1.txt");
    if (licences.contains("apache")) add("Apache-2.0.txt");
    return notices.join("\n\n");
}
