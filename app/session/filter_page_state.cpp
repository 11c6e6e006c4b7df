#include "session/filter_page_state.h"

#include "base/worker.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"

void FilterPageState::setGroup(const QList<QByteArray> &photos, const QByteArray &print) {
    photos_ = photos;
    print_ = print;
    emit changed();
}

void FilterPageState::choose(const QString &filterId, double strength) {
    filterId_ = filterId;
    strength_ = strength;
    emit changed();
}

PhotoLook FilterPageState::look() const {
    const ColorLook colours = filters_.look(filterId_, strength_);
    return {.matrix = colours.matrix, .table = colours.table, .grain = colours.grain};
}

QCoro::Task<QByteArray> FilterPageState::colouredPrint() const {
    if (print_.isEmpty()) throw Problem("还没有可以打印的成片", "no_print");
    const PhotoLook look = this->look();
    if (!look.changesPhotos()) co_return print_;
    auto colouring = async::inWorker([look, print = print_] {
        QImage picture = decodePhoto(print);
        applyColours(picture, look);
        return compressJpeg(picture, 95);
    });
    const QByteArray print = co_await colouring;
    co_return print;
}
