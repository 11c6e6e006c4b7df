#pragma once

#include "cloud/core/workspace_albums.h"
#include "cloud/uploads/cloud_upload.h"
#include "core/locale_service.h"
#include "ui/notice_service.h"

#include <QAbstractListModel>
#include <QTemporaryDir>

// One of the store's albums, in the list of them.
struct WorkspaceAlbumRow {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(int photos MEMBER photos)

public:
    QString name;
    int photos = 0;
};

// The store's albums in the cloud: first the list of them, then the photos of one. What fails leaves it as it was.
class WorkspaceAlbumModel : public QAbstractListModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QList<WorkspaceAlbumRow> albums READ albums NOTIFY changed)
    Q_PROPERTY(bool isOpen READ isOpen NOTIFY changed) // one of them
    Q_PROPERTY(QString name READ name NOTIFY changed)
    Q_PROPERTY(int count READ count NOTIFY changed)
    Q_PROPERTY(int chosen READ chosen NOTIFY changed) // so many photos
    Q_PROPERTY(bool loading MEMBER loading_ NOTIFY changed)
    Q_PROPERTY(bool busy MEMBER busy_ NOTIFY changed)

public:
    struct Services {
        VendorApi &api;
        CloudUpload &uploads;
        const LocaleService &locale;
        NoticeService &notices;
    };
    explicit WorkspaceAlbumModel(const Services &services);

    QList<WorkspaceAlbumRow> albums() const;
    bool isOpen() const { return open_.has_value(); }
    QString name() const { return isOpen() ? open_->eventName : QString(); }
    int count() const { return isOpen() ? int(open_->photos.size()) : 0; }
    int chosen() const { return int(chosen_.size()); }

    Q_INVOKABLE void showList();
    Q_INVOKABLE void openAlbum(int album);
    Q_INVOKABLE void tap(int row);
    Q_INVOKABLE void removeChosen();
    Q_INVOKABLE void add(const QStringList &files);
    Q_INVOKABLE void fetch(int row); // the picture of a photo that is seen

    int rowCount(const QModelIndex & = {}) const override { return count(); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

signals:
    void changed();

private:
    QCoro::Task<> loadList();
    QCoro::Task<> load(QString eventId, bool again);
    QCoro::Task<> removeNow(QString eventId, QStringList keys);
    QCoro::Task<> addNow(QString eventId, QStringList files);
    QCoro::Task<> fetchNow(WorkspaceAlbum::Photo photo);
    void fetchNext();

    const Services services_;
    WorkspaceAlbums cloud_;
    QList<WorkspaceAlbum> albums_;
    std::optional<WorkspaceAlbum> open_;
    QSet<QString> chosen_; // keys
    bool loading_ = false, busy_ = false;

    const QTemporaryDir folder_;          // for the pictures
    QHash<QString, QUrl> pictures_;       // by key
    QList<WorkspaceAlbum::Photo> wanted_; // the latest one is the next
    int fetching_ = 0, files_ = 0;
};
