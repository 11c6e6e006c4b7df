/*
 * Retouches shots with the operator's current look and answers any standard exception or timeout
 * with the bytes it was given. The caller takes look() first and hands it to retouch(), so later
 * changes of the settings don't reach a shot already under way. running_ counts the shots in work,
 * and warm() holds back while there are some.
 */
#include "beauty/session_retouch.h"

#include <QScopeGuard>

PhotoLook SessionRetouch::look() const {
    const BeautyChoices &choices = settings_.choices();
    // A chosen filter may have been removed since; that is worth a warning, but the shot still
    // gets the rest of its look.
    if (choices.hasFilter() && !settings_.filters().find(choices.filterId))
        qWarning().noquote() << "[SessionFlow] ⚠️ 滤镜" << choices.filterId << "已不存在，照片不加滤镜";
    return settings_.look();
}

void SessionRetouch::logSkipped() const {
    const BeautyChoices &choices = settings_.choices();
    const auto word = [](bool yes) { return yes ? "true" : "false"; };
    qInfo("[SessionFlow] 美颜/滤镜跳过: 自动美颜=%s 有美颜参数=%s 自动滤镜=%s 滤镜=%s", word(choices.autoBeauty),
          word(hasBeauty(choices.config)), word(choices.autoFilter), qUtf8Printable(choices.filterId));
}

QCoro::Task<QByteArray> SessionRetouch::retouch(PhotoLook look, QByteArray jpeg) {
    // A count, not a flag: with two shots overlapping, the end of the first must not report the
    // session idle.
    ++running_;
    const auto end = qScopeGuard([this] { --running_; });
    try {
        auto limited = async::withTimeout(beauty_.processImage(look, jpeg), limit_);
        co_return co_await limited;
    } catch (const async::TimedOut &) {
        qWarning("[SessionFlow] ⚠️ 完整美颜超时(%llds)，保留原图",
                 qint64(limit_ / std::chrono::seconds(1)));
    } catch (const std::exception &error) {
        qWarning().noquote() << "[SessionFlow] 完整美颜失败:" << error.what() << "→ 保留原图";
    }
    co_return jpeg;
}

void SessionRetouch::warm(const PhotoLook &look) {
    if (look.changesPhotos() && !isRunning()) async::detach(this, beauty_.warmUp(), [](const Problem &) {});
}
