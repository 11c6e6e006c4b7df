/*
 * Sends one photo through the retouching program's folders and waits for a file with a matching
 * name. run() writes the photo, a FolderWatch reports what changes in the return folder,
 * SettlingFiles holds a file back until it rests, and take() reads it and ends the Wait that they
 * share. cancel() ends the same Wait without a photo. In each case run() removes its files before
 * it returns or throws.
 */
#include "photographer/retouch_probe.h"

#include "base/async.h"
#include "base/background.h"
#include "base/files.h"
#include "photographer/photographer_job.h"
#include "photographer/retouch_folders.h"
#include "photographer/retouch_record.h"
#include "photographer/whole_photo.h"
#include "pictures/photo_codec.h"
#include "platform/folder_watch/folder_watch.h"

#include <QDir>
#include <QElapsedTimer>
#include <QScopeGuard>
#include <QUuid>

using namespace std::chrono_literals;

// Ends once: with the retouched photo, or without one when nobody waits for it any more.
struct RetouchProbe::Wait {
    Wait() { end.start(); }
    bool isOver() const { return end.future().isFinished(); }
    void finish(const QByteArray &retouched = {}, const QString &path = {}) {
        // The first end counts: a photo that has been read after cancel() is dropped, and the
        // promise isn't finished twice.
        if (isOver()) return;
        photo = retouched;
        file = path;
        end.finish();
    }

    QPromise<void> end;
    QByteArray photo;
    QString file;
};

bool RetouchProbe::isWaiting() const { return wait_ && !wait_->isOver(); }

void RetouchProbe::cancel() {
    if (wait_) wait_->finish();
}

QCoro::Task<> RetouchProbe::forEnd(std::shared_ptr<Wait> wait) {
    QFuture<void> end = wait->end.future();
    co_await end;
}

QCoro::Task<> RetouchProbe::take(std::shared_ptr<Wait> wait, QString file) {
    const auto read = [file] {
        try {
            return readWholePhoto(file);
        } catch (const Problem &) { // the program still writes
            return QByteArray();
        }
    };
    auto reading = async::inBackground(read);
    const QByteArray photo = co_await reading;
    // Without a whole photo the Wait stays open. Nothing here calls taken() or postpone(), so
    // SettlingFiles offers the file again after another quiet time.
    if (!photo.isEmpty()) wait->finish(photo, file);
}

// After the first wait nothing here is the probe's own: whoever asked may be gone, and the folders are still tidied up.
QCoro::Task<RetouchProbe::Result> RetouchProbe::run(QByteArray photo, QString toRetouch, QString retouched,
                                                    std::function<void()> sent) {
    if (isWaiting()) throw Problem("已有回片检测正在运行");
    const auto wait = std::make_shared<Wait>();
    wait_ = wait;
    // Also for exceptions: otherwise isWaiting() would stay true and refuse the next run.
    const auto over = qScopeGuard([wait] { wait->finish(); });
    const auto patience = patience_;
    const QString back = QDir::cleanPath(retouched.trimmed());
    const QString id = QUuid::createUuid().toString(QUuid::Id128); // programs remember what they had
    // A file that comes late from an earlier run has another id in its name, so isRetouched()
    // doesn't take it for this one's.
    const QString stem = "pho_" + jobKey("__retouch_connection_probe__", id) + "_000";
    const auto offer = [wait, stem](QString, QStringList files) { return take(wait, files.first()); };
    SettlingFiles coming(pace_, offer);

    const auto prepare = [photo, toRetouch, back, stem] {
        checkRetouchFolders(toRetouch, back);
        try {
            checkWhole(photo);
        } catch (const Problem &problem) {
            throw Problem("图片尚未完整写入或格式不支持，请输出 JPEG、PNG 或 WebP", problem.code(), problem.logged());
        }
        // Only after both checks, so that refused folders or photos leave no new folder behind.
        for (const QString &folder : {toRetouch.trimmed(), back})
            if (!QDir().mkpath(folder)) throw Problem("无法写入文件夹 " + folder);
        return toRetouch.trimmed() + "/" + stem + photoExtension(photo);
    };
    auto preparing = async::withTimeout(async::inOwnThread(prepare), 10s, "磁盘没有响应");
    const QString exported = co_await preparing;
    // Watched before the photo is written, so that a fast program's answer isn't missed.
    FolderWatch watch(back);
    QObject::connect(&watch, &FolderWatch::changed, &coming, [&coming, stem](QStringList files) {
        // What take() has read is deleted in the end, so other people's files must not get that
        // far.
        files.removeIf([stem](const QString &file) { return !isRetouched(file, stem); });
        coming.add(files);
    });

    QElapsedTimer time;
    time.start();
    std::exception_ptr problem;
    try {
        auto exporting = async::inOwnThread([exported, photo] { replaceFile(exported, photo); });
        co_await exporting;
        if (!wait->isOver()) sent();
        auto waiting = async::withTimeout(forEnd(wait), patience);
        co_await waiting;
    } catch (const async::TimedOut &) {
        // Kept until the folders are tidied up, since a catch block can't contain a co_await.
        problem = std::make_exception_ptr(Problem("未收到匹配回片", noAnswer));
    } catch (const std::exception &) {
        problem = std::current_exception();
    }
    const std::chrono::milliseconds taken(time.elapsed());
    const auto tidy = [files = QStringList{exported, wait->file}] {
        for (const QString &file : files)
            if (!file.isEmpty()) QFile::remove(file);
    };
    auto tidying = async::inOwnThread(tidy);
    co_await tidying;
    if (problem) std::rethrow_exception(problem);
    // No timeout and no photo: cancel() has ended the wait.
    if (wait->photo.isEmpty()) throw Problem("已取消回片检测", cancelled);
    co_return Result{wait->photo, taken};
}
