#pragma once

#include "base/chain.h"
#include "beauty/beauty_preset.h"
#include "platform/preferences/preferences_store.h"

#include <QJsonArray>
#include <QObject>

// What the operator has chosen for retouching.
struct BeautyChoices {
    bool autoBeauty = false;   // retouch the guests' photos
    bool previewFollow = true; // show it in the live picture
    BeautyConfig config;

    bool autoFilter = false;
    QString filterId = "original"; // no filter
    double filterIntensity = 0.8;
    QMap<QString, FilmEffects> filmEffects; // edited for one film

    QList<BeautyPreset> customPresets;
    QJsonArray damagedPresets; // kept as they are stored, so that saving the others doesn't lose them
    QString activePresetId;    // empty: none

    QList<BeautyPreset> presets() const { return systemPresets() + customPresets; }
    bool operator==(const BeautyChoices &) const = default;
};

// Keeps the choices. What it shows is on the disk: a change counts only when it was saved.
class BeautySettings : public QObject {
    Q_OBJECT

public:
    explicit BeautySettings(PreferencesStore &store) : store_(store) {}

    const BeautyChoices &choices() const { return choices_; }

    QCoro::Task<> load();

    // Saves all that `edit` changes, or nothing of it: then the answer is false and the old choices stand.
    QCoro::Task<bool> change(std::function<void(BeautyChoices &)> edit);
    QCoro::Task<bool> applyPreset(QString id);

signals:
    void changed();

private:
    QCoro::Task<bool> changeNow(std::function<void(BeautyChoices &)> edit);

    PreferencesStore &store_;
    BeautyChoices choices_;
    async::Chain changes_;
};
