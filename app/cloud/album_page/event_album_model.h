#pragma once

#include "cloud/album/cloud_album.h"
#include "cloud/uploads/cloud_upload.h"
#include "core/locale_service.h"
#include "photos/composite_store.h"
#include "printing/printer_service.h"
#include "ui/notice_service.h"
#include "ui/steady_rows.h"

// The files that one event shares from this booth, for the operator to add to and to take away from; the phones that
// have a photo keep it. They are read when it opens, on request and after each change here.
class EventAlbumModel : public SteadyRows {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the album's page")
    Q_PROPERTY(QString name MEMBER name_ CONSTANT)
    Q_PROPERTY(int count READ count NOTIFY changed)
    Q_PROPERTY(int chosen READ chosen NOTIFY changed) // so many
    Q_PROPERTY(bool loading MEMBER loading_ NOTIFY changed)
    Q_PROPERTY(bool busy MEMBER busy_ NOTIFY changed)

public:
    struct Services {
        CloudAlbum &album;
        EventFolders &folders;
        CompositeStore &composites;
        PrinterService &printing;
        const EventService &events;
        CloudUpload &uploads;
        const LocaleService &locale;
        NoticeService &notices;
    };
    EventAlbumModel(const Services &services, const AlbumEvent &event, const QString &name);

    int count() const { return int(items_.size()); }
    int chosen() const { return int(chosen_.size()); }

    Q_INVOKABLE void refresh();
    Q_INVOKABLE void tap(int row);
    Q_INVOKABLE void removeChosen();
    Q_INVOKABLE void add(const QStringList &files);

    int rowCount(const QModelIndex & = {}) const override { return count(); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

signals:
    void changed();

private:
    struct Item {
        QString path, name;
        PhotoKind kind = PhotoKind::Composed;
        QUrl thumbnail; // another one when the file has changed
        bool operator==(const Item &) const = default;
    };
    static QList<Item> read(const AlbumEvent &event);
    const AlbumEvent *event() const; // as the album has it now
    QCoro::Task<> show();
    QCoro::Task<> readAnew(); // looks at the disks
    QCoro::Task<> removeNow(QList<FoundPhoto> photos);
    QCoro::Task<> addNow(QStringList files);
    void tell(const QString &key, int count);

    const Services services_;
    const EventManifest manifest_;
    const QString key_, name_;
    QList<Item> items_;
    QSet<QString> chosen_; // paths
    bool loading_ = true, busy_ = false;
    int reading_ = 0; // the latest one wins
};
