/*
 * Loads the template library from the preferences, answers questions about it and saves edits.
 * ensureLoaded() leads through loadNow() to readStore(), which sets damaged settings aside, parses
 * the rest in a worker and fills library_. Edits pass through change(), one after another, to
 * changeNow(): it edits a copy, gives new pictures their files, writes the keys that differ and
 * replaces library_ only once they are saved. Workers get copies of what they need, so library_
 * itself is not touched from there.
 */
#include "templates/template_service.h"

#include "base/worker.h"
#include "templates/template_image.h"

#include <QDebug>
#include <algorithm>

namespace {

void log(const QString &line) { qInfo().noquote() << "[TemplateService]" << line; }

void logTemplates(const QString &verb, const QList<Template> &templates) {
    for (const Template &t : templates) {
        // Tells whether an element names a picture, not whether the library has it.
        const bool hasAsset =
            std::any_of(t.elements.begin(), t.elements.end(), [](const auto &e) { return e.assetPath; });
        log(QString("%1: %2 id=%3 elements=%4 hasAsset=%5")
                .arg(verb, t.name, t.id, QString::number(t.elements.size()), hasAsset ? "true" : "false"));
    }
}

QJsonObject tableOf(const QString &text) {
    // An empty text stands for a table that was not stored, so it must not count as damaged. Text
    // that can't be parsed throws, for readOrMoveAside() to catch.
    if (text.isEmpty()) return {};
    QJsonParseError error;
    const QJsonDocument table = QJsonDocument::fromJson(text.toUtf8(), &error);
    if (error.error != QJsonParseError::NoError) throw std::runtime_error(error.errorString().toStdString());
    return table.object();
}

// Reads a setting. A damaged one moves to another key with `changes`, or the next saving would destroy it.
template <class Read>
std::invoke_result_t<Read> readOrMoveAside(const PreferencesStore &store, const QString &key, const QString &problem,
                                           PreferencesStore::Changes &changes, Read read) {
    try {
        return read();
    } catch (const std::exception &error) {
        log(problem + error.what());
        // Only noted here; readStore() writes it. The quotes keep the letters of "damaged" from
        // being taken for parts of the date, so the key becomes the old one with ".damaged-" and
        // the local time behind it.
        changes[key + QDateTime::currentDateTime().toString(".'damaged'-yyyyMMdd-HHmmss")] = store.readAny(key);
        changes[key] = std::nullopt;
        // For a list this is nullopt, the same as not stored, so a damaged template list leads to
        // the built-in templates.
        return {};
    }
}

StoredLibrary readStored(const PreferencesStore &store, PreferencesStore::Changes &changes) {
    StoredLibrary stored;
    stored.assets = readOrMoveAside(store, "pb_template_assets", "读取素材列表失败，按无素材处理: ", changes,
                                    [&] { return store.readTextList("pb_template_assets"); });
    stored.series = readOrMoveAside(store, "pb_template_series", "读取系列列表失败，按模板重建: ", changes,
                                    [&] { return store.readTextList("pb_template_series"); });
    stored.templates = readOrMoveAside(store, "pb_templates", "读取模板存储失败，按无本地模板处理: ", changes,
                                       [&] { return store.readTextList("pb_templates"); });
    const auto readTable = [&](const QString &key, const QString &problem) {
        return readOrMoveAside(store, key, problem, changes,
                               [&] { return tableOf(store.readText(key).value_or(QString())); });
    };
    stored.groups = readTable("pb_template_groups", "小组表解析失败(忽略): ");
    stored.cloudVersions = readTable("pb_cloud_tpl_versions", "云模板版本表解析失败(忽略): ");
    stored.cloudDesigns = readTable("pb_cloud_tpl_designs", "云模板设计表解析失败(忽略): ");
    return stored;
}

} // namespace

QCoro::Task<> TemplateService::ensureLoaded() {
    if (loaded_) co_return;
    auto loading = loading_.run([this] { return loadNow(); });
    co_await loading;
}

QCoro::Task<> TemplateService::loadNow() {
    try {
        co_await readStore();
    } catch (const std::exception &error) {
        log(QString("加载失败(可重试): ") + error.what());
    }
    // Also after a failure: readStore() may have set library_ before it threw.
    emit changed();
}

QCoro::Task<> TemplateService::readStore() {
    co_await store_.load();
    PreferencesStore::Changes changes;
    const StoredLibrary stored = readStored(store_, changes);
    // Taken now, because `changes` may gain the templates below and then no longer tells whether
    // something was damaged.
    const bool movesAside = !changes.isEmpty();

    const auto read = [stored, files = files_] {
        QStringList lines;
        const TemplateLibrary library = readLibrary(stored, files, lines);
        return std::pair(library, lines);
    };
    const std::pair<TemplateLibrary, QStringList> result = co_await async::inWorker(read);
    for (const QString &line : result.second)
        log(line);
    const TemplateLibrary &library = result.first;
    // Five stored entries, four readable and one not, give 5 and need no writing. If the layered
    // sample had to be added, there are 6 and the list is saved.
    const qsizetype known = library.templates.size() + library.unreadableTemplates.size();
    if (!stored.templates || stored.templates->size() != known) {
        // Two states that differ in their templates alone make libraryDifference() return just
        // that key. It also replaces the nullopt noted for a damaged list.
        TemplateLibrary withoutTemplates = library;
        withoutTemplates.templates.clear();
        changes.insert(libraryDifference(withoutTemplates, library));
    }
    // With nothing to write, the reading counts as saved.
    const bool saved = changes.isEmpty() || co_await store_.writeAll(changes);
    library_ = library; // guests need it even while nothing can be changed
    // Leaves loaded_ false, so changeNow() refuses edits that could overwrite the damaged data
    // still in its old place.
    if (!saved && movesAside) throw Problem("损坏的数据无法另存，请检查存储空间");
    // No reason to stop: the list in the store is as before, so the next start adds the same
    // templates again.
    if (!saved) log("内置模板未能保存，下次启动时重试");

    loaded_ = true;
    log(QString("从本机读取了 %1 个模板").arg(library_.templates.size()));
    logTemplates("加载", library_.templates);
    if (movesAside || !library_.unreadableTemplates.isEmpty() || !library_.unreadableAssets.isEmpty())
        emit damageFound();
}

const Template *TemplateService::findTemplate(const QString &id) const { return findById(library_.templates, id); }
const TemplateAsset *TemplateService::findAsset(const QString &id) const { return findById(library_.assets, id); }

AssetSource TemplateService::assetsOf(const Template &design) const {
    AssetSource source;
    // Elements name their picture by asset id. One that the library lacks adds nothing, and one
    // used twice gives a single entry.
    for (const TemplateElement &element : design.elements)
        if (const TemplateAsset *asset = findAsset(element.assetPath.value_or(QString())))
            source.pictures[asset->id] = asset->picture;
    return source;
}

QList<Template> TemplateService::qrTemplatesOfEvent(const QStringList &eventTemplateIds) const {
    QList<Template> fitting;
    // The result follows the library's order, not that of the event's ids; ids without a template
    // drop out.
    for (const Template &design : library_.templates)
        if (eventTemplateIds.contains(design.id) && hasVisibleQr(design)) fitting << design;
    return fitting;
}

QCoro::Task<> TemplateService::saveTemplateWithAsset(Template design, TemplateAsset asset) {
    // Who has made its small copy has drawn it for a template, so it is whole and not too large.
    const auto prepare = [asset] { return asset.picture.small().isEmpty() ? prepareAsset(asset) : asset; };
    const TemplateAsset prepared = co_await async::inWorker(prepare);
    const auto append = [design, prepared](TemplateLibrary &library) {
        // Checked within the edit, since a change that ran before this one may have saved the same
        // ids. Throwing here discards the edited copy, so neither of the two is kept.
        if (findById(library.templates, design.id) || findById(library.assets, prepared.id))
            throw Problem("模板已保存，请返回模板库查看");
        library.templates << design;
        library.assets << prepared;
    };
    co_await change(append);
}

QCoro::Task<> TemplateService::change(std::function<void(TemplateLibrary &)> edit) {
    return changes_.run([this, edit] { return changeNow(edit); });
}

QCoro::Task<> TemplateService::changeNow(std::function<void(TemplateLibrary &)> edit) {
    co_await ensureLoaded();
    if (!loaded_) throw Problem("模板库无法读取，未保存任何修改");
    // An edit that throws halfway has touched only this copy.
    TemplateLibrary after = library_;
    edit(after);
    // The picture of an equal asset may lie elsewhere, in a folder that goes. Ours stays, once it has a file.
    const auto keepPictures = [before = library_.assets, assets = after.assets, files = files_]() mutable {
        for (TemplateAsset &asset : assets) {
            // Looks for an equal asset, not for the same id, so one that differs from its namesake
            // in the library counts as new and is handed to files.keep().
            const qsizetype known = before.indexOf(asset);
            if (known >= 0) asset = before.at(known);
            if (known < 0 || asset.picture.isInMemory()) asset = files.keep(asset);
        }
        return assets;
    };
    // Not idle although the lists are equal: the pictures of equal assets may lie elsewhere, and
    // this brings back ours without a worker.
    if (after.assets == library_.assets)
        after.assets = library_.assets;
    else
        after.assets = co_await async::inWorker(keepPictures);
    const auto compare = [before = library_, after] { return libraryDifference(before, after); };
    const PreferencesStore::Changes changes = co_await async::inWorker(compare);
    // An edit without effect ends here, with no writing and no changed().
    if (changes.isEmpty()) co_return;
    // Read before writeAll(), since afterwards the store no longer has the list that tells which
    // files were in use.
    const QStringList oldAssets = store_.readTextList("pb_template_assets").value_or(QStringList());
    const bool saved = co_await store_.writeAll(changes);
    if (saved) {
        library_ = after;
        if (changes.contains("pb_templates")) logTemplates("保存", library_.templates);
        emit changed();
    }
    if (const auto assets = changes.value("pb_template_assets")) {
        const QStringList newAssets = std::get<QStringList>(*assets);
        // Once saved, the old entries are given up and the new ones kept. After a failure the
        // roles are swapped, so that the files just made for this edit go and those of the
        // unchanged library stay.
        const auto tidy = [files = files_, dropped = saved ? oldAssets : newAssets,
                           kept = saved ? newAssets : oldAssets] { files.removeUnused(dropped, kept); };
        co_await async::inWorker(tidy);
    }
    // Thrown last, so that the tidying above also happens after a failed saving.
    if (!saved) throw Problem("模板保存失败，请检查存储空间");
}
