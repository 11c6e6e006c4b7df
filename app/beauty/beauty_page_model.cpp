#include "beauty/beauty_page_model.h"

#include <QPointer>

BeautyPageModel::BeautyPageModel(BeautySettings &settings, BeautyService &beauty, NoticeService &notices)
    : settings_(settings), notices_(notices) {
    connect(&settings_, &BeautySettings::changed, this, &BeautyPageModel::changed);
    async::detach(this, askEngine(beauty), [](const Problem &) {});
}

QCoro::Task<> BeautyPageModel::askEngine(BeautyService &beauty) {
    const QPointer self = this;
    auto asking = beauty.isReady();
    const bool ready = co_await asking;
    if (!self) co_return;
    engineReady_ = ready;
    emit changed();
}

QStringList BeautyPageModel::presetNames() const {
    QStringList names;
    for (const BeautyPreset &preset : settings_.choices().presets())
        names << preset.name;
    return names;
}

int BeautyPageModel::currentPreset() const {
    const QList<BeautyPreset> presets = settings_.choices().presets();
    const auto current = std::find_if(presets.begin(), presets.end(), [this](const BeautyPreset &preset) {
        return preset.id == settings_.choices().activePresetId;
    });
    return current == presets.end() ? -1 : int(current - presets.begin());
}

void BeautyPageModel::choosePreset(int index) {
    const QList<BeautyPreset> presets = settings_.choices().presets();
    if (index < 0 || index >= presets.size()) return;
    save(settings_.applyPreset(presets[index].id), "已应用预设：" + presets[index].name);
}

void BeautyPageModel::setAutoBeauty(bool on) {
    if (on && !hasBeauty(settings_.choices().config)) { // it would change nothing: begin with the booth's own preset
        choosePreset(0);
        return;
    }
    save(settings_.change([on](BeautyChoices &choices) { choices.autoBeauty = on; }));
}

void BeautyPageModel::setPreviewFollow(bool on) {
    save(settings_.change([on](BeautyChoices &choices) { choices.previewFollow = on; }));
}

void BeautyPageModel::save(QCoro::Task<bool> change, const QString &done) {
    const auto tell = [](NoticeService &notices, QCoro::Task<bool> change, QString done) -> QCoro::Task<> {
        const bool saved = co_await change;
        if (!saved)
            notices.problem("美颜设置未能保存，请重试");
        else if (!done.isEmpty())
            notices.success(done);
    };
    async::detach(&notices_, tell(notices_, std::move(change), done),
                  [&notices = notices_](const Problem &problem) { notices.problem(problem.text()); });
}
