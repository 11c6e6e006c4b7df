#pragma once

#include "beauty/filter_tab_model.h"
#include "beauty/large_photo.h"
#include "beauty/page_preview.h"
#include "core/page_handle.h"

// What BeautyPage shows and does. Opened on one photo, it edits settings of its own and closes with them; otherwise the
// booth's own, which hold for the next guest.
class BeautyPageModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool forOnePhoto READ isForOnePhoto CONSTANT)
    Q_PROPERTY(QString photoFolder READ photoFolder NOTIFY folderFound) // where people look for photos first
    Q_PROPERTY(bool ownPhoto READ hasOwnPhoto NOTIFY photoChanged)      // else the sample is shown
    Q_PROPERTY(PagePreview *preview READ preview CONSTANT)
    Q_PROPERTY(LargePhoto *large READ large CONSTANT)
    Q_PROPERTY(FilterTabModel *filters READ filters CONSTANT)

    Q_PROPERTY(QStringList presetNames READ presetNames NOTIFY changed)
    Q_PROPERTY(int systemPresets READ systemPresetCount CONSTANT)   // they come first, and have names in every language
    Q_PROPERTY(int currentPreset READ currentPreset NOTIFY changed) // the first one while none has been chosen
    Q_PROPERTY(bool ownPreset READ isOwnPreset NOTIFY changed)      // the operator's, which can be overwritten
    Q_PROPERTY(bool autoBeauty READ autoBeauty NOTIFY changed)
    Q_PROPERTY(bool autoFilter READ autoFilter NOTIFY changed)
    Q_PROPERTY(bool previewFollow READ previewFollow NOTIFY changed)

    Q_PROPERTY(QVariantMap places READ places NOTIFY changed) // of the sliders, by key
    Q_PROPERTY(QVariantMap counts READ counts NOTIFY changed) // what is changed, by section
    Q_PROPERTY(bool keepMoles READ keepMoles NOTIFY changed)

public:
    struct Place {
        QString sample;                                    // a portrait that comes with the booth
        std::function<QCoro::Task<QString>()> photoFolder; // of the running event
        QString photo = {};                                // to edit this one
    };
    struct Services {
        BeautySettings &settings;
        BeautyService &beauty;
        NoticeService &notices;
        const LocaleService &locale;
        Navigator &navigator;
    };
    BeautyPageModel(const Services &services, PageHandle &page, const Place &place);

    bool isForOnePhoto() const { return own_ != nullptr; }
    QString photoFolder() const { return photoFolder_; }
    bool hasOwnPhoto() const { return hasOwnPhoto_; }
    PagePreview *preview() { return &preview_; }
    LargePhoto *large() { return &large_; }
    FilterTabModel *filters() { return &filters_; }

    QStringList presetNames() const;
    static int systemPresetCount() { return int(systemPresets().size()); }
    int currentPreset() const;
    bool isOwnPreset() const;
    bool autoBeauty() const { return choices().autoBeauty; }
    bool autoFilter() const { return choices().autoFilter; }
    bool previewFollow() const { return choices().previewFollow; }
    QVariantMap places() const;
    QVariantMap counts() const;
    bool keepMoles() const { return choices().config.keepMoles; }

    Q_INVOKABLE void choosePhoto(const QString &file);
    Q_INVOKABLE void showSample();

    // The sliders of a section: key, neutral, bipolar and hint.
    Q_INVOKABLE static QVariantList parameters(const QString &section);
    Q_INVOKABLE void setPlace(const QString &key, double place);
    Q_INVOKABLE void setKeepMoles(bool keep);
    Q_INVOKABLE void resetSection(const QString &section);
    Q_INVOKABLE void restoreDefaults();
    Q_INVOKABLE bool isOpen(const QString &section) const;
    Q_INVOKABLE void setOpen(const QString &section, bool open) { open_[section] = open; }

    Q_INVOKABLE void choosePreset(int index);
    Q_INVOKABLE void setAutoBeauty(bool on);
    Q_INVOKABLE void setAutoFilter(bool on);
    Q_INVOKABLE void setPreviewFollow(bool on);
    Q_INVOKABLE void saveAsPreset(const QString &name);
    Q_INVOKABLE void overwritePreset();
    Q_INVOKABLE void usePreset();
    Q_INVOKABLE void finish(); // closes with the settings for this photo
    Q_INVOKABLE void cancel() { page_.close(); }

signals:
    void changed();
    void photoChanged();
    void folderFound();

private:
    const BeautyChoices &choices() const { return settings_.choices(); }
    static QCoro::Task<> show(QPointer<BeautyPageModel> self, QString file, bool isOwn);
    static QCoro::Task<> findFolder(QPointer<BeautyPageModel> self);
    void loadSample();
    void choose(const QString &file, const QString &done);
    void edit(const std::function<void(BeautyConfig &)> &change);
    void save(QCoro::Task<bool> change, const QString &done = {});

    const std::unique_ptr<BeautySettings> own_; // for one photo only
    BeautySettings &settings_;
    NoticeService &notices_;
    const LocaleService &locale_;
    Navigator &navigator_;
    PageHandle &page_;
    const Place place_;
    QString photoFolder_;
    bool hasOwnPhoto_ = false;
    int photoRequest_ = 0;
    QMap<QString, bool> open_{{"preset", true}, {"smoothing", true}};
    PagePreview preview_;
    LargePhoto large_;
    FilterTabModel filters_;
};
