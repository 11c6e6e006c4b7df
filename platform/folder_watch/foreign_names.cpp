/*
 * Collects files and folders whose names aren't valid UTF-8 and gives them readable ones as soon
 * as two calls of rename() in a row find the same last change. Paths are kept as std::filesystem
 * has them, byte for byte, because a QString couldn't lead back to such a file.
 */
#include "platform/folder_watch/foreign_names.h"

#include <QFile>
#include <QStringDecoder>

namespace fs = std::filesystem;

namespace {

fs::path nativePath(const QString &path) { return QFile::encodeName(path).toStdString(); }

QString meantName(const QByteArray &name) {
    QStringDecoder chinese("GB18030");
    const QString text = chinese(name);
    return text.isEmpty() ? QString::fromLatin1(name) : text;
}

// For a folder this is the latest change of anything below it, so one that is still being unpacked
// doesn't count as quiet. For a file the walk fails at once and its own time remains.
fs::file_time_type lastChange(const fs::path &path) {
    std::error_code error;
    fs::file_time_type last = fs::last_write_time(path, error);
    for (fs::recursive_directory_iterator entry(path, error), end; !error && entry != end; entry.increment(error))
        last = std::max(last, entry->last_write_time(error));
    return last;
}

void giveMeantName(const fs::path &path) {
    const QByteArray name = QByteArray::fromStdString(path.filename().native());
    fs::path target = path.parent_path() / nativePath(meantName(name));
    std::error_code error;
    // A taken name gets underscores until it is free: a.jpg, _a.jpg, __a.jpg. If a file of the
    // same size has the name, the foreign one stays as it is.
    while (fs::exists(target, error)) {
        const bool isSame =
            fs::is_regular_file(path, error) && fs::file_size(path, error) == fs::file_size(target, error);
        if (isSame) return; // the ZIP was unpacked twice
        target.replace_filename("_" + target.filename().native());
    }
    fs::rename(path, target, error);
}

} // namespace

bool ForeignNames::add(const QString &folder, const QByteArray &name) {
    if (name.isValidUtf8()) return false;
    // try_emplace leaves an entry that is there already alone, so finding a file again doesn't
    // start its wait anew. A new entry holds the clock's zero, so the first rename() normally just
    // records the real time.
    files_.try_emplace(nativePath(folder) / name.toStdString());
    return true;
}

void ForeignNames::findIn(const QString &folder) {
    std::error_code error;
    for (fs::directory_iterator entry(nativePath(folder), error), end; !error && entry != end; entry.increment(error))
        add(folder, QByteArray::fromStdString(entry->path().filename().native()));
}

void ForeignNames::rename() {
    for (auto file = files_.begin(); file != files_.end();) {
        const fs::file_time_type change = lastChange(file->first);
        const bool isQuiet = std::exchange(file->second, change) == change;
        if (isQuiet) giveMeantName(file->first);
        // The entry goes even if renaming failed; add() has to bring it back for another try.
        file = isQuiet ? files_.erase(file) : std::next(file);
    }
}
