#include "session/filter_page_state.h"

#include "base/worker.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"

FilterPageState::FilterPageState(const BeautySettings &settings) : settings_(settings) {
    connect(&settings, &BeautySettings::changed, this, &FilterPageState::changed);
}

void FilterPageState::setGroup(const QList<QByteArray> &photos, const FinishedPrint &print) {
    photos_ = photos;
    print_ = print;
    emit changed();
}

void FilterPageState::choose(const QString &filterId, double strength) {
    filterId_ = filterId;
    strength_ = strength;
    async::detach(this, settings_.filters().custom().prepare(filterId),
                  [](const Problem &) {}); // its table comes with `changed`
    emit changed();
}

PhotoLook FilterPageState::look() const {
    BeautyChoices choices = settings_.choices();
    choices.autoBeauty = false;
    choices.autoFilter = true;
    choices.filterId = filterId_;
    choices.filterIntensity = strength_;
    return settings_.lookOf(choices);
}

QCoro::Task<FinishedPrint> FilterPageState::colouredPrint() const {
    // Of this guest, also if the next one begins meanwhile.
    FinishedPrint print = print_.picture.isEmpty() ? FinishedPrint{photos_.value(0)} : print_;
    if (print.picture.isEmpty()) throw Problem("还没有可以打印的成片", "no_print");
    auto preparing = settings_.filters().custom().prepare(filterId_);
    co_await preparing;
    const PhotoLook look = this->look();
    if (!look.changesPhotos()) co_return print;
    auto colouring = async::inWorker([look, plain = print.picture] {
        QImage picture = decodePhoto(plain);
        applyColours(picture, look);
        return compressJpeg(picture, 95);
    });
    print.picture = co_await colouring;
    co_return print;
}
