#include "templates/font_catalog.h"

#include "base/files.h"
#include "base/json.h"
#include "base/worker.h"
#include "platform/app_paths/app_paths.h"
#include "platform/font_registry/font_registry.h"
#include "templates/strict_json.h"

#include <QDebug>
#include <QElapsedTimer>
#include <QFontDatabase>
#include <QRegularExpression>
#include <QSet>
#include <algorithm>

namespace {

void log(const QString &line) { qInfo().noquote() << "[FontCatalog]" << line; }

// A family that the system has already needs no second copy in memory.
bool makeDrawable(const FontEntry &font, const QString &file) {
    return QFontDatabase::hasFamily(font.family) || registerFont(file, font.family);
}

QList<FontEntry> registerFonts() {
    QList<FontEntry> registered;
    for (const FontEntry &font : fontsFromJson(readFile(AppPaths::shipped("assets/font_catalog/catalog.json")))) {
        if (!font.disabledReason.isEmpty()) continue;
        if (makeDrawable(font, AppPaths::shipped("assets/fonts/" + font.fileName)))
            registered << font;
        else
            log("注册失败 " + font.family);
    }
    return registered;
}

} // namespace

QList<FontEntry> fontsFromJson(const QByteArray &catalogue) {
    const std::optional<QJsonObject> object = json::parseObject(catalogue);
    if (!object) throw Problem("字体目录无法读取");
    QList<FontEntry> fonts;
    for (const QJsonValue &entry : json::array(*object, u"fonts")) {
        const QJsonObject font = entry.toObject();
        const StrictJson strict(font);
        fonts << FontEntry{int(strict.integer("number").value_or(0)), strict.text("family").value_or(QString()),
                           strict.text("fileName").value_or(QString()),
                           strict.text("disabledReason").value_or(QString())};
    }
    std::sort(fonts.begin(), fonts.end(), [](const FontEntry &a, const FontEntry &b) { return a.number < b.number; });

    static const QRegularExpression fontFile(R"(^[^/\\]+\.(ttf|otf|ttc)$)");
    QSet<int> numbers;
    QSet<QString> families;
    for (const FontEntry &font : fonts) {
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
    if (!prewarming_ || prewarming_->future().isFinished()) prewarming_.emplace(prewarmNow());
    const QFuture<void> prewarming = prewarming_->future();
    co_await prewarming;
}

QCoro::Task<> FontCatalog::prewarmNow() {
    QElapsedTimer time;
    time.start();
    try {
        registered_ = co_await async::inWorker(registerFonts);
        prewarmed_ = true;
        log(QString("字体预热完成 %1ms，共 %2 个").arg(time.elapsed()).arg(registered_.size()));
        emit changed();
    } catch (const std::exception &error) {
        log(QString("预热失败: ") + error.what());
    }
}

std::optional<QString> FontCatalog::resolveFamily(const std::optional<QString> &family) const {
    const bool known = family && std::any_of(registered_.begin(), registered_.end(),
                                             [&](const FontEntry &font) { return font.family == *family; });
    return known ? family : std::nullopt;
}
