#pragma once

#include "base/chain.h"
#include "base/single_flight.h"
#include "templates/template_library.h"
#include "templates/template_preview.h"

#include <QObject>

// The booth's templates and their pictures, and the only one who writes them. What it shows is on the disk: a change
// that could not be saved throws, with a message for the operator, and leaves everything as it was.
class TemplateService : public QObject {
    Q_OBJECT

public:
    // `pictureFolder` holds the pictures of the library.
    TemplateService(PreferencesStore &store, const QString &pictureFolder) : store_(store), files_(pictureFolder) {}

    // Everybody who asks meanwhile waits for the same reading. Never fails: the log tells, the next call tries anew,
    // and until one succeeds nothing can be changed.
    QCoro::Task<> ensureLoaded();

    const QList<Template> &templates() const { return library_.templates; }
    const QList<TemplateAsset> &assets() const { return library_.assets; }
    const QStringList &series() const { return library_.series; }
    const QMap<QString, QStringList> &groups() const { return library_.groups; }
    const QMap<QString, int> &cloudVersions() const { return library_.cloudVersions; }

    const Template *findTemplate(const QString &id) const;
    const TemplateAsset *findAsset(const QString &id) const;

    // What others need to draw a template: the library's pictures for it, and all in one for TemplateRenderer.
    AssetSource assetsOf(const Template &design) const;
    TemplatePreview previewOf(const Template &design) const { return {design, assetsOf(design), smallPictures_}; }

    // Those of an event's templates that can show a code.
    QList<Template> qrTemplatesOfEvent(const QStringList &eventTemplateIds) const;

    QCoro::Task<> saveTemplateWithAsset(Template design, TemplateAsset asset); // two new ones: both or neither

    // Any other change of the library: all that `edit` does is saved, or nothing.
    QCoro::Task<> change(std::function<void(TemplateLibrary &)> edit);

signals:
    void changed();
    void damageFound(); // some templates or pictures can't be read; they are kept for the maker's help

private:
    QCoro::Task<> loadNow();
    QCoro::Task<> readStore();
    QCoro::Task<> changeNow(std::function<void(TemplateLibrary &)> edit);

    PreferencesStore &store_;
    const AssetFiles files_;
    TemplateLibrary library_;
    const std::shared_ptr<PictureCache> smallPictures_ = std::make_shared<PictureCache>(64);
    async::Chain changes_; // two changes at once would each save a library without the other
    SingleFlight<void> loading_;
    bool loaded_ = false;
};
