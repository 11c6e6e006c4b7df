#pragma once

#include <QDateTime>
#include <QSet>
#include <array>
#include <optional>

// How photos, their folders and their batches are called. The folders are made for people with a file manager.

enum class PhotoKind { Original, Beauty, Composed, AiComposed, AiStyle, Gif, Videos };

inline constexpr std::array allPhotoKinds{PhotoKind::Original,   PhotoKind::Beauty,  PhotoKind::Composed,
                                          PhotoKind::AiComposed, PhotoKind::AiStyle, PhotoKind::Gif,
                                          PhotoKind::Videos};

QString photoKindKey(PhotoKind kind);   // "original": in records, settings and uploads
QString photoKindLabel(PhotoKind kind); // "原图": the folder's name
std::optional<PhotoKind> photoKindFromKey(const QString &key);
int photoUploadRank(PhotoKind kind); // lower goes first

// The photos of one guest session (20240815_101010), or of one import or delivery ("pho_" and 32 or 64 hex digits).
using BatchId = QString;

BatchId batchIdOf(const QDateTime &start);

// The booths of a store, by their machines' ids, as far as they know of each other.
struct StoreBooths {
    QString own;
    QSet<QString> others;
};
// In the cloud, all of them keep their guests' photos under these ids. So each second is one booth's only: of two that
// know each other it is never both's, whomever else they know.
bool isOwnSecond(const BatchId &batch, const StoreBooths &booths);

bool isBatchId(const QString &text);         // safe as a file name; what comes from outside must pass it
bool isBatchFolderName(const QString &name); // one of the two forms above and nothing else
std::optional<QDateTime> batchTime(const BatchId &batch);
QString batchLabel(const BatchId &batch); // "2024-08-15 10:10", or the id if it tells no time

QString sha256Hex(const QString &text);
QString photoIdFor(const QString &key); // "pho_" and 32 hex digits

// P2713-第2张-效果_0123456789abcdef.jpg: the name of a photo that has a number.
struct PhotoName {
    QString number;
    int sheet = 1;
    QString effect;    // made by effectCode()
    QString extension; // with its dot

    bool operator==(const PhotoName &) const = default;
    QString text() const;
    static std::optional<PhotoName> parse(const QString &fileName);
};

// How guests and the cloud know the photo. It tells the photo's place in its batch once more, as it always did.
QString publishedName(const QString &fileName);

QString effectCode(const QString &variant); // 16 hex digits; empty for no variant

// Where no number could be given, a photo still gets a name of its own: 20240815_101010_original_01.jpg
QString nameWithoutNumber(const BatchId &batch, PhotoKind kind, int index, const QString &variant,
                          const QString &extension);

// Batch and place in it, as far as the name of an unnumbered photo tells them.
std::optional<BatchId> batchInFileName(const QString &fileName);
std::optional<int> originalIndexInFileName(const QString &fileName, const BatchId &batch);

bool isPhotoExtension(const QString &extension); // of a still picture, with its dot
