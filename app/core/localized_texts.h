#pragma once

#include <QVariantMap>

// The texts of one language, by key.
class LocalizedTexts {
public:
    LocalizedTexts() = default;
    explicit LocalizedTexts(QVariantMap table) : table_(std::move(table)) {}

    // With its {places} filled; one without a value stays as written. The key itself if there is no such text.
    QString text(const QString &key, const QVariantMap &values = {}) const;
    const QVariantMap &table() const { return table_; }

private:
    QVariantMap table_;
};

// The texts of all rooms in a language such as "zh-TW". `folder` holds the common ones, and a folder for each room with
// its own. What the language lacks is shown in Chinese. Throws if a table can't be read.
QVariantMap readTexts(const QString &folder, const QString &language);

// One table: a JSON object of texts. Keys with "@" are notes of its writer.
QVariantMap readTextTable(const QString &path);
