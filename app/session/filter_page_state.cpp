/*
 * Keeps the latest guest's photos and print together with the operator's chosen filter, and makes
 * a recoloured copy on request. Setters store their values and emit `changed`, which is also
 * passed on from the settings. colouredPrint() works on its own copy, so neither the kept print
 * nor a new guest's is altered by it.
 */
#include "session/filter_page_state.h"

#include "base/worker.h"
#include "photos/photo_names.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"

#include <QDir>

using namespace std::chrono_literals;

// At the guest's wish. A disk that has gone tells nothing, and one in a new style lies beside the old one's place.
static bool isDeleted(const QString &print) {
    const QFileInfo file(print);
    const auto name = PhotoName::parse(file.fileName());
    // The name's middle part is left open: number "0007" with extension ".jpg" looks for
    // "0007*.jpg", so a restyled print under the same number still counts as there.
    const QString any = name ? name->number + "*" + name->extension : file.fileName();
    return file.dir().exists() && file.dir().entryList({any}, QDir::Files).isEmpty();
}

static QCoro::Task<bool> wasDeleted(QFuture<QString> stored) {
    // A print that is still being stored, or was stored nowhere, has no path and so doesn't count
    // as deleted.
    const QString print = stored.isFinished() && stored.resultCount() > 0 ? stored.result() : QString();
    const auto look = [print] { return !print.isEmpty() && isDeleted(print); };
    try {
        auto looking = async::withTimeout(async::inOwnThread(look), 2s);
        co_return co_await looking;
    } catch (const async::TimedOut &) { // nobody waits for a slow disk
        co_return false;
    }
}

FilterPageState::FilterPageState(const BeautySettings &settings) : settings_(settings) {
    connect(&settings, &BeautySettings::changed, this, &FilterPageState::changed);
}

// Clears photos and print but leaves the filter and its strength as the operator set them.
void FilterPageState::begin(const EventManifest &event) {
    event_ = event;
    setGroup({}, {});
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

// Starts from the shop's settings and overrides only the filter and the switches for beauty and
// filter.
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
    print.event = event_;
    auto looking = wasDeleted(print.file);
    if (co_await looking) throw Problem("最新的成片已被删除", "no_print");
    // The filter's table must be there before look() is asked for the colours.
    auto preparing = settings_.filters().custom().prepare(filterId_);
    co_await preparing;
    const PhotoLook look = this->look();
    // Without a change the original bytes are returned, which spares the print a second JPEG
    // compression.
    if (!look.changesPhotos()) co_return print;
    auto colouring = async::inWorker([look, plain = print.picture] {
        QImage picture = decodePhoto(plain);
        applyColours(picture, look);
        return compressJpeg(picture, 95);
    });
    print.picture = co_await colouring;
    co_return print;
}
