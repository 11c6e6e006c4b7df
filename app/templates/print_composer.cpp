/*
 * Turns photos and a template into a finished print. The steps build on each other: the photo
 * number is settled first, because the photo's code and the number text contain it, then the
 * template is composed, and last the number is embedded in the finished file. Before composing,
 * each visible code must have an address, or the print fails with a message.
 */
#include "templates/print_composer.h"

#include "photos/photo_number_mark.h"

#include <QScopeGuard>
#include <QUrlQuery>
#include <algorithm>

namespace {

// They can never be resolved.
const char *const placeholderEventCode = "https://album.invalid/activity";
const char *const placeholderPhotoCode = "https://album.invalid/photo";

// Replaces items that the address already has under these keys and keeps its others. Values are
// encoded beforehand, since QUrlQuery leaves a plus sign alone and servers often read it as a
// space: "a+b&c" goes in as "a%2Bb%26c".
QString withQuery(QUrl address, const QList<std::pair<QString, QString>> &items) {
    QUrlQuery query(address);
    for (const auto &[key, value] : items) {
        query.removeAllQueryItems(key);
        query.addQueryItem(key, QUrl::toPercentEncoding(value));
    }
    address.setQuery(query);
    return address.toString(QUrl::FullyEncoded);
}

template <class Test>
bool anyVisible(const Template &design, Test test) {
    return std::any_of(design.elements.begin(), design.elements.end(),
                       [&](const TemplateElement &e) { return e.visible && test(e); });
}

// Two booths at one event may give the same number. A delivery's batch has up to 68 characters, of which so many tell
// it from all others: the code stays coarse enough for a small print. Without a number it leads to the guest's photos.
QString photoCodeAddress(const QUrl &album, const std::optional<PhotoNumber> &number, const BatchId &batch) {
    QList<std::pair<QString, QString>> items;
    if (number) items << std::pair("photoNumber", number->number);
    if (!batch.isEmpty()) items << std::pair("session", batch.left(16));
    return album.isEmpty() || items.isEmpty() ? QString() : withQuery(album, items);
}

bool isPhotoCode(const TemplateElement &e) { return e.type == ElementType::Qr && e.qrContent == QrContent::Photo; }

void setPhotoNumber(Template &design, const std::optional<PhotoNumber> &number, const QString &example) {
    const QString text = number && !number->number.isEmpty() ? number->number : example;
    for (TemplateElement &element : design.elements)
        if (element.type == ElementType::Text && element.isPhotoNumber) element.text = text;
}

} // namespace

QString eventCodeAddress(const QUrl &album, const QString &templateId) {
    // Asking for the host also turns down an address that has a path but names no server.
    if (album.host().isEmpty() || templateId.isEmpty()) return {};
    return withQuery(album, {{"guestUpload", "1"}, {"templateId", templateId}, {"printCount", "1"}});
}

QCoro::Task<QByteArray> PrintComposer::composeWithCodes(Template design, QList<QByteArray> photos,
                                                        PrintOptions options) {
    ++running_;
    // The guard lives in the coroutine's frame, so the count also falls when a step throws;
    // otherwise isBusy() would stay true for good.
    const auto end = qScopeGuard([this] { --running_; });
    const std::optional<PhotoNumber> number = co_await numberFor(design, photos, options);
    const QMap<QString, QString> qrContents = qrContentsFor(design, photos, options, number);
    // For a real print the example is empty, so a missing number leaves the text blank. Without
    // photos or in a preview it is "0001" if numbers are reserved, else the waiting text.
    const bool isExample = options.previewMode || photos.isEmpty(); // a guest's photos never get a wrong number
    setPhotoNumber(design, number, !isExample ? "" : options.reserveNumber ? "0001" : "待打印");

    const Composition composition{.design = design,
                                  .photos = photos,
                                  .imageOverrides = options.imageOverrides,
                                  .framings = options.framings,
                                  .qrContents = qrContents,
                                  .layerOrder = options.layerOrder};
    const QByteArray print = co_await compose_.composeWithTemplate(composition);
    co_return number ? embedPhotoNumber(*number, print) : print;
}

QCoro::Task<std::optional<PhotoNumber>> PrintComposer::numberFor(Template design, QList<QByteArray> photos,
                                                                 PrintOptions options) {
    // A given number wins even in preview mode; the conditions below only decide about reserving a
    // new one.
    if (options.givenNumber) co_return options.givenNumber;
    if (options.previewMode || !options.reserveNumber || photos.isEmpty()) co_return std::nullopt;
    // Hidden elements don't ask for a number, but a source tag does, even if the template shows
    // neither number nor code.
    const bool needed = !options.sourceTag.isEmpty() || anyVisible(design, isPhotoCode) ||
                        anyVisible(design, [](const TemplateElement &e) { return e.isPhotoNumber; });
    if (!needed) co_return std::nullopt;
    const PhotoNumber number = co_await reserveNumber_(photos.first(), options.eventId, options.sourceTag);
    co_return number;
}

QMap<QString, QString> PrintComposer::qrContentsFor(const Template &design, const QList<QByteArray> &photos,
                                                    const PrintOptions &options,
                                                    const std::optional<PhotoNumber> &number) const {
    // Without a visible code, neither the album's address nor the photo's number is looked up.
    if (!hasVisibleQr(design)) return {};
    const QUrl album = options.eventId.isEmpty() ? QUrl() : albumAddress_(options.eventId);
    // If no number was given or reserved, the one that the first photo may already carry serves
    // for its code.
    const auto known = number || photos.isEmpty() ? number : readPhotoNumber(photos.first());

    // An address in the options replaces the album's even if it is empty; outside a preview, a
    // visible code of that kind then throws below.
    QString eventCode = options.eventCodeAddress.value_or(eventCodeAddress(album, design.id));
    QString photoCode = options.photoCodeAddress.value_or(photoCodeAddress(album, known, options.batch));
    if (options.previewMode && eventCode.isEmpty()) eventCode = placeholderEventCode;
    if (options.previewMode && photoCode.isEmpty()) photoCode = placeholderPhotoCode;

    QMap<QString, QString> contents;
    for (const TemplateElement &element : design.elements) {
        if (!element.visible || element.type != ElementType::Qr) continue;
        const bool ofEvent = element.qrContent == QrContent::Event;
        const QString &code = ofEvent ? eventCode : photoCode;
        // Tested per element, so a template with only the event's code prints even if the photo
        // has no address.
        if (code.isEmpty())
            throw Problem(QString("无法生成%1：请先连接云相册并确保当前活动或照片编号有效")
                              .arg(ofEvent ? "活动总二维码" : "单张照片二维码"));
        contents[element.id] = code;
    }
    return contents;
}
