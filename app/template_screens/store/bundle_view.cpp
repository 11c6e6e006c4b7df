/*
 * Keeps one wish for a template's bundle with the store's present CloudBundles and reports what
 * the bundle holds. A new store, id or bundle set leads to follow(), which gives up the old wish
 * through leave() before it makes the new one. Nothing is wanted until QML has set the initial
 * properties and called componentComplete().
 */
#include "template_screens/store/bundle_view.h"

#include "templates/canvas_geometry.h"
#include "templates/template_json.h"

void BundleView::setStore(TemplateStoreModel *store) {
    store_ = store;
    if (store) connect(store, &TemplateStoreModel::bundlesChanged, this, &BundleView::follow);
    follow();
}

void BundleView::setTemplateId(const QString &id) {
    if (id == id_) return;
    // Must come before id_ changes, as leave() takes back the wish under the old id.
    leave();
    id_ = id;
    follow();
}

void BundleView::componentComplete() {
    isComplete_ = true;
    follow();
}

void BundleView::leave() {
    if (!wanted_) return;
    wanted_->disconnect(this);
    wanted_->leave(id_, CloudBundles::Urgency(urgency_));
    wanted_.reset();
}

void BundleView::follow() {
    if (!isComplete_) return; // its wish would change with each property
    const auto bundles = store_ && !id_.isEmpty() ? store_->bundles() : nullptr;
    // Going on with the same set would call leave() and want() again for nothing.
    if (bundles == wanted_) return;
    leave();
    if (bundles) {
        wanted_ = bundles;
        wanted_->want(id_, CloudBundles::Urgency(urgency_));
        connect(wanted_.get(), &CloudBundles::changed, this, [this](const QString &id) {
            // The set is shared, so ids of other templates come by here, too.
            if (id == id_) emit changed();
        });
    }
    emit changed();
}

QVariantMap BundleView::facts() const {
    if (!isReady()) return {};
    const Template &design = bundle()->design;
    const QSize canvas = canvasPixelSize(design);
    const auto isPhoto = [](const TemplateElement &element) { return element.type == ElementType::Photo; };
    qint64 bytes = 0;
    // Assets of 600 KB and 936 KB are shown as "1.5 MB".
    for (const TemplateAsset &asset : bundle()->assets)
        bytes += asset.fileSize;
    return {{"photos", photoSlotCount(design.elements)},
            {"cells", std::count_if(design.elements.begin(), design.elements.end(), isPhoto)},
            {"paper", paperName(design.paperSizeEnum)},
            {"width", canvas.width()},
            {"height", canvas.height()},
            {"assets", bundle()->assets.size()},
            {"size", shownSize(bytes)}};
}
