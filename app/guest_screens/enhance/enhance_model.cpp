/*
 * Previews the first photo of the shared filter state in the look chosen there. Each change of
 * that state runs update(), which has a new photo decoded in a worker and, if the look has a table
 * or grain, starts a timer whose end calls render(). Until a rendering is ready the plain photo is
 * shown, and colors() gives the look's matrix to show it through. request_ counts the updates, so
 * that a rendering begun for an earlier one is dropped.
 */
#include "guest_screens/enhance/enhance_model.h"

#include "base/worker.h"
#include "pictures/photo_codec.h"
#include "ui/picture_view.h"

#include <QPointer>

namespace {

constexpr int longSide = 1000;

QString iconOf(const QString &filterId) {
    static const QMap<QString, QString> icons{{"original", "brightness-5"},
                                              {"warm_film", "weather-sunny"},
                                              {"cold_film", "weather-snowy"},
                                              {"vintage", "history"},
                                              {"bw", "contrast-circle"},
                                              {"qinglan_gold", "auto-fix"},
                                              {"japanese", "leaf"},
                                              {"cinema", "movie"},
                                              {"beauty", "face"}};
    return icons.value(filterId, "filter-outline");
}

} // namespace

EnhanceModel::EnhanceModel(FilterPageState &state, const FilterService &filters, NoticeService &notices,
                           Navigator &navigator)
    : state_(state), filters_(filters), notices_(notices), navigator_(navigator) {
    // Each start() begins the 140 ms anew: changes at 0, 100 and 200 ms give one rendering, at 340
    // ms.
    rest_.setSingleShot(true);
    rest_.setInterval(140);
    connect(&rest_, &QTimer::timeout, this, [this] {
        async::detach(this, render(this, request_), [this](const Problem &) {
            rendering_ = false;
            emit changed();
        });
    });
    connect(&state, &FilterPageState::changed, this, &EnhanceModel::update);
    update();
}

void EnhanceModel::update() {
    ++request_;
    rendered_ = {};
    const QByteArray first = state_.photos().value(0);
    // The bytes themselves are compared, so a mere change of look does not decode the photo again.
    // Without photos value(0) is empty, photo_ stays null and picture() has nothing to show.
    if (first != source_) {
        source_ = first;
        photo_ = {};
        if (!first.isEmpty()) async::detach(this, readPhoto(this), [](const Problem &) {});
    }
    const PhotoLook look = state_.look();
    rendering_ = !photo_.isNull() && (look.hasTable() || look.grain > 0); // a matrix alone is shown as it is
    if (rendering_)
        rest_.start();
    else
        rest_.stop();
    emit changed();
}

QCoro::Task<> EnhanceModel::readPhoto(QPointer<EnhanceModel> self) {
    const QByteArray source = self->source_;
    auto reading = async::inWorker([source] { return decodePhoto(source, longSide); });
    const QImage photo = co_await reading;
    // Another photo may have become the first one during decoding.
    if (!self || source != self->source_) co_return;
    self->photo_ = photo;
    // Runs again because the look could not be rendered without the photo.
    self->update();
}

QCoro::Task<> EnhanceModel::render(QPointer<EnhanceModel> self, int request) {
    // Works on a copy, so the next look starts from the uncoloured photo_.
    auto colouring = async::inWorker([picture = self->photo_, look = self->state_.look()]() mutable {
        applyColours(picture, look);
        return picture;
    });
    const QImage picture = co_await colouring;
    if (!self || request != self->request_) co_return;
    self->rendered_ = picture;
    self->rendering_ = false;
    emit self->changed();
}

QVariantList EnhanceModel::filters() const {
    QVariantList tiles;
    for (const Filter &filter : builtInFilters() + filters_.filmFilters() + filters_.custom().filters())
        tiles << QVariantMap{{"id", filter.id},
                             {"name", filter.name},
                             {"english", filter.subtitle},
                             {"isCustom", filter.isCustom},
                             {"icon", iconOf(filter.id)}};
    return tiles;
}

QVariant EnhanceModel::picture() const { return pictureOrNothing(rendered_.isNull() ? photo_ : rendered_); }

QVariantList EnhanceModel::colors() const {
    // A rendered picture has the matrix in its pixels already; giving it again would colour twice.
    const ColorMatrix matrix = rendered_.isNull() ? state_.look().matrix : identityMatrix;
    return QVariantList(matrix.begin(), matrix.end());
}

void EnhanceModel::reset(const QString &notice) {
    state_.choose(noFilter, 1);
    notices_.info(notice);
}

void EnhanceModel::print(const QString &notice) {
    notices_.success(notice);
    navigator_.openRoute("/print-queue");
}
