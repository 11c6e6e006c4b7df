#pragma once

#include "base/chain.h"
#include "beauty/beauty_preset.h"
#include "beauty/photo_look.h"
#include "platform/preferences/preferences_store.h"

#include <QJsonArray>
#include <QTimer>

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
    PhotoLook look() const { return {.retouch = autoBeauty ? config : BeautyConfig()}; } // of the guests' photos
    bool operator==(const BeautyChoices &) const = default;
};

// Keeps the choices.
class BeautySettings : public QObject {
    Q_OBJECT

public:
    explicit BeautySettings(PreferencesStore &store);
    explicit BeautySettings(BeautyChoices choices); // for a temporary page: they are never saved

    const BeautyChoices &choices() const { return choices_; }

    QCoro::Task<> load();

    // Saves all that `edit` changes, or nothing of it: then the answer is false and the old choices stand.
    using Edit = std::function<void(BeautyChoices &)>;
    QCoro::Task<bool> change(Edit edit);
    QCoro::Task<bool> applyPreset(QString id);

    // For sliders: shown at once, and saved when they have rested for half a second.
    void adjust(const Edit &edit);
    QCoro::Task<> saveAdjusted(); // now

signals:
    void changed();

private:
    QCoro::Task<bool> changeNow(Edit edit);
    QCoro::Task<> saveAdjustedNow();
    QCoro::Task<bool> write(BeautyChoices choices);

    PreferencesStore *store_ = nullptr;
    BeautyChoices choices_, stored_;
    async::Chain changes_;
    QTimer rest_;
};
