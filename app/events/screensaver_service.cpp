/*
 * Keeps the pictures, the settings and the index of the picture shown, and moves on by a timer.
 * Settings and names live in the preferences, the pictures as .dat files in a folder, and load()
 * joins the two by the file's name. Whatever alters the carousel ends in update(), which starts
 * the timer anew and emits changed(). Files are listed, copied and removed in a worker, and a
 * picture joins the list only once it is stored, so a failed copy leaves the list as it was.
 */
#include "events/screensaver_service.h"

#include "base/files.h"
#include "base/worker.h"
#include "events/welcome_pictures.h"

#include <QDateTime>
#include <QDir>

namespace {

const QString enabledKey = "ss_enabled", secondsKey = "ss_interval_seconds", transitionKey = "ss_transition",
              clockKey = "ss_show_clock", brandKey = "ss_show_brand", nameKey = "ss_name_";

void log(const QString &line) { qWarning().noquote() << "[ScreensaverService]" << line; }

} // namespace

ScreensaverService::ScreensaverService(PreferencesStore &preferences, const QString &dataFolder)
    : preferences_(preferences), folder_(dataFolder + "/screensavers") {
    connect(&timer_, &QTimer::timeout, this, [this] { step(1); });
}

QCoro::Task<> ScreensaverService::load() {
    co_await preferences_.load();
    settings_.isEnabled = preferences_.readBool(enabledKey).value_or(settings_.isEnabled);
    // Stored values may lie outside what can be used: 0 seconds becomes 2 and 99 becomes 30, and a
    // transition is held to 0 to 3, the enum's four values.
    settings_.seconds = int(std::clamp<qint64>(preferences_.readInt(secondsKey).value_or(settings_.seconds), 2, 30));
    settings_.transition =
        ScreensaverTransition(std::clamp<qint64>(preferences_.readInt(transitionKey).value_or(0), 0, 3));
    settings_.showClock = preferences_.readBool(clockKey).value_or(settings_.showClock);
    settings_.showBrand = preferences_.readBool(brandKey).value_or(settings_.showBrand);
    // Sorted by name, added pictures come in the order of the time in their ids, and a theme's
    // picture comes after them, since digits sort before the "b" of its id.
    const auto list = [folder = folder_] { return QDir(folder).entryInfoList({"*.dat"}, QDir::Files, QDir::Name); };
    auto listing = async::inWorker(list);
    const QFileInfoList files = co_await listing;
    for (const QFileInfo &file : files) {
        const QString id = file.completeBaseName();
        images_ << ScreensaverImage{id, preferences_.readText(nameKey + id).value_or(id), file.filePath()};
    }
    update();
}

const ScreensaverImage *ScreensaverService::current() const {
    return images_.isEmpty() ? nullptr : &images_[std::clamp<qsizetype>(index_, 0, images_.size() - 1)];
}

const ScreensaverImage *ScreensaverService::next() const {
    return images_.isEmpty() ? nullptr : &images_[(index_ + 1) % images_.size()];
}

void ScreensaverService::step(int by) {
    if (images_.isEmpty()) return;
    const int count = int(images_.size());
    // The second remainder is for steps back, as % keeps the sign in C++: from 0 by -1 among 3
    // pictures gives -1, then 2.
    index_ = ((index_ + by) % count + count) % count;
    update();
}

// What the operator sees holds even if it can't be saved.
void ScreensaverService::change(const Settings &settings) {
    // exchange() puts the new settings in place and gives the former ones to compare; equal ones
    // neither save nor give the picture its time again.
    if (std::exchange(settings_, settings) == settings) return;
    async::detach(this, save(), [](const Problem &problem) { log("配置持久化失败: " + problem.logged()); });
    update();
}

QCoro::Task<> ScreensaverService::reset() {
    settings_ = {};
    update();
    return save();
}

QCoro::Task<> ScreensaverService::save() {
    const PreferencesStore::Changes changes{{enabledKey, settings_.isEnabled},
                                            {secondsKey, qint64(settings_.seconds)},
                                            {transitionKey, qint64(settings_.transition)},
                                            {clockKey, settings_.showClock},
                                            {brandKey, settings_.showBrand}};
    auto saving = preferences_.writeAll(changes);
    const bool isSaved = co_await saving;
    if (!isSaved) throw Problem("磁盘已满或不可写");
}

QCoro::Task<> ScreensaverService::add(QString file, QString name) {
    const QString id = QStringLiteral("ss-%1-%2").arg(QDateTime::currentMSecsSinceEpoch() * 1000).arg(added_++);
    const ScreensaverImage image{id, name, folder_ + "/" + id + ".dat"};
    auto storing = store(image, file);
    co_await storing;
    images_ << image;
    update();
}

QCoro::Task<> ScreensaverService::store(ScreensaverImage image, QString file) {
    const auto copy = [image, file] {
        const QByteArray content = readWelcomePicture(file).content;
        QDir().mkpath(QFileInfo(image.path).path());
        replaceFile(image.path, content);
    };
    auto copying = async::inWorker(copy);
    co_await copying;
    auto naming = preferences_.writeText(nameKey + image.id, image.name);
    co_await naming; // without a name it shows its id
}

QCoro::Task<> ScreensaverService::remove(QString id) {
    const QString path = folder_ + "/" + id + ".dat";
    // A file that is already gone counts as removed, or its picture could not leave the list.
    auto removing = async::inWorker([path] { return QFile::remove(path) || !QFile::exists(path); });
    const bool isRemoved = co_await removing;
    if (!isRemoved) throw Problem("移除失败，请检查本地文件权限");
    images_.removeIf([&](const ScreensaverImage &image) { return image.id == id; });
    // With 3 pictures and index 2, removing one leaves index 1; the inner max() keeps the upper
    // bound at 0 when none is left.
    index_ = std::clamp(index_, 0, std::max(int(images_.size()) - 1, 0));
    update();
}

QCoro::Task<> ScreensaverService::applyTheme(QString theme, QString file, QString name) {
    const QString id = themeImageId(theme);
    const ScreensaverImage image{id, name, folder_ + "/" + id + ".dat"};
    auto storing = store(image, file);
    co_await storing;
    QStringList former;
    images_.removeIf([&](const ScreensaverImage &other) {
        const bool isTheme = other.id.startsWith(themeImageId({}));
        // store() has just written this theme's file, perhaps over its earlier one, so only the
        // paths of other themes are kept for deletion.
        if (isTheme && other.id != id) former << other.path;
        return isTheme;
    });
    images_ << image;
    index_ = int(images_.size()) - 1;
    update();
    const auto clear = [former] {
        for (const QString &path : former)
            QFile::remove(path);
    };
    auto clearing = async::inWorker(clear);
    co_await clearing;
}

void ScreensaverService::setWatched(const QObject *viewer, bool isWatched) {
    if (isWatched)
        viewers_ << viewer;
    else
        viewers_.remove(viewer);
    // A second viewer doesn't restart a running timer, so the present picture isn't held longer
    // for those who already see it.
    if (viewers_.isEmpty() || !timer_.isActive()) restart();
}

void ScreensaverService::update() {
    restart();
    emit changed();
}

// The present picture gets its whole time again.
void ScreensaverService::restart() {
    timer_.stop();
    if (settings_.isEnabled && images_.size() > 1 && !viewers_.isEmpty())
        timer_.start(std::chrono::seconds(settings_.seconds));
}
