#pragma once

#include "base/chain.h"
#include "beauty/beauty_preset.h"
#include "beauty/photo_look.h"
#include "looks/filter_service.h"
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
    void use(const BeautyPreset &preset);
    BeautyPreset preset() const; // all that a preset holds, as it is now
    bool hasFilter() const { return autoFilter && filterId != noFilter; }
    bool operator==(const BeautyChoices &) const = default;
};

// Keeps the choices, and tells how photos look by them.
class BeautySettings : public QObject {
    Q_OBJECT

public:
    BeautySettings(PreferencesStore &store, FilterService &filters);
    BeautySettings(BeautyChoices choices, FilterService &filters); // for a temporary page: they are never saved

    const BeautyChoices &choices() const { return choices_; }
    FilterService &filters() const { return filters_; }

    PhotoLook look() const { return lookOf(choices_); } // of the guests' photos
    PhotoLook lookOf(const BeautyChoices &choices) const;

    // What a page for one photo closes with, so that another room can give the photo this look.
    QVariantMap snapshot() const { return toJson(choices_.preset()).toVariantMap(); }
    QCoro::Task<PhotoLook> lookOf(QVariantMap snapshot) const; // throws if it is none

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
    void readTable();
    void tellChange();
    QCoro::Task<bool> changeNow(Edit edit);
    QCoro::Task<> saveAdjustedNow();
    QCoro::Task<bool> write(BeautyChoices choices);

    PreferencesStore *store_ = nullptr;
    FilterService &filters_;
    BeautyChoices choices_, stored_;
    async::Chain changes_;
    QTimer rest_;
};
