/*
 * Watches a folder tree with inotify in a detached thread and sends the paths it gathers to the
 * owner's thread as a signal. run() does what is due and then sleeps in poll() until an event, the
 * end or the next deadline. Where events can't be relied on, it walks the tree at each look and
 * compares sizes and times with the look before. The mutex guards owner_, the one member that both
 * threads change; the lists of files and folders belong to the watching thread alone.
 */
#include "platform/folder_watch/folder_watch.h"

#include "platform/folder_watch/foreign_names.h"

#include <QDateTime>
#include <QDirIterator>
#include <QHash>
#include <QPointer>
#include <QSet>
#include <linux/magic.h>
#include <mutex>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <sys/vfs.h>
#include <thread>
#include <unistd.h>

using Clock = std::chrono::steady_clock;

class FolderWatch::Watcher {
public:
    Watcher(FolderWatch *owner, const QString &folder, const QStringList &except, Pace pace)
        : owner_(owner), folder_(folder), except_(except), pace_(pace) {}
    ~Watcher() {
        ::close(ended_);
        if (events_ >= 0) ::close(events_);
    }

    void run() {
        while (!isEnded()) {
            if (events_ < 0) begin();
            const auto now = Clock::now();
            if (now >= nextLook_) {
                // nextLook_ starts at the clock's zero, so the first pass looks at once. Foreign
                // names get their turn at each look, also where events work, because they need two
                // calls to prove that they are quiet.
                nextLook_ = now + pace_.look;
                if (isBlind_) look();
                foreign_.rename(); // which is news again
            }
            if (!found_.isEmpty() && now >= tellAt_) tell();
            wait(found_.isEmpty() ? nextLook_ : std::min(nextLook_, tellAt_));
        }
    }

    // tell() holds the same mutex while it posts, so once this returns nothing more is posted to
    // the owner. The write wakes poll(), which might otherwise sleep until the next look.
    void end() {
        const std::lock_guard lock(mutex_);
        owner_ = nullptr;
        const uint64_t one = 1;
        (void)!::write(ended_, &one, sizeof one);
    }

private:
    bool isEnded() {
        const std::lock_guard lock(mutex_);
        return !owner_;
    }

    // The whole folder, as it is now.
    void begin() {
        isBlind_ = true; // until the system promises to tell
        if (!QFileInfo(folder_).isDir()) return;
        events_ = ::inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
        struct statfs disk {};
        const bool isLocal =
            !::statfs(QFile::encodeName(folder_).constData(), &disk) && !isNetwork(uint32_t(disk.f_type));
        // Events are still taken on a network disk, for what this machine writes itself; being
        // blind only adds the regular looks.
        isBlind_ = !isLocal || events_ < 0;
        // With nothing known, each file found counts as news, also after the folder was away.
        known_.clear();
        watch(folder_);
    }

    // inotify reports only what goes through this system's kernel, not what another machine writes
    // to the same disk.
    static bool isNetwork(uint32_t kind) {
        constexpr uint32_t cifs = 0xFF534D42, smb2 = 0xFE534D42, fuse = 0x65735546;
        return kind == NFS_SUPER_MAGIC || kind == SMB_SUPER_MAGIC || kind == cifs || kind == smb2 || kind == fuse;
    }

    void watch(const QString &folder) {
        if (events_ >= 0) {
            // For a folder that is watched already the system returns the same number, so walking
            // the tree again adds no second watch and just refreshes the path.
            const int number = ::inotify_add_watch(events_, QFile::encodeName(folder).constData(),
                                                   IN_CREATE | IN_MODIFY | IN_CLOSE_WRITE | IN_MOVED_TO | IN_MOVE_SELF |
                                                       IN_DELETE_SELF | IN_UNMOUNT | IN_ONLYDIR | IN_DONT_FOLLOW);
            if (number >= 0)
                folders_[number] = folder;
            else if (errno == ENOSPC)
                isBlind_ = true; // the system watches no more folders for anybody
        }
        // Only now, so that nothing falls between.
        for (QDirIterator entries(folder, QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot); entries.hasNext();) {
            entries.next();
            const QFileInfo entry = entries.fileInfo();
            // A link that points to a folder above would otherwise send the walk round in circles.
            if (entry.isSymLink()) continue;
            if (!entry.isDir())
                note(entry);
            else if (!except_.contains(entry.fileName()))
                watch(entry.filePath());
        }
        foreign_.findIn(folder);
    }

    void look() {
        if (!QFileInfo(folder_).isDir()) return forget();
        if (events_ >= 0) watchAll();
    }

    // Tells only of what wasn't the same at the last look, and forgets what is gone: it may come back as it was.
    void watchAll() {
        // note() compares with before_ while it fills known_ afresh, so a path the walk no longer
        // meets drops out.
        before_ = std::exchange(known_, {});
        watch(folder_);
        before_.clear();
    }

    // Closing the descriptor ends all its watches at once. The -1 makes run() call begin() on each
    // pass until the folder is there again.
    void forget() {
        if (events_ >= 0) ::close(events_);
        events_ = -1;
        folders_.clear();
    }

    void note(const QFileInfo &file) {
        const QString path = file.filePath();
        const std::pair state(file.size(), file.lastModified());
        known_[path] = state;
        // For an unknown path value() gives size 0 and an invalid time, which differs even from an
        // empty file with a real time.
        if (before_.value(path) != state) add(path);
    }

    void add(const QString &file) {
        // The first file sets the deadline and later ones don't move it, so a file that is written
        // without pause is still told of every 250 ms at the default pace.
        if (found_.isEmpty()) tellAt_ = Clock::now() + pace_.collect;
        found_ << file;
    }

    void tell() {
        const QStringList files(found_.begin(), found_.end());
        found_.clear();
        const std::lock_guard lock(mutex_);
        if (!owner_) return;
        // Queued, so changed() is emitted in the owner's thread. Qt drops the call if the owner is
        // destroyed before it runs.
        QMetaObject::invokeMethod(
            owner_, [owner = owner_, files] { emit owner->changed(files); }, Qt::QueuedConnection);
    }

    void wait(Clock::time_point until) {
        // Rounded up: with 0.4 ms left, a wait of 0 would return at once and keep the loop
        // spinning until the deadline.
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(until - Clock::now());
        pollfd sources[] = {{ended_, POLLIN, 0}, {events_, POLLIN, 0}}; // none yet: poll() passes over a number below 0
        ::poll(sources, 2, int(std::max<int64_t>(left.count(), 0)));
        if (sources[1].revents) readEvents();
    }

    void readEvents() {
        alignas(inotify_event) char bytes[1 << 16];
        const ssize_t size = ::read(events_, bytes, sizeof bytes);
        // Events vary in length, each followed by len bytes of name. follow() may close events_,
        // and then the rest of the buffer speaks of watches that are gone.
        for (ssize_t at = 0; at < size && events_ >= 0;) {
            const auto *event = reinterpret_cast<const inotify_event *>(bytes + at);
            at += ssize_t(sizeof *event + event->len);
            follow(*event);
        }
    }

    void follow(const inotify_event &event) {
        // The queue was full and events were lost, nobody knows which, so the whole tree is
        // compared.
        if (event.mask & IN_Q_OVERFLOW) return watchAll();
        const QString folder = folders_.value(event.wd);
        // The system has dropped this watch, and no more events come under its number.
        if (event.mask & IN_IGNORED) folders_.remove(event.wd);
        if (event.mask & (IN_MOVE_SELF | IN_DELETE_SELF | IN_UNMOUNT) && folder == folder_) return forget();
        // Events without a name concern the watched folder itself. A foreign name isn't told of
        // now: renaming it raises IN_MOVED_TO, and that brings the readable path here.
        if (event.len == 0 || folder.isEmpty() || foreign_.add(folder, event.name)) return;
        const QString name = QFile::decodeName(event.name), path = folder + "/" + name;
        if (!(event.mask & IN_ISDIR))
            add(path);
        else if (event.mask & (IN_CREATE | IN_MOVED_TO) && !except_.contains(name))
            watch(path);
    }

    std::mutex mutex_;
    // Null once the owner is gone, which is also the sign for run() to stop.
    FolderWatch *owner_;
    const QString folder_;
    const QStringList except_;
    const Pace pace_;
    const int ended_ = ::eventfd(0, EFD_CLOEXEC);

    // The thread's own.
    int events_ = -1;
    bool isBlind_ = true;
    QHash<int, QString> folders_;
    QHash<QString, std::pair<qint64, QDateTime>> known_, before_; // files as they are, and at the last look
    ForeignNames foreign_;
    QSet<QString> found_;
    Clock::time_point tellAt_, nextLook_;
};

FolderWatch::FolderWatch(const QString &folder, const QStringList &except) : FolderWatch(folder, except, Pace()) {}

FolderWatch::FolderWatch(const QString &folder, const QStringList &except, Pace pace)
    : watcher_(std::make_shared<Watcher>(this, folder, except, pace)) {
    // Detached, because joining would make the destructor wait for a hanging disk. The thread's
    // own shared_ptr keeps the Watcher alive until run() returns.
    std::thread([watcher = watcher_] { watcher->run(); }).detach();
}

FolderWatch::~FolderWatch() { watcher_->end(); }
