#include "template_screens/editor/slot_search.h"

#include "base/worker.h"
#include "template_screens/editor/new_elements.h"
#include "templates/asset_import.h"
#include "templates/canvas_geometry.h"
#include "templates/photo_slots.h"
#include "templates/png_file.h"
#include "templates/slot_elements.h"
#include "templates/template_image.h"

#include <QElapsedTimer>
#include <QFileInfo>
#include <QPointer>
#include <algorithm>

namespace {

bool isBackground(const TemplateElement &e) {
    return e.type == ElementType::Image &&
           (e.assetPath.value_or(QString()).startsWith("asset-bg-") || e.id.startsWith("bg-"));
}

template <class Test>
const TemplateElement *findElement(const Template &design, Test test) {
    const auto found = std::find_if(design.elements.begin(), design.elements.end(), test);
    return found == design.elements.end() ? nullptr : &*found;
}

QString withoutEnding(const QString &fileName) {
    const qsizetype dot = fileName.lastIndexOf('.');
    return dot > 0 ? fileName.left(dot) : fileName;
}

FoundSlots openingsIn(const QByteArray &file) {
    const TemplateImage image = limitTemplateImageSize(file);
    FoundSlots found{decodeDesign(image.bytes), {}, image.bytes, image.extension};
    found.regions = findOpenings(found.picture);
    return found;
}

} // namespace

SlotSearch::SlotSearch(EditorState &document, TemplateService &templates, NoticeService &notices)
    : document_(document), templates_(templates), notices_(notices) {}

QString SlotSearch::start() {
    if (busy_) return {};
    if (const TemplateElement *selected = document_.selected(); selected && selected->type == ElementType::Image) {
        searchElement(*selected);
        return {};
    }
    return findElement(document_.current(), isBackground) ? "background" : "file";
}

void SlotSearch::searchBackground() {
    if (const TemplateElement *background = findElement(document_.current(), isBackground)) searchElement(*background);
}

void SlotSearch::searchSelected() {
    if (const TemplateElement *selected = document_.selected()) searchElement(*selected);
}

void SlotSearch::searchElement(const TemplateElement &element) {
    const QString path = element.assetPath.value_or(QString());
    const TemplateAsset *asset = templates_.findAsset(path);
    if (!asset || asset->picture.isEmpty()) return notices_.problem("请先将图片导入素材库");
    run({asset->name, [picture = asset->picture] { return picture.read(); }, document_.current().id, element.id, path});
}

void SlotSearch::searchFile(const QString &file) {
    const auto read = [file] {
        const QByteArray bytes = readPictureFile(file);
        if (bytes.isEmpty()) throw Problem("素材读取失败：" + file);
        return bytes;
    };
    run({QFileInfo(file).fileName(), read, document_.current().id, {}});
}

void SlotSearch::run(Source source) {
    if (busy_) return;
    busy_ = true;
    setStatus("slot_searching");
    async::detach(this, search(std::move(source)), [this](const Problem &problem) {
        notices_.problem("照片槽位处理失败：" + problem.text());
        end();
    });
}

QCoro::Task<> SlotSearch::search(Source source) {
    const QPointer self = this;
    QElapsedTimer time;
    time.start();
    const auto find = [read = source.read] { return openingsIn(read()); };
    const FoundSlots found = co_await async::inWorker(find);
    if (!self) co_return;
    qInfo().noquote() << QString("[TemplateSlots] detect %1x%2 slots=%3 elapsedMs=%4")
                             .arg(found.picture.width())
                             .arg(found.picture.height())
                             .arg(found.regions.size())
                             .arg(time.elapsed());
    if (document_.current().id != source.templateId) {
        end();
        co_return;
    }
    source_ = source;
    const bool hasSlots = photoSlotCount(document_.current().elements) > 0;
    editor_ = std::make_unique<SlotEditor>(found, hasSlots);
    setStatus({});
}

void SlotSearch::finish(bool apply) {
    if (!editor_) return;
    if (!apply || !isStillThere()) return end();
    async::detach(this, this->apply(), [this](const Problem &problem) {
        notices_.problem("照片槽位处理失败：" + problem.text());
        end();
    });
}

bool SlotSearch::isStillThere() const {
    if (document_.current().id != source_.templateId) return false;
    if (source_.elementId.isEmpty()) return true;
    const bool same = findElement(document_.current(), [this](const TemplateElement &e) {
        return e.id == source_.elementId && e.assetPath == source_.assetPath;
    });
    if (!same) notices_.info("素材已变化，请重新识别");
    return same;
}

SlotSearch::Target SlotSearch::targetOf(const SlotChoice &choice) const {
    const Template &before = document_.current();
    const TemplateElement *old = findElement(before, [this](const auto &e) { return e.id == source_.elementId; });
    const QString stamp = QString::number(QDateTime::currentMSecsSinceEpoch() * 1000);
    const double aspect = double(choice.found.picture.width()) / choice.found.picture.height();

    Target target;
    target.design = !old || isBackground(*old) ? turnedLike(before, aspect) : before;
    const double canvas = canvasAspect(target.design);
    if (old) {
        target.picture = *old;
    } else {
        target.picture = newElement(ElementType::Image, before);
        target.picture.id = "bg-" + stamp;
        target.picture.locked = true;
    }
    if (!old || canvas != canvasAspect(before)) {
        const QSizeF size = containFit(canvas, aspect);
        target.picture.x = target.picture.y = 0.5;
        target.picture.w = size.width();
        target.picture.h = size.height();
    }
    if (choice.cutsOut || !old) {
        TemplateAsset asset;
        asset.id = (choice.cutsOut ? "asset-cut-" : "asset-bg-") + stamp;
        asset.name = choice.cutsOut ? withoutEnding(source_.name) + "-透明槽位.png" : source_.name;
        asset.extension = choice.cutsOut ? "png" : choice.found.extension;
        asset.uploadedAt = QDateTime::currentDateTime();
        target.picture.assetPath = asset.id;
        target.asset = asset;
    }

    QList<TemplateElement> &elements = target.design.elements;
    if (old)
        std::replace_if(
            elements.begin(), elements.end(), [&](const auto &e) { return e.id == old->id; }, target.picture);
    else
        elements.prepend(target.picture);
    if (choice.createsSlots) {
        SlotChange change{choice.regions, choice.replacesSlots, choice.cutsOut, canvas, aspect};
        for (const QRectF &region : choice.regions)
            change.wideRegions << withHiddenEdge(choice.found.picture, region);
        elements = withSlots(elements, target.picture, change);
    }
    if (const int photos = photoSlotCount(elements); photos > 0) target.design.photoCount = photos;
    return target;
}

QCoro::Task<> SlotSearch::apply() {
    const QPointer self = this;
    const SlotChoice choice = editor_->choice();
    closeEditor();
    const Template before = document_.current();
    const Target target = targetOf(choice);
    if (target.asset) {
        setStatus("slot_saving");
        const auto make = [asset = *target.asset, choice]() mutable {
            asset.picture = choice.cutsOut ? encodePng(cutOutOpenings(choice.found.picture, choice.regions, choice.how))
                                           : choice.found.file;
            asset.fileSize = asset.picture.size();
            return asset;
        };
        const TemplateAsset asset = co_await async::inWorker(make);
        if (!self) co_return;
        const auto keep = [asset](TemplateLibrary &library) { library.keep(asset); };
        co_await templates_.change(keep);
    }
    if (!self) co_return;
    if (document_.current().id == before.id && document_.current() != before)
        notices_.info("模板在处理期间已变化，请重新应用槽位，当前编辑已保留");
    if (document_.current() == before) {
        document_.change([&](Template &design) { design = target.design; });
        document_.select(target.picture.id);
        notices_.success(before.orientation != target.design.orientation
                             ? "已按素材方向调整画布，照片槽位已创建；可撤销"
                         : choice.cutsOut ? "透明 PNG 已应用，照片槽位已按素材位置对齐；可撤销"
                                          : "照片槽位已创建；可继续调整或抠图");
    }
    end();
}

void SlotSearch::closeEditor() {
    if (editor_) editor_.release()->deleteLater(); // its dialog still shows it
    emit changed();
}

void SlotSearch::end() {
    closeEditor();
    busy_ = false;
    setStatus({});
}

void SlotSearch::setStatus(const QString &status) {
    status_ = status;
    emit changed();
}
