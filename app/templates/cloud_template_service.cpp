/*
 * Connects the list of cloud templates, their bundles and the booth's library. Listing asks the
 * server for a manifest and sorts it; a CloudBundles object then calls back into fetch(), which
 * downloads and unpacks one bundle, and install() merges that into the library. Publishing goes
 * the other way and remembers what was sent. Reading, decoding and disk work run on workers with
 * copies of what they need, and changes to the library go through the template service.
 */
#include "templates/cloud_template_service.h"

#include "base/files.h"
#include "base/json.h"
#include "base/worker.h"
#include "templates/cloud_changes.h"

#include <QDir>
#include <QStorageInfo>
#include <QTemporaryDir>

using namespace std::chrono_literals;

namespace {

constexpr qint64 mostBytes = 200'000'000; // of a bundle
constexpr const char *unreadableAnswer = "云端返回了无法识别的响应，请稍后刷新或在反馈页上传日志";
constexpr const char *unknownMachine = "unknown machine"; // the server's words, which help nobody at the booth

QString keyOf(const QString &id) { return "templates/" + id + "/template.json"; }

QString refusalText(int status) {
    if (status == 401) return "登录已失效，请在左上角账户页重新登录";
    if (status == 403) return "设备认证未完成，请登录设备所属账户后刷新";
    return "云模板服务暂不可用，请稍后刷新";
}

// What the operator reads instead of the list.
Problem listProblem(const Problem &problem) {
    // Changes just the words: the code and the logged text stay for callers and for the log.
    const auto told = [&](const QString &text) { return Problem(text, problem.code(), problem.logged()); };
    if (problem.code() == "no_json") return told(unreadableAnswer);
    // manifest() sets the same words as its failure text, so a refusal that says nothing better is
    // explained by its status. Other refusals are shown as they came.
    if (const int status = VendorApi::refusalStatus(problem))
        return problem.text() == unknownMachine ? told(refusalText(status)) : problem;
    // Finds the derived type only in the caught object itself; a copy made as a plain Problem
    // would have lost it.
    const auto *const away = dynamic_cast<const ServerAway *>(&problem);
    if (away && away->wasAsked) return told("暂时无法连接云端，请检查网络后刷新重试");
    return told("云模板加载失败：" + problem.text());
}

QList<CloudTemplate> readManifest(const QJsonArray &entries, const QString &storeId, const QString &machineId) {
    QList<CloudTemplate> templates;
    // One entry with a value of the wrong type throws and fails the whole list.
    for (const QJsonValue &entry : entries)
        if (const CloudTemplate read = cloudTemplateFromJson(entry.toObject()); isVisible(read, storeId, machineId))
            templates << read;
    // Newest first; entries with the same time keep the order in which the server sent them.
    std::stable_sort(templates.begin(), templates.end(),
                     [](const auto &a, const auto &b) { return a.updatedAt > b.updatedAt; });
    return templates;
}

// A full disk must not cost guests their photos.
void requireRoom(const QString &folder) {
    // 1 << 30 is 1,073,741,824 bytes, or 1 GiB.
    constexpr qint64 spareBytes = 1 << 30;
    // The folder has to exist before QStorageInfo can tell which volume it is on.
    QDir().mkpath(folder);
    if (QStorageInfo(folder).bytesAvailable() < spareBytes) throw Problem("存储空间不足，请先清理磁盘", "disk");
}

TemplateBundle unpack(const QString &file, const QString &id, const AssetFiles &pictures) {
    const QByteArray bytes = readFile(file);
    // The bytes are in memory now, so the download goes whether or not they turn out to be a
    // bundle.
    QFile::remove(file);
    TemplateBundle bundle;
    try {
        bundle = readBundle(bytes);
    } catch (const Problem &problem) {
        // Only an unreadable template gets the friendlier words; other problems pass unchanged.
        if (problem.code() != unreadableTemplate) throw;
        throw Problem(unreadableAnswer, {}, problem.logged()); // such as a hotel's login page
    }
    // The id inside the bundle decides which template an install replaces, so it has to be the one
    // that was asked for.
    if (bundle.design.id != id) throw Problem("云端返回了另一个模板，请稍后刷新");
    for (TemplateAsset &asset : bundle.assets)
        asset = pictures.keep(asset);
    return bundle;
}

// So that the library needn't decode them again.
TemplateBundle withSmallPictures(TemplateBundle bundle) {
    for (TemplateAsset &asset : bundle.assets)
        asset.picture.setSmall(asset.picture.readSmall());
    return bundle;
}

// Others can't see what lies only on this booth.
QJsonObject wholeBundle(const Template &design, const AssetSource &pictures, const QList<TemplateAsset> &library,
                        const QList<FontEntry> &fonts) {
    // Elements without a path are left alone. find() may look for a file, which is one reason why
    // publish() calls this on a worker.
    for (const TemplateElement &element : design.elements)
        if (element.type == ElementType::Image && element.assetPath && pictures.find(*element.assetPath).isEmpty())
            throw Problem("模板中有图片已丢失，请更换后再发布");
    return bundleOf(design, library, fonts);
}

} // namespace

CloudTemplateService::CloudTemplateService(const Server &server, const AppConfig &config, TemplateService &templates,
                                           FontCatalog &fonts, QString folder, std::function<QStringList()> printers)
    : server_(server), config_(config), templates_(templates), fonts_(fonts), folder_(std::move(folder)),
      printers_(std::move(printers)) {}

void CloudTemplateService::requireSwitch() const {
    if (!isOn()) throw Problem("厂商云未开启或 OSS 配置不完整");
}

// A booth that the server doesn't know yet, or no longer, introduces itself first.
QCoro::Task<QJsonObject> CloudTemplateService::ask(VendorCall call) {
    if (!server_.api.isCloudReady()) co_await server_.machine.heartbeat();
    if (server_.api.machineId().isEmpty()) throw Problem("本机身份尚未初始化，请稍后刷新");
    // The first try may fail because the server has no current record of the machine. Only status
    // 403 leads to a heartbeat and one more try; a second refusal reaches the caller.
    auto asking = server_.api.askAsMachine(call);
    try {
        co_return co_await asking;
    } catch (const Problem &problem) {
        if (VendorApi::refusalStatus(problem) != 403) throw;
    }
    // Stands behind the handler because C++ allows no co_await inside a catch block.
    co_await server_.machine.heartbeat();
    auto again = server_.api.askAsMachine(call);
    co_return co_await again;
}

QCoro::Task<QJsonArray> CloudTemplateService::manifest() {
    const VendorCall call{.path = "/api/templates/manifest", .failure = unknownMachine};
    auto asking = ask(call);
    try {
        const QJsonObject answer = co_await asking;
        co_return json::array(answer, u"templates");
    } catch (const Problem &problem) {
        throw listProblem(problem);
    }
}

QCoro::Task<QList<CloudTemplate>> CloudTemplateService::list() {
    requireSwitch();
    // Waited for before the manifest is requested, so the removal is over when the caller gets the
    // list and can start new bundles.
    auto removing = removingOld_.run([this] { return removeOldPictures(); });
    co_await removing;
    auto asking = manifest();
    const QJsonArray entries = co_await asking;
    // The ids of store and machine are read here and copied, so the worker doesn't touch the
    // service.
    const auto read = [entries, store = storeId(), machine = server_.api.machineId()] {
        return readManifest(entries, store, machine);
    };
    auto reading = async::inWorker(read);
    co_return co_await reading;
}

// Left behind by a program that was killed.
QCoro::Task<> CloudTemplateService::removeOldPictures() {
    const auto remove = [folder = folder_] { QDir(folder).removeRecursively(); };
    return async::inWorker(remove);
}

// The counter gives every list a folder of its own, such as 1 and then 2, so an old list that
// removes its folder leaves the newer one's pictures alone. The callback holds a plain pointer to
// this service, which must outlive its use.
std::shared_ptr<CloudBundles> CloudTemplateService::newBundles() {
    const auto fetch = [this](QString id, QString folder, std::stop_token stop) {
        return this->fetch(id, folder, stop);
    };
    return std::make_shared<CloudBundles>(folder_ + "/" + QString::number(++lists_), fetch);
}

// Order matters: room is checked before anything is written, and unpacking needs the finished
// file. The three steps share the folder of the list, and any of them may throw, which
// CloudBundles records as the line's problem.
QCoro::Task<TemplateBundle> CloudTemplateService::fetch(QString id, QString folder, std::stop_token stop) {
    requireSwitch();
    const auto prepare = [folder] { requireRoom(folder); };
    co_await async::inWorker(prepare);
    // A number of its own keeps two downloads into one folder from writing the same file.
    const QString file = folder + "/" + QString::number(++files_) + ".json";
    auto receiving = server_.storage.download(keyOf(id), file, mostBytes, stop);
    co_await receiving;
    const auto read = [file, id, pictures = AssetFiles(folder)] { return unpack(file, id, pictures); };
    auto reading = async::inWorker(read);
    co_return co_await reading;
}

// Holding the shared pointer by value keeps the bundles alive until get() answers, even if the
// list on screen has been replaced meanwhile.
QCoro::Task<InstalledTemplate> CloudTemplateService::install(CloudTemplate entry,
                                                             std::shared_ptr<CloudBundles> bundles) {
    auto getting = bundles->get(entry.id);
    const TemplateBundle looked = co_await getting;
    auto preparing = async::inWorker([looked] { return withSmallPictures(looked); });
    const TemplateBundle bundle = co_await preparing;
    // The edit below writes into this variable through a reference. It lives in the coroutine,
    // which waits for the change to end.
    InstalledTemplate installed{.version = bundle.version};
    // The printers are asked for here, while the edit is being made, and not when it runs.
    const auto edit = [&installed, entry, bundle, printers = printers_()](TemplateLibrary &library) {
        installed.keptAs = installBundle(library, bundle, entry, printers);
    };
    auto changing = templates_.change(edit);
    co_await changing;
    qInfo().noquote() << QStringLiteral("[TemplateService] installCloudBundle: id=%1 素材=%2")
                             .arg(bundle.design.id)
                             .arg(bundle.assets.size());
    // The fonts are loaded first, since the next line asks which of the design's fonts are
    // missing.
    co_await fonts_.prewarmFonts();
    installed.missingFonts = fonts_.missingFonts(bundle.design);
    co_return std::move(installed);
}

QCoro::Task<int> CloudTemplateService::publish(Template design) {
    requireSwitch();
    co_await fonts_.prewarmFonts();
    // Pictures, assets and fonts are gathered before the worker starts, so it works on a snapshot
    // while the library may go on changing.
    const AssetSource pictures = templates_.assetsOf(design);
    const auto write = [design, pictures, library = templates_.assets(), fonts = fonts_.allFonts()] {
        return wholeBundle(design, pictures, library, fonts);
    };
    auto writing = async::inWorker(write);
    const QJsonObject bundle = co_await writing;
    const VendorCall call{.method = "POST",
                          .path = "/api/templates/publish",
                          .body = bundle,
                          .limit = 30s,
                          .isSlow = true,
                          .failure = "发布云模板失败 ({status})"};
    auto asking = ask(call);
    const QJsonObject answer = co_await asking;
    // An answer without a version counts as version 1.
    const int version = int(json::number(answer, u"version", 1));
    qInfo().noquote() << QStringLiteral("[TemplateCloud] 已发布 %1 v%2 (%3素材)")
                             .arg(design.id)
                             .arg(version)
                             .arg(pictures.pictures.size());

    // Remembers the design that was sent, not the one in the library now. If somebody edits the
    // template during the upload, the two differ and a later install keeps the edit as a copy.
    const auto remember = [design, version](TemplateLibrary &library) { rememberInCloud(library, design, version); };
    auto remembering = templates_.change(remember);
    // A failure here is logged and not thrown: telling the operator that publishing failed would
    // be wrong, and the version is returned as usual.
    try {
        co_await remembering;
    } catch (const Problem &problem) { // it is published all the same
        qWarning().noquote() << "[TemplateCloud] 已发布的版本号未能保存:" << problem.logged();
    }
    co_return int(version);
}

QCoro::Task<int> CloudTemplateService::applyCloudNaming() {
    auto asking = list();
    const QList<CloudTemplate> cloud = co_await asking;
    int changed = 0;
    // The leading colons reach the free function, which this method's own name would hide. The
    // count comes back through the reference while the coroutine waits for the change.
    const auto edit = [&changed, cloud](TemplateLibrary &library) { changed = ::applyCloudNaming(library, cloud); };
    auto changing = templates_.change(edit);
    co_await changing;
    if (changed > 0)
        qInfo().noquote() << QStringLiteral("[TemplateService] applyCloudNaming: 改写 %1 个模板的命名").arg(changed);
    co_return int(changed);
}

// Tries the whole way that an install takes over the network: heartbeat, manifest and the download
// of one bundle from storage. Returns the number of entries in the raw manifest, including those
// that list() would hide from this machine.
QCoro::Task<int> CloudTemplateService::checkCloudConnection() {
    retryNow();
    co_await server_.machine.heartbeat();
    auto asking = manifest();
    const QJsonArray templates = co_await asking;
    // Without an entry there is nothing to download, so 0 says that the server answered and leaves
    // the storage untried.
    if (templates.isEmpty()) co_return 0;
    const QString id = templates.first().toObject()["id"].toVariant().toString();
    if (id.isEmpty()) throw Problem("云模板清单缺少模板编号");
    // Removed with its content when the coroutine ends, also if the download throws.
    const QTemporaryDir folder;
    auto receiving = server_.storage.download(keyOf(id), folder.filePath("template.json"), mostBytes);
    co_await receiving;
    co_return int(templates.size());
}
