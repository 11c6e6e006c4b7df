#include "core/localized_texts.h"

#include "base/problem.h"

#include "base/files.h"
#include "base/json.h"

#include <QRegularExpression>

QString LocalizedTexts::text(const QString &key, const QString &fallback, const QVariantMap &values) const {
    const QString found = table_.value(key, key).toString();
    return fillPlaces(found == key ? fallback : found, values);
}

QString fillPlaces(QString text, const QVariantMap &values) {
    static const QRegularExpression place(R"(\{([A-Za-z0-9_]+)\})");
    for (auto match = place.match(text); match.hasMatch();) {
        const auto value = values.find(match.captured(1));
        const QString filled = value == values.end() ? match.captured() : value->toString();
        text.replace(match.capturedStart(), match.capturedLength(), filled);
        match = place.match(text, match.capturedStart() + filled.size());
    }
    return text;
}

QVariantMap readLanguageFile(const QString &path) {
    const auto object = json::parseObject(readFile(path));
    if (!object) throw Problem("语言文件无法读取: " + path);
    QVariantMap table;
    for (auto entry = object->begin(); entry != object->end(); ++entry)
        if (!entry.key().startsWith('@') && entry->isString()) table[entry.key()] = entry->toString();
    return table;
}
