/*
 * Merges the tables of a folder into one map and fills the places in a text taken from it. A table
 * that can't be read throws, and so does a folder without tables.
 */
#include "core/localized_texts.h"

#include "base/problem.h"

#include "base/files.h"
#include "base/json.h"

#include <QDirIterator>
#include <QRegularExpression>

QString LocalizedTexts::text(const QString &key, const QVariantMap &values) const {
    static const QRegularExpression place(R"(\{([A-Za-z0-9_]+)\})");
    QString text = table_.value(key, key).toString();
    for (auto match = place.match(text); match.hasMatch();) {
        const auto value = values.find(match.captured(1));
        const QString filled = value == values.end() ? match.captured() : value->toString();
        text.replace(match.capturedStart(), match.capturedLength(), filled);
        // The search goes on behind what was filled in. A value that itself holds "{name}" is
        // therefore not filled again, and a place without a value can't keep the loop running.
        match = place.match(text, match.capturedStart() + filled.size());
    }
    return text;
}

QVariantMap readTexts(const QString &folder, const QString &language) {
    QVariantMap texts;
    // Chinese comes first, and the wanted language then overwrites it key by key. For "zh-TW" the
    // second round looks for app_zh_TW.arb.
    for (QString tag : {QStringLiteral("zh-CN"), language}) {
        QDirIterator tables(folder, {"app_" + tag.replace('-', '_') + ".arb"}, QDir::Files,
                            QDirIterator::Subdirectories);
        while (tables.hasNext())
            texts.insert(readTextTable(tables.next()));
    }
    if (texts.isEmpty()) throw Problem("语言文件无法读取: " + folder);
    return texts;
}

QVariantMap readTextTable(const QString &path) {
    const auto object = json::parseObject(readFile(path));
    if (!object) throw Problem("语言文件无法读取: " + path);
    QVariantMap table;
    for (auto entry = object->begin(); entry != object->end(); ++entry)
        if (!entry.key().startsWith('@') && entry->isString()) table[entry.key()] = entry->toString();
    return table;
}
