/*
 * Brings pictures and templates from files into the library and writes them back out. The public
 * methods that touch files start a coroutine from the anonymous namespace and pass it to run(),
 * which turns a failure into a notice. Reading and writing happen in a worker. An import then
 * changes the library through TemplateService, and only after that touches the open document,
 * which finds templates and pictures by id. The coroutines take file names and data by value, as
 * they outlive the call that started them, and hold the document in a QPointer where it may be
 * gone after a wait.
 */
#include "template_screens/editor/editor_files.h"

#include "base/file_names.h"
#include "base/files.h"
#include "base/json.h"
#include "base/worker.h"
#include "template_screens/editor/new_elements.h"
#include "templates/asset_import.h"
#include "templates/slot_elements.h"
#include "templates/template_bundle.h"

#include <QDir>
#include <QFileInfo>
#include <QPointer>

namespace {

qint64 now() { return QDateTime::currentMSecsSinceEpoch(); }

// A picture of the library, as a template with nothing else on it.
QVariantMap described(const TemplateAsset &asset, const TemplateService &templates) {
    // previewOf() draws templates, so the picture is wrapped in one with a single element.
    Template alone;
    TemplateElement picture;
    picture.type = ElementType::Image;
    picture.assetPath = asset.id;
    alone.elements << picture;
    return {{"id", asset.id}, {"name", asset.name}, {"preview", QVariant::fromValue(templates.previewOf(alone))}};
}

QCoro::Task<> addPictureNow(QPointer<EditorState> document, TemplateService &templates, NoticeService &notices,
                            QString file) {
    notices.info("正在导入图片...");
    // Kept to compare after the waits: the operator may open another template while the picture is
    // being read, and the picture must not land there.
    const QString templateId = document->current().id;
    const QString id = QString("asset-img-%1").arg(now());
    // Copies only, as this runs in another thread.
    const auto read = [file, id] {
        try {
            return assetFromFile(file, id);
        } catch (const std::exception &error) {
            // Worded in full here because addPicture() gives run() no words of its own to put in
            // front.
            throw Problem("图片解析失败，请换一张图片：" + Problem::of(error).text());
        }
    };
    const ImportedAsset imported = co_await async::inWorker(read);
    const auto add = [asset = imported.asset](TemplateLibrary &library) { library.keep(asset); };
    // The library gets the picture before the document is looked at, so it is kept even if the
    // editor has been closed or shows another template by now.
    co_await templates.change(add);
    if (!document) co_return;
    if (document->current().id != templateId) {
        notices.info("已导入图片「" + imported.asset.name + "」到素材库：原模板已不在编辑中");
        co_return;
    }
    // Only the size and the picture are set below; everything else stays as newElement() chose it
    // for this template.
    TemplateElement element = newElement(ElementType::Image, document->current());
    const QSizeF size = containFit(canvasAspect(document->current()), imported.aspect());
    element.w = size.width();
    element.h = size.height();
    // Despite its name this holds the asset's id in the library, which resolves because the asset
    // was stored above.
    element.assetPath = id;
    document->add(element);
    // Mentions the size only if the import changed it: a source of 4000×3000 stored as 2000×1500
    // adds "2000×1500 px", one stored as it came adds nothing.
    const QString shrunk =
        imported.size == imported.sourceSize
            ? QString()
            : QString("，已等比优化为 %1×%2 px").arg(imported.size.width()).arg(imported.size.height());
    notices.success("已导入图片「" + imported.asset.name + "」" + shrunk);
}

// Reads the files one after another. One that fails is noted with its reason and the rest go on;
// what was read enters the library in a single change at the end.
QCoro::Task<> addAssetsNow(TemplateService &templates, NoticeService &notices, QStringList files) {
    QList<TemplateAsset> assets;
    QStringList refused;
    const qint64 stamp = now();
    for (const QString &file : files) {
        // The second number counts the files accepted so far. With stamp 1000 and files good, bad,
        // good, the ids are asset-1000-0 and asset-1000-1: the refused file's id is used again, as
        // nothing was stored under it.
        const auto read = [file, id = QString("asset-%1-%2").arg(stamp).arg(assets.size())] {
            return assetFromFile(file, id).asset;
        };
        try {
            const TemplateAsset asset = co_await async::inWorker(read);
            assets << asset;
        } catch (const std::exception &error) {
            refused << QFileInfo(file).fileName() + "：" + Problem::of(error).text();
        }
    }
    const auto add = [assets](TemplateLibrary &library) {
        for (const TemplateAsset &asset : assets)
            library.keep(asset);
    };
    if (!assets.isEmpty()) co_await templates.change(add);
    // Three files with one refused give the Info tone, a first line that counts 2, and a second
    // line with the refused file's name and reason.
    const QString outcome = assets.isEmpty() ? "素材上传失败" : QString("已上传 %1 个素材文件").arg(assets.size());
    const auto tone = assets.isEmpty()    ? NoticeService::Problem
                      : refused.isEmpty() ? NoticeService::Success
                                          : NoticeService::Info;
    notices.show((QStringList(outcome) + refused).join('\n'), tone);
}

QCoro::Task<> importNow(QPointer<EditorState> document, TemplateService &templates, FontCatalog &fonts,
                        const PrinterProfileService &printers, NoticeService &notices, QString file) {
    // The id is replaced before anything is stored, so importing one file twice adds two templates
    // instead of two with the same id.
    const auto read = [file, id = newTemplateId()] { return withNewId(readBundle(readFile(file)), id); };
    TemplateBundle bundle = co_await async::inWorker(read);
    bundle.design.name += " (Imported)";
    bundle.design.updatedAt = QDateTime::currentDateTime();
    // The bundle may come from another machine, so its printer bindings are worked out against the
    // profiles that can be bound here.
    bundle.design.printerProfileIds = knownPrinterProfileIds(bundle.design, printers.bindableIds());
    // Template, pictures, series and group go in as one change, so the library does not show the
    // template without its pictures.
    const auto add = [bundle](TemplateLibrary &library) {
        library.templates << bundle.design;
        library.assets << bundle.assets;
        library.addGroup(bundle.design.series.value_or(QString()), bundle.design.group.value_or(QString()));
    };
    co_await templates.change(add);
    // Must follow the change, since open() looks the template up by id. If the editor is gone, the
    // import still stands and is still reported.
    if (document) document->open(bundle.design.id);
    // Fonts are awaited after opening, so the operator need not wait for them to see the template;
    // missingFonts() is asked only once they are loaded.
    co_await fonts.prewarmFonts();
    const QString done = "模板 \"" + bundle.design.name + "\" 导入成功";
    const QStringList missing = fonts.missingFonts(bundle.design);
    if (missing.isEmpty())
        notices.success(done);
    else
        notices.show(done + "\n本机没有它使用的字体「" + missing.join("」「") + "」，请导入；此前以系统字体替代",
                     NoticeService::Info, std::chrono::seconds(10)); // there is something to do
}

// Works on copies taken at the call, so edits made during the wait do not reach the file.
QCoro::Task<> exportNow(Template design, QList<TemplateAsset> assets, FontCatalog &fonts, NoticeService &notices,
                        QString folder) {
    co_await fonts.prewarmFonts();
    // The list of fonts is taken here, after the wait and before the worker starts; the worker
    // itself does not touch the catalog.
    const auto write = [design, assets, fonts = fonts.allFonts(), folder] {
        // Named by id, not by the template's name: exporting the same template again writes to the
        // same path.
        const QString path = folder + "/template_" + safeFileName(design.id, "template") + ".json";
        QDir().mkpath(folder);
        replaceFile(path, json::compact(bundleOf(design, assets, fonts)));
        return path;
    };
    const QString path = co_await async::inWorker(write);
    notices.success("模板已导出到: " + path);
}

QCoro::Task<> exportPngNow(AssetPicture picture, NoticeService &notices, QString file) {
    const auto write = [picture, file] {
        const QByteArray bytes = picture.read();
        // Thrown before replaceFile(), so a file already at the target is not replaced by an empty
        // one.
        if (bytes.isEmpty()) throw Problem("素材图片已不存在");
        replaceFile(file, bytes);
    };
    co_await async::inWorker(write);
    notices.success("透明 PNG 已导出：" + file);
}

} // namespace

EditorFiles::EditorFiles(EditorState &document, TemplateService &templates, FontCatalog &fonts,
                         const PrinterProfileService &printers, NoticeService &notices, QString exportFolder)
    : document_(document), templates_(templates), fonts_(fonts), printers_(printers), notices_(notices),
      exportFolder_(std::move(exportFolder)) {
    connect(&templates, &TemplateService::changed, this, &EditorFiles::changed);
}

void EditorFiles::run(QCoro::Task<> task, const QString &failed) {
    async::detach(this, std::move(task), [this, failed](const Problem &problem) {
        qWarning().noquote() << "[TemplateEditor]" << failed << problem.logged();
        // Avoids saying it twice: a problem that already begins with the words of `failed` is
        // shown as it is, any other gets them and a colon in front. With an empty `failed` the
        // problem's text stands alone.
        const bool saysIt = problem.text().startsWith(failed);
        notices_.problem(saysIt ? problem.text() : failed + "：" + problem.text());
    });
}

QVariantList EditorFiles::assets() const {
    QVariantList all;
    for (const TemplateAsset &asset : templates_.assets())
        all << described(asset, templates_);
    return all;
}

QVariantMap EditorFiles::asset(const QString &id) const {
    // The library may have dropped the asset since the caller learned its id, hence the empty map.
    const TemplateAsset *asset = templates_.findAsset(id);
    return asset ? described(*asset, templates_) : QVariantMap();
}

void EditorFiles::addPicture(const QString &file) { run(addPictureNow(&document_, templates_, notices_, file), {}); }

void EditorFiles::showAsset(const QString &id) {
    if (!document_.selected()) return;
    // Edits a copy and hands it back through update(). Only the picture is exchanged; the element
    // keeps its place and size.
    TemplateElement element = *document_.selected();
    element.assetPath = id;
    document_.update(element);
    notices_.success("已应用素材");
}

void EditorFiles::addAssets(const QStringList &files) {
    run(addAssetsNow(templates_, notices_, files), "素材上传失败");
}

void EditorFiles::importTemplate(const QString &file) {
    run(importNow(&document_, templates_, fonts_, printers_, notices_, file), "模板导入失败");
}

void EditorFiles::exportTemplate() {
    run(exportNow(document_.current(), templates_.assets(), fonts_, notices_, exportFolder_), "模板导出失败");
}

// The folder is made by the first export, so until then there is none to show.
QString EditorFiles::exportFolder() const { return QDir(exportFolder_).exists() ? exportFolder_ : QString(); }

QString EditorFiles::pngNameOf(const QString &assetId) const {
    const TemplateAsset *asset = templates_.findAsset(assetId);
    const QString name = asset ? asset->name : QString();
    const qsizetype dot = name.lastIndexOf('.');
    // Cuts at the last dot, unless the name begins with it: "a.b.jpg" gives "a.b.png", "cat" gives
    // "cat.png", and ".jpg" gives ".jpg.png". An unknown asset gives just ".png".
    return (dot > 0 ? name.left(dot) : name) + ".png";
}

void EditorFiles::exportPng(const QString &assetId, const QString &file) {
    const TemplateAsset *asset = templates_.findAsset(assetId);
    // The stored bytes are written without conversion, so another format would end up under a
    // wrong ending.
    if (!asset || asset->extension.toLower() != "png") return;
    const bool hasEnding = file.endsWith(".png", Qt::CaseInsensitive);
    run(exportPngNow(asset->picture, notices_, hasEnding ? file : file + ".png"), "透明素材导出失败");
}
