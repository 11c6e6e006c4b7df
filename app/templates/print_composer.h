#pragma once

#include "photos/photo_names.h"
#include "photos/photo_number.h"
#include "templates/template_compose.h"

#include <QUrl>

struct PrintOptions {
    QString eventId = {};
    BatchId batch = {};                          // the guest's, so that the print's code finds no other one's photo
    QString sourceTag = {};                      // names the photos' origin when a number is reserved
    bool reserveNumber = true;                   // when the template or the caller needs one
    std::optional<PhotoNumber> givenNumber = {}; // reserved before
    std::optional<QString> eventCodeAddress = {}, photoCodeAddress = {}; // instead of the album's
    bool previewMode = false;                      // codes may lead nowhere, and no number is reserved
    QMap<QString, QByteArray> imageOverrides = {}; // a slot's own photo, by element id
    QMap<int, PhotoFraming> framings = {};         // by the photo's position
    ImportTemplateLayer layerOrder = ImportTemplateLayer::Original;
};

// The one way from photos and a template to a print: with its codes, and with its number printed and inside the file.
class PrintComposer {
public:
    // The number that the first photo has or gets.
    using ReserveNumber = std::function<QCoro::Task<PhotoNumber>(QByteArray photo, QString eventId, QString sourceTag)>;
    // Where guests find an event's album; empty if it has none.
    using AlbumAddress = std::function<QUrl(const QString &eventId)>;

    PrintComposer(TemplateCompose &compose, ReserveNumber reserveNumber, AlbumAddress albumAddress)
        : compose_(compose), reserveNumber_(std::move(reserveNumber)), albumAddress_(std::move(albumAddress)) {}

    // A JPEG at print resolution. Throws with a message for the operator, such as for a code that would lead nowhere.
    QCoro::Task<QByteArray> composeWithCodes(Template design, QList<QByteArray> photos, PrintOptions options = {});

    // While the guest is still shooting, so that the print finds the template's pictures decoded. Never fails.
    QCoro::Task<> prepare(Template design) { return compose_.prewarmTemplateAssets(design); }

    // Live pictures leave the cores to a running composition.
    bool isBusy() const { return running_ > 0; }
    int running() const { return running_; }

private:
    QCoro::Task<std::optional<PhotoNumber>> numberFor(Template design, QList<QByteArray> photos, PrintOptions options);
    QMap<QString, QString> qrContentsFor(const Template &design, const QList<QByteArray> &photos,
                                         const PrintOptions &options, const std::optional<PhotoNumber> &number) const;

    TemplateCompose &compose_;
    ReserveNumber reserveNumber_;
    AlbumAddress albumAddress_;
    int running_ = 0;
};

// The album's address with a guest's invitation to upload photos for one print on this template.
QString eventCodeAddress(const QUrl &album, const QString &templateId);
