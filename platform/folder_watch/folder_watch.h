#pragma once

#include <QObject>
#include <QStringList>

#include <chrono>
#include <memory>

// Tells of all files that appear or change in a folder and below it, whoever writes them. It works in a thread of its
// own, so a disk that hangs or a program that writes a thousand pieces holds up nobody. It may tell of a file twice,
// and of one that is gone by now, but misses none: not in a folder that was moved in, not when too much happens at
// once, and not when the disk was away for a while. Those whose names can't be read here it renames first.
class FolderWatch : public QObject {
    Q_OBJECT

public:
    struct Pace {
        std::chrono::milliseconds collect{250}; // what changes in this time is told together
        std::chrono::milliseconds look{5000}; // so often it looks itself where the system tells nothing: network disks,
                                              // and a folder that isn't there
    };

    // Subfolders of these names are left out with all that is in them.
    explicit FolderWatch(const QString &folder, const QStringList &except = {});
    FolderWatch(const QString &folder, const QStringList &except, Pace pace);
    ~FolderWatch() override;

signals:
    void changed(const QStringList &files); // whole paths

private:
    class Watcher;
    const std::shared_ptr<Watcher> watcher_; // its thread may hang on a disk for longer than this lives
};
