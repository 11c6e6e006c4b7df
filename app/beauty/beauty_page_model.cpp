/*
 * Runs the page where retouching is set and tried on a photo. It works on settings_, which is
 * either the shared settings or, when opened for one photo, a copy of its own. Moves of a slider
 * go through edit(), switches and presets through save(), which tells how it went; the settings'
 * signal is passed on as changed. Photos are read in a worker by show(), where the latest request
 * wins. Coroutines hold the model by QPointer, because the page may close while they wait.
 */
#include "beauty/beauty_page_model.h"

#include "base/files.h"
#include "base/worker.h"
#include "beauty/beauty_parameters.h"
#include "pictures/photo_codec.h"

#include <QFileInfo>
#include <QPointer>

// Who opens one photo wants to retouch it, whatever guests get.
static BeautyChoices forOnePhoto(BeautyChoices choices) {
    // The choices came by value, so the switches are turned on in the copy and the shared ones
    // stay as they are.
    choices.autoBeauty = choices.autoFilter = true;
    return choices;
}

// own_ has to be set up before settings_, which refers to it, and settings_ before the preview,
// the large view and the filters, which are given it. The order is that of the declarations in the
// class, not of this list.
BeautyPageModel::BeautyPageModel(const Services &services, PageHandle &page, const Place &place)
    : own_(place.photo.isEmpty() ? nullptr
                                 : std::make_unique<BeautySettings>(forOnePhoto(services.settings.choices()),
                                                                    services.settings.filters())),
      settings_(own_ ? *own_ : services.settings), notices_(services.notices), locale_(services.locale),
      navigator_(services.navigator), page_(page), place_(place), hasOwnPhoto_(own_ != nullptr),
      preview_(services.beauty, settings_), large_(services.beauty, settings_, [this] { return preview_.photo(); }),
      filters_(settings_, notices_, locale_) {
    connect(&settings_, &BeautySettings::changed, this, &BeautyPageModel::changed);
    async::detach(this, findFolder(this), [](const Problem &) {}); // then people begin at home
    if (own_)
        choose(place.photo, {});
    else
        loadSample();
}

QCoro::Task<> BeautyPageModel::findFolder(QPointer<BeautyPageModel> self) {
    auto finding = self->place_.photoFolder();
    const QString folder = co_await finding;
    // The model may have gone while the folder was looked for. Up to the first co_await it is
    // certain to exist, since the coroutine starts within the call.
    if (!self) co_return;
    self->photoFolder_ = folder;
    emit self->folderFound();
}

void BeautyPageModel::showSample() {
    loadSample();
    notices_.info(locale_.text("beauty_sample_shown"));
}

void BeautyPageModel::loadSample() {
    // Set and announced at once, before the sample is read. If reading fails, the log alone tells,
    // as nobody chose this picture.
    hasOwnPhoto_ = false;
    emit photoChanged();
    async::detach(this, show(this, place_.sample, false), [](const Problem &problem) {
        qWarning().noquote() << "[美颜滤镜页] 加载 demo 图失败:" << problem.logged();
    });
}

void BeautyPageModel::choosePhoto(const QString &file) { choose(file, locale_.text("beauty_photo_shown")); }

void BeautyPageModel::choose(const QString &file, const QString &done) {
    // A coroutine that captures nothing: the lambda is gone when choose() returns, while its
    // coroutine still waits. What it needs is passed as parameters, which live in the coroutine
    // itself.
    const auto tell = [](QPointer<BeautyPageModel> self, QCoro::Task<> showing, QString done) -> QCoro::Task<> {
        co_await showing;
        if (self && !done.isEmpty()) self->notices_.success(done);
    };
    async::detach(this, tell(this, show(this, file, true), done), [this](const Problem &problem) {
        qWarning().noquote() << "[美颜页] 选择图片失败:" << problem.logged();
        notices_.problem(locale_.text("beauty_photo_failed", {{"reason", problem.text()}}));
    });
}

QCoro::Task<> BeautyPageModel::show(QPointer<BeautyPageModel> self, QString file, bool isOwn) {
    // Numbers the requests so that a slow one can't replace a later one. If 4 is still reading
    // when 5 starts, 4 finds another number afterwards and leaves, whichever ends first.
    const int request = ++self->photoRequest_;
    auto reading = async::inWorker([file] {
        const QByteArray photo = readFile(file);
        // Thrown in the worker, the problem comes out at the co_await below and goes on to the
        // caller's handler. The preview keeps its earlier photo then.
        if (photoFormat(photo).isEmpty()) throw Problem("这不是能读取的照片", "no_photo", file);
        return photo;
    });
    const QByteArray photo = co_await reading;
    if (!self || request != self->photoRequest_) co_return;
    if (isOwn)
        qInfo().noquote() << QStringLiteral("[美颜页] 选择文件: name=%1, size=%2, hasBytes=true")
                                 .arg(QFileInfo(file).fileName())
                                 .arg(photo.size());
    self->hasOwnPhoto_ = isOwn;
    emit self->photoChanged();
    self->preview_.setPhoto(photo);
}

QStringList BeautyPageModel::presetNames() const {
    QStringList names;
    for (const BeautyPreset &preset : choices().presets())
        names << preset.name;
    return names;
}

int BeautyPageModel::currentPreset() const {
    const QList<BeautyPreset> presets = choices().presets();
    const auto current = std::find_if(presets.begin(), presets.end(),
                                      [this](const auto &preset) { return preset.id == choices().activePresetId; });
    // An id that is in no preset gives 0, the first. Others index presets() by this number
    // straight away, so that list must never be empty.
    return current == presets.end() ? 0 : int(current - presets.begin());
}

bool BeautyPageModel::isOwnPreset() const { return !choices().presets()[currentPreset()].isSystem; }

QVariantMap BeautyPageModel::places() const {
    QVariantMap places;
    for (const BeautyParameter &parameter : beautyParameters())
        places[parameter.key] = std::clamp(parameter.place(choices().config), 0.0, 1.0);
    return places;
}

QVariantMap BeautyPageModel::counts() const {
    QVariantMap counts;
    // Several parameters share a section, and changedCount() covers a whole one, so it is asked
    // only at the first of them.
    for (const BeautyParameter &parameter : beautyParameters())
        if (!counts.contains(parameter.section))
            counts[parameter.section] = changedCount(parameter.section, choices().config);
    return counts;
}

// Gives what stays the same about each slider; where it stands now comes from places().
QVariantList BeautyPageModel::parameters(const QString &section) {
    QVariantList rows;
    for (const BeautyParameter &parameter : beautyParameters())
        if (section == parameter.section)
            rows << QVariantMap{{"key", parameter.key},
                                {"neutral", parameter.neutralPlace()},
                                {"bipolar", parameter.isBipolar},
                                {"hint", parameter.hasHint}};
    return rows;
}

// Whoever moves something wants to see it in the photos.
void BeautyPageModel::edit(const std::function<void(BeautyConfig &)> &change) {
    // The change is captured by reference and belongs to the caller, so adjust() has to run it
    // before it returns.
    settings_.adjust([&change](BeautyChoices &choices) {
        change(choices.config);
        choices.autoBeauty = true;
    });
}

void BeautyPageModel::setPlace(const QString &key, double place) {
    // A key that no parameter has changes nothing, and then autoBeauty isn't turned on either.
    for (const BeautyParameter &parameter : beautyParameters())
        if (key == parameter.key) edit([&](BeautyConfig &config) { parameter.setPlace(config, place); });
}

void BeautyPageModel::setKeepMoles(bool keep) {
    edit([keep](BeautyConfig &config) { config.keepMoles = keep; });
}

void BeautyPageModel::resetSection(const QString &section) {
    // The colons pick the free function; without them the name would mean this method, which takes
    // no config.
    edit([&section](BeautyConfig &config) { ::resetSection(section, config); });
}

void BeautyPageModel::restoreDefaults() {
    // Doesn't go through edit(), which would turn autoBeauty on again. The presets, the active one
    // among them, and previewFollow are left alone.
    settings_.adjust([](BeautyChoices &choices) {
        choices.autoBeauty = choices.autoFilter = false;
        choices.filterId = noFilter;
        choices.filterIntensity = 1;
        choices.config = {};
    });
    notices_.info(locale_.text("beauty_defaults_restored"));
}

// What is already at work in the face is shown, also if its section was closed.
bool BeautyPageModel::isOpen(const QString &section) const {
    // These two are open only if open_ says so, and a section it doesn't know counts as closed.
    // Sections not named here are always open.
    if (section == "smoothing" || section == "preset") return open_.value(section);
    if (section != "faceShape") return true;
    return open_.value(section) || changedCount(section, choices().config) > 0;
}

void BeautyPageModel::choosePreset(int index) {
    const QList<BeautyPreset> presets = choices().presets();
    if (index < 0 || index >= presets.size()) return;
    // System presets come first in the list, so an index below their count has a translated name:
    // index 1 reads beauty_preset_1. Presets of people's own go by the name they gave.
    const QString name =
        index < systemPresetCount() ? locale_.text("beauty_preset_" + QString::number(index)) : presets[index].name;
    save(settings_.applyPreset(presets[index].id), locale_.text("beauty_preset_applied", {{"name", name}}));
}

void BeautyPageModel::setAutoBeauty(bool on) {
    // Without a text for success, save() speaks up only if the change could not be stored.
    save(settings_.change([on](BeautyChoices &choices) { choices.autoBeauty = on; }));
}

void BeautyPageModel::setAutoFilter(bool on) {
    save(settings_.change([on](BeautyChoices &choices) { choices.autoFilter = on; }));
}

void BeautyPageModel::setPreviewFollow(bool on) {
    save(settings_.change([on](BeautyChoices &choices) { choices.previewFollow = on; }));
}

void BeautyPageModel::saveAsPreset(const QString &name) {
    const QString trimmed = name.trimmed();
    if (trimmed.isEmpty()) return;
    const QString id = "usr_" + QString::number(QDateTime::currentMSecsSinceEpoch());
    // Id and name are captured by value, as the change may outlive this call.
    const auto add = [id, trimmed](BeautyChoices &choices) {
        // Takes what is set now as the new preset. Making its id the active one in the same change
        // lets currentPreset() find it at once.
        BeautyPreset preset = choices.preset();
        preset.id = choices.activePresetId = id;
        preset.name = trimmed;
        choices.customPresets << preset;
    };
    save(settings_.change(add), locale_.text("beauty_preset_saved", {{"name", trimmed}}));
}

void BeautyPageModel::overwritePreset() {
    // A copy, so that id and name are still at hand when the preset itself is overwritten below.
    const BeautyPreset old = choices().presets()[currentPreset()];
    if (old.isSystem) {
        notices_.info(locale_.text("beauty_preset_fixed"));
        return;
    }
    const auto replace = [old](BeautyChoices &choices) {
        for (BeautyPreset &preset : choices.customPresets) {
            if (preset.id != old.id) continue;
            // This replaces id and name as well, so both are put back. With its old id the preset
            // stays the active one.
            preset = choices.preset();
            preset.id = old.id;
            preset.name = old.name;
        }
    };
    save(settings_.change(replace), locale_.text("beauty_preset_replaced", {{"name", old.name}}));
}

void BeautyPageModel::usePreset() {
    notices_.success(locale_.text("beauty_preset_active"));
    navigator_.replaceRoute(Navigator::startPage);
}

// Hands the choices to whoever opened the page; for one photo they were made in own_ and not in
// the shared settings.
void BeautyPageModel::finish() { page_.close(QVariantMap{{"settings", settings_.snapshot()}}); }

void BeautyPageModel::save(QCoro::Task<bool> change, const QString &done) {
    // Captures nothing and is tied to the notices instead of the model, so people still learn the
    // result when the page has closed meanwhile.
    const auto tell = [](NoticeService &notices, QCoro::Task<bool> change, QString done,
                         QString failed) -> QCoro::Task<> {
        const bool saved = co_await change;
        // False gives the general text of failure, while an exception skips this and is told by
        // its own text in the handler below.
        if (!saved)
            notices.problem(failed);
        else if (!done.isEmpty())
            notices.success(done);
    };
    async::detach(&notices_, tell(notices_, std::move(change), done, locale_.text("beauty_not_saved")),
                  [&notices = notices_](const Problem &problem) { notices.problem(problem.text()); });
}
