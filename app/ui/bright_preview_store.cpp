/*
 * Keeps the set of chosen camera keys in memory and, as a JSON array of strings, under one key of
 * the preferences. A change first awaits the reading, then builds and writes a new set, and only
 * after that takes it over and emits changed().
 */
#include "ui/bright_preview_store.h"

#include "base/json.h"

static const QString key = "cfg.flashBrightPreview";

QCoro::Task<> BrightPreviewStore::load() {
    return loading_.run([this] { return read(); });
}

QCoro::Task<> BrightPreviewStore::read() {
    try {
        auto loading = store_.load();
        co_await loading;
        const auto cameras = json::parseArray(store_.readText(key).value_or("[]").toUtf8());
        for (const QJsonValue &camera : cameras.value_or(QJsonArray()))
            if (camera.isString()) on_ << camera.toString();
    } catch (const std::exception &) { // no setting, no brighter picture
    }
    emit changed();
}

QCoro::Task<> BrightPreviewStore::setOn(QString cameraKey, bool on) {
    auto change = changes_.run([this, cameraKey, on] { return save(cameraKey, on); });
    co_await change;
}

QCoro::Task<> BrightPreviewStore::save(QString cameraKey, bool on) {
    auto loading = load();
    co_await loading;
    // Works on a copy, so that a failed write, which throws below, leaves on_ as it was.
    QSet<QString> wanted = on_;
    if (on)
        wanted << cameraKey;
    else
        wanted.remove(cameraKey);
    const QStringList cameras(wanted.begin(), wanted.end());
    const QString text = QString::fromUtf8(json::compact(QJsonArray::fromStringList(cameras)));
    auto writing = store_.writeText(key, text);
    if (!co_await writing) throw Problem("明亮预览设置未保存，请重试");
    on_ = wanted;
    emit changed();
}

QCoro::Task<> BrightPreviewStore::reset() {
    co_await load();
    // A copy, since each setOn() replaces on_ while this loop is still running.
    const QSet<QString> cameras = on_;
    for (const QString &camera : cameras) {
        auto saving = setOn(camera, false);
        co_await saving;
    }
}
