#include "session/filter_page_state.h"

#include "base/worker.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"

FilterPageState::FilterPageState(FilterService &filters) : filters_(filters) {
    connect(&filters, &FilterService::changed, this, &FilterPageState::changed);
}

void FilterPageState::setGroup(const QList<QByteArray> &photos, const QByteArray &print) {
    photos_ = photos;
    print_ = print;
    emit changed();
}

void FilterPageState::choose(const QString &filterId, double strength) {
    filterId_ = filterId;
    strength_ = strength;
    async::detach(this, filters_.custom().prepare(filterId), [](const Problem &) {}); // its table comes with `changed`
    emit changed();
}

PhotoLook FilterPageState::look() const {
    const ColorLook colours = filters_.look(filterId_, strength_);
    return {.matrix = colours.matrix, .table = colours.table, .grain = colours.grain};
}

QCoro::Task<QByteArray> FilterPageState::colouredPrint() const {
    const QByteArray print = print_; // that of this guest, also if the next one begins meanwhile
    if (print.isEmpty()) throw Problem("还没有可以打印的成片", "no_print");
    auto preparing = filters_.custom().prepare(filterId_);
    co_await preparing;
    const PhotoLook look = this->look();
    if (!look.changesPhotos()) co_return print;
    auto colouring = async::inWorker([look, print] {
        QImage picture = decodePhoto(print);
        applyColours(picture, look);
        return compressJpeg(picture, 95);
    });
    co_return co_await colouring;
}
