#pragma once

#include <QVariantMap>

// The texts of one language, by key.
class LocalizedTexts {
public:
    LocalizedTexts() = default;
    explicit LocalizedTexts(QVariantMap table) : table_(std::move(table)) {}

    // The text with its {places} filled; `fallback`, also filled, if the table has none.
    QString text(const QString &key, const QString &fallback, const QVariantMap &values = {}) const;
    const QVariantMap &table() const { return table_; }

private:
    QVariantMap table_;
};

// "{shot}" becomes the value of that name; a place without a value stays as written.
QString fillPlaces(QString text, const QVariantMap &values);

// What a language file holds: a JSON object of texts. Keys with "@" are notes of its writer.
// Throws if the file can't be read.
QVariantMap readLanguageFile(const QString &path);
