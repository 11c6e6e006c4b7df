#pragma once

#include <QString>
#include <filesystem>
#include <map>

// Old Windows programs write Chinese names in their own way, which comes here by ZIP and FTP. Qt passes over such
// files, so they get the names that were meant, as soon as nobody writes to them or below them any more.
class ForeignNames {
public:
    bool add(const QString &folder, const QByteArray &name); // false: it can be read as it is
    void findIn(const QString &folder);
    void rename(); // those that haven't changed since the last call

private:
    std::map<std::filesystem::path, std::filesystem::file_time_type> files_; // and folders, with their last change
};
