#pragma once

#include "base/async.h"
#include "base/once.h"

#include <QMap>
#include <QStringList>
#include <optional>
#include <variant>

class PreferencesDatabase;

using Preference = std::variant<QString, bool, qint64, double, QStringList>;

struct PreferenceTypeError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// The operator's settings, each with its type. Reads come from memory; writes go to the disk in a thread of their own
// and say whether they arrived there. A refused write leaves the old value.
class PreferencesStore {
public:
    explicit PreferencesStore(QString file);
    ~PreferencesStore();
    Q_DISABLE_COPY(PreferencesStore)

    // Reads the file. Everybody who asks meanwhile waits for the same reading.
    QCoro::Task<> load();

    // A damaged file was kept under this name, and the booth started with defaults. Empty if all is well.
    QString damagedFile() const { return damagedFile_; }

    // Why the file can't be used; then changes last until the program ends. Empty if all is well.
    QString problem() const { return problem_; }

    // Nothing if the key is absent; throws PreferenceTypeError if it holds another type.
    std::optional<QString> readText(const QString &key) const { return read<QString>(key); }
    std::optional<bool> readBool(const QString &key) const { return read<bool>(key); }
    std::optional<qint64> readInt(const QString &key) const { return read<qint64>(key); }
    std::optional<double> readDouble(const QString &key) const { return read<double>(key); }
    std::optional<QStringList> readTextList(const QString &key) const { return read<QStringList>(key); }
    bool contains(const QString &key) const { return values_.contains(key); }

    // Whatever the key holds, to keep what can't be read.
    std::optional<Preference> readAny(const QString &key) const {
        return contains(key) ? std::optional(values_[key]) : std::nullopt;
    }

    // True when the setting is safe on the disk (but see problem()).
    QCoro::Task<bool> writeText(QString key, QString value) { return write(key, std::move(value)); }
    QCoro::Task<bool> writeBool(QString key, bool value) { return write(key, value); }
    QCoro::Task<bool> writeInt(QString key, qint64 value) { return write(key, value); }
    QCoro::Task<bool> writeTextList(QString key, QStringList value) { return write(key, std::move(value)); }
    QCoro::Task<bool> removeKey(QString key) { return writeAll({{key, std::nullopt}}); }

    // All of them or none; a key without a value is removed.
    using Changes = QMap<QString, std::optional<Preference>>;
    QCoro::Task<bool> writeAll(Changes changes);

private:
    template <class T>
    std::optional<T> read(const QString &key) const {
        const auto found = values_.find(key);
        if (found == values_.end()) return {};
        if (const T *value = std::get_if<T>(&*found)) return *value;
        throw PreferenceTypeError("the setting " + key.toStdString() + " has another type");
    }
    QCoro::Task<bool> write(const QString &key, Preference value) { return writeAll({{key, std::move(value)}}); }
    QCoro::Task<> loadNow();
    void apply(const Changes &changes);

    std::unique_ptr<PreferencesDatabase> database_;
    async::Once loading_;
    QMap<QString, Preference> values_;
    QString damagedFile_, problem_;
};
