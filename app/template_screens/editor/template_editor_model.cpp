#include "template_screens/editor/template_editor_model.h"

#include "template_screens/editor/image_scale.h"
#include "template_screens/editor/new_elements.h"
#include "templates/built_in_templates.h"
#include "templates/canvas_geometry.h"
#include "templates/template_json.h"

#include <QPointer>

namespace {

QJsonObject with(QJsonObject object, const QJsonObject &values) {
    for (auto value = values.begin(); value != values.end(); ++value)
        object[value.key()] = *value;
    return object;
}

} // namespace

TemplateEditorModel::TemplateEditorModel(const Services &services, PageHandle &page, const QString &exportFolder,
                                         const EditorPrinting::Booth &printing)
    : templates_(services.templates), cloud_(services.cloud), compose_(services.compose), notices_(services.notices),
      page_(page), library_(document_, templates_, notices_),
      files_(document_, templates_, services.fonts, printing.printers.profiles, notices_, exportFolder),
      fonts_(document_, services.fonts, notices_), printing_(document_, templates_, printing),
      slotSearch_(document_, templates_, notices_) {
    connect(&document_, &EditorState::changed, this, &TemplateEditorModel::changed);
    connect(&document_, &EditorState::changed, this, &TemplateEditorModel::elementChanged);
    connect(&document_, &EditorState::selectionChanged, this, &TemplateEditorModel::elementChanged);
    connect(&services.fonts, &FontCatalog::changed, this, &TemplateEditorModel::changed);
    connect(&templates_, &TemplateService::changed, this, &TemplateEditorModel::follow);
    page.setQuestion([this](std::function<void()> leave) {
        unsaved_ = document_.editedNames();
        if (unsaved_.isEmpty()) return leave();
        leave_ = std::move(leave);
        emit unsavedChanged();
    });
    async::detach(this, load(page.arguments()["templateId"].toString()),
                  [this](const Problem &problem) { notices_.problem(problem.text()); });
}

QCoro::Task<> TemplateEditorModel::load(QString templateId) {
    const QPointer self = this;
    co_await templates_.ensureLoaded();
    if (!self) co_return;
    follow();
    document_.open(templateId);
}

void TemplateEditorModel::follow() {
    document_.follow(templates_.templates().isEmpty() ? buildDefaultTemplates() : templates_.templates());
}

TemplatePreview TemplateEditorModel::preview() const {
    if (!isLoaded()) return {};
    TemplatePreview preview = templates_.previewOf(document_.current());
    preview.design = compose_.asPrinted(preview.design);
    return preview;
}

QJsonObject TemplateEditorModel::design() const {
    return isLoaded() ? templateToJson(document_.current()) : QJsonObject();
}

QJsonObject TemplateEditorModel::element() const {
    const TemplateElement *selected = document_.selected();
    return selected ? elementToJson(*selected) : QJsonObject();
}

QVariantMap TemplateEditorModel::paper() const {
    if (!isLoaded()) return {};
    const Template &design = document_.current();
    const QSizeF inches = canvasInches(design);
    const QSize pixels = canvasPixelSize(design);
    return {{"width", inches.width()},
            {"height", inches.height()},
            {"pixelWidth", pixels.width()},
            {"pixelHeight", pixels.height()},
            {"layout", layoutLabel(design.layout)},
            {"photos", photoSlotCount(design.elements)},
            {"panorama", isPanorama(design.paperSizeEnum)},
            {"duplex", design.duplexStrip && !isPanorama(design.paperSizeEnum)}};
}

QVariantList TemplateEditorModel::papers() const {
    QVariantList all;
    for (int i = 0; i <= int(PaperSize::Size6x20); ++i)
        all << QVariantMap{{"key", paperName(PaperSize(i))}, {"panorama", isPanorama(PaperSize(i))}};
    return all;
}

void TemplateEditorModel::add(const QString &type) {
    document_.add(newElement(elementFromJson({{"type", type}}).type, document_.current()));
}

void TemplateEditorModel::addPhotoNumber() {
    document_.add(newPhotoNumber());
    emit photoNumberAdded();
}

void TemplateEditorModel::setElementOf(const TemplateElement &element, const QJsonObject &values) {
    document_.update(elementFromJson(with(elementToJson(element), values)));
}

void TemplateEditorModel::setElement(const QJsonObject &values) {
    if (const TemplateElement *element = document_.selected()) setElementOf(*element, values);
}

void TemplateEditorModel::setLayer(const QString &id, const QJsonObject &values) {
    for (const TemplateElement &element : document_.current().elements)
        if (element.id == id) return setElementOf(element, values);
}

void TemplateEditorModel::scaleImage(double percent) {
    if (const TemplateElement *element = document_.selected())
        document_.update(withImageScale(*element, percent / 100));
}

void TemplateEditorModel::sizeImage(bool width, double percent) {
    if (const TemplateElement *element = document_.selected())
        document_.update(width ? withImageWidth(*element, percent / 100) : withImageHeight(*element, percent / 100));
}

void TemplateEditorModel::stretchImage(bool on) {
    if (const TemplateElement *element = document_.selected()) document_.update(withStretching(*element, on));
}

void TemplateEditorModel::setDesign(const QJsonObject &values) {
    document_.change([&](Template &design) { design = templateFromJson(with(templateToJson(design), values)); });
}

void TemplateEditorModel::choosePaper(const QString &size) {
    const PaperSize paper = templateFromJson({{"paperSizeEnum", size}}).paperSizeEnum;
    document_.change([&](Template &design) {
        design.paperSizeEnum = paper;
        design.paperSize = paperLabel(paper);
        if (!isPanorama(paper)) return;
        design.dpi = 300;
        design.duplexStrip = false;
    });
    notices_.info("已切换到 " + paperLabel(paper));
}

void TemplateEditorModel::setCustomPaper(double widthInches, double heightInches) {
    document_.change([&](Template &design) {
        design.paperSizeEnum = PaperSize::SizeCustom;
        design.paperSize = paperLabel(PaperSize::SizeCustom);
        design.customWidthInches = widthInches;
        design.customHeightInches = heightInches;
    });
    notices_.info("已设置自定义纸张尺寸");
}

void TemplateEditorModel::setDpi(int dpi) {
    if (dpi == document_.current().dpi) return;
    document_.change([&](Template &design) { design.dpi = dpi; });
    notices_.info(QString("已切换为 %1 dpi").arg(dpi));
}

void TemplateEditorModel::setDuplex(bool on) {
    if (isPanorama(document_.current().paperSizeEnum)) return;
    document_.change([&](Template &design) { design.duplexStrip = on; });
    notices_.info(on ? "已启用双联 2×6" : "已关闭双联 2×6");
}

void TemplateEditorModel::restoreBackground() {
    document_.change([](Template &design) { design.primaryColor.reset(); });
    notices_.info("已恢复默认底色");
}

void TemplateEditorModel::undo() {
    if (canUndo()) return document_.undo();
    notices_.info("已无撤销操作");
}

void TemplateEditorModel::redo() {
    if (canRedo()) return document_.redo();
    notices_.info("已无重做操作");
}

void TemplateEditorModel::reset() {
    document_.reset();
    notices_.success("已恢复为打开时布局");
}

bool TemplateEditorModel::hasPrinter() { return !printing_.binding()->bound().isEmpty(); }

void TemplateEditorModel::save(bool publishes) {
    if (saving_ || publishing_) return;
    (publishes ? publishing_ : saving_) = true;
    emit savingChanged();
    async::detach(this, saveNow(publishes), [this](const Problem &problem) {
        notices_.problem(problem.text());
        saving_ = publishing_ = false;
        emit savingChanged();
    });
}

QCoro::Task<> TemplateEditorModel::saveNow(bool publishes) {
    const QPointer self = this;
    const Template saved = document_.prepareForSaving();
    const auto keep = [saved](TemplateLibrary &library) { library.keep(saved); };
    co_await templates_.change(keep);
    if (!self) co_return;
    if (publishes) co_await publishNow(saved);
    if (!self) co_return;
    saving_ = publishing_ = false;
    emit savingChanged();
    if (!publishes) notices_.success(QString("模板已保存 (%1 张)").arg(saved.photoCount));
}

QCoro::Task<> TemplateEditorModel::publishNow(Template saved) {
    const QPointer self = this;
    notices_.info("正在保存到云端...");
    auto publishing = cloud_.publish(saved);
    try {
        const int version = co_await publishing;
        if (self) notices_.success(QString("已保存「%1」到云端 · v%2").arg(saved.name).arg(version));
    } catch (const Problem &problem) {
        if (self) notices_.problem("保存到云端失败：" + problem.text() + "（本机修改保留，未丢失）");
    }
}

void TemplateEditorModel::leave() {
    if (const auto leave = std::exchange(leave_, {})) leave();
}

void TemplateEditorModel::tellLocked() {
    notices_.show("元素已锁定，先在图层列表解锁", NoticeService::Info, std::chrono::seconds(2));
}
