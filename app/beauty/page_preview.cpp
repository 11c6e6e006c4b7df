#include "beauty/page_preview.h"

#include "base/worker.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"

#include <QPointer>

namespace {

constexpr int betweenStarts = 120; // ms

QImage shrunk(const QImage &picture, QSize box) {
    const QSize size = picture.size().scaled(box, Qt::KeepAspectRatio);
    if (size.width() >= picture.width()) return picture;
    return picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

} // namespace

PagePreview::PagePreview(BeautyService &beauty, const BeautySettings &settings) : beauty_(beauty), settings_(settings) {
    next_.setSingleShot(true);
    connect(&next_, &QTimer::timeout, this, &PagePreview::schedule);
    connect(&settings, &BeautySettings::changed, this, &PagePreview::schedule);
}

void PagePreview::setShownSize(double width, double height) {
    if (width < 1 || height < 1) return;
    const QSize size(qCeil(width), qCeil(height));
    if (std::exchange(shown_, size) == size || photo_.isEmpty()) return;
    look_.reset();
    async::detach(this, prepare(this, generation_), [this](const Problem &problem) { fail(problem); });
}

void PagePreview::setPhoto(const QByteArray &photo) {
    photo_ = photo;
    original_ = result_ = {};
    jpeg_.clear();
    look_.reset();
    faces_ = -1;
    problem_.clear();
    emit changed();
    async::detach(this, prepare(this, ++generation_), [this, generation = generation_](const Problem &problem) {
        if (generation == generation_) fail(problem);
    });
}

QCoro::Task<> PagePreview::prepare(QPointer<PagePreview> self, int generation) {
    auto reading = async::inWorker([photo = self->photo_, box = self->shown_, known = self->jpeg_]() -> Source {
        const QImage picture = decodePhoto(known.isEmpty() ? photo : known, side);
        return {shrunk(picture, box), known.isEmpty() ? compressJpeg(picture, 95) : known};
    });
    const Source source = co_await reading;
    if (!self || generation != self->generation_) co_return;
    self->original_ = source.picture;
    self->jpeg_ = source.jpeg;
    emit self->changed();
    self->schedule();
}

void PagePreview::schedule() {
    if (jpeg_.isEmpty()) return;
    if (running_) {
        again_ = true;
        return;
    }
    const qint64 wait = sinceStart_.isValid() ? betweenStarts - sinceStart_.elapsed() : 0;
    if (wait > 0) {
        if (!next_.isActive()) next_.start(int(wait));
        return;
    }
    if (look_ == settings_.look()) return;
    sinceStart_.start();
    running_ = true;
    async::detach(this, refresh(this), [this](const Problem &problem) {
        running_ = false;
        fail(problem);
        if (std::exchange(again_, false)) schedule();
    });
}

QCoro::Task<> PagePreview::refresh(QPointer<PagePreview> self) {
    const PhotoLook look = self->settings_.look();
    const int generation = self->generation_;
    auto run = self->beauty_.preview(look, self->jpeg_, side);
    BeautyService::Preview preview = co_await run;
    if (!self) co_return;
    auto shrinking = async::inWorker([picture = preview.picture, box = self->shown_] { return shrunk(picture, box); });
    preview.picture = co_await shrinking;
    if (!self) co_return;
    self->running_ = false;
    if (generation == self->generation_) self->use(preview, look);
    if (std::exchange(self->again_, false)) self->schedule();
}

void PagePreview::use(const BeautyService::Preview &preview, const PhotoLook &look) {
    look_ = look;
    result_ = preview.picture;
    faces_ = std::max(preview.faces, 0);
    bodies_ = preview.bodies;
    problem_ = preview.faces < 0 ? "beauty_engine_missing" : ""; // the fallback finds none
    emit changed();
}

void PagePreview::fail(const Problem &problem) {
    qWarning().noquote() << "[美颜滤镜页] 处理图片失败:" << problem.logged();
    problem_ = "beauty_preview_failed";
    emit changed();
}

QVariantList PagePreview::bodyNotes() const {
    const auto note = [](const char *key, const QVariantMap &values = {}, const QStringList &parts = {}) {
        return QVariantMap{{"key", key}, {"values", values}, {"parts", parts}};
    };
    const PortraitTuning &wanted = settings_.choices().config.portrait;
    if (faces_ < 0) return {note("beauty_body_start")};
    if (std::max({wanted.bodySlim, wanted.waistSlim, wanted.legLength, wanted.shoulderSlim, wanted.height}) <= 0.001)
        return {note("beauty_body_idle")};
    if (!bodies_.isSupported) return {note("beauty_body_unsupported")};
    if (bodies_.poses == 0) return {note("beauty_body_none")};
    QVariantList notes{note("beauty_body_found", {{"poses", bodies_.poses}, {"people", bodies_.reliablePoses}})};
    QStringList parts;
    for (const auto &[flag, key] : {std::pair(BodyShaping::Slim, "beauty_bodySlim"),
                                    {BodyShaping::Waist, "beauty_waistSlim"},
                                    {BodyShaping::Shoulders, "beauty_shoulderSlim"},
                                    {BodyShaping::Legs, "beauty_legLength"},
                                    {BodyShaping::Height, "beauty_height"}})
        if (bodies_.adjustments & flag) parts << key;
    if (parts.isEmpty()) return notes << note("beauty_body_hidden");
    if (bodies_.shapedPeople > 0) notes << note("beauty_body_shaped", {{"people", bodies_.shapedPeople}});
    return notes << note("beauty_body_parts", {}, parts);
}
