/*
 * Holds what the page of one print shows: value types for tiles and their sections, and the model
 * that fills them once and opens a viewer over the same files. The sections arrive with loaded(),
 * the viewer comes and goes with viewerChanged(). Tiles point into the viewer's list by index, so
 * sections_ and photos_ must be filled together.
 */
#pragma once

#include "core/page_handle.h"
#include "gallery/gallery_service.h"
#include "gallery/photo_viewer_model.h"
#include "gallery/style_edit_model.h"
#include "photos/photo_search.h"

// A file of the group, as its tile shows it.
struct GroupPhoto {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QUrl picture MEMBER picture)
    Q_PROPERTY(QString file MEMBER file) // an animation, which plays
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(int place MEMBER place) // in the viewer

public:
    QUrl picture;
    // The file stays empty for a still picture.
    QString file, name;
    int place = 0;
    bool operator==(const GroupPhoto &) const = default;
};

// All files of one kind.
struct GroupSection {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString key MEMBER key) // of its texts
    Q_PROPERTY(QString icon MEMBER icon)
    Q_PROPERTY(bool large MEMBER isLarge)
    Q_PROPERTY(QList<GroupPhoto> photos MEMBER photos)

public:
    QString key, icon;
    bool isLarge = false; // a finished print
    QList<GroupPhoto> photos;
    bool operator==(const GroupSection &) const = default;
};

// What PhotoGroupPage shows: a print with the photos behind it.
class PhotoGroupModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString time READ time CONSTANT)
    Q_PROPERTY(QString event READ event CONSTANT)
    Q_PROPERTY(QList<GroupSection> sections MEMBER sections_ NOTIFY loaded)
    Q_PROPERTY(bool loading MEMBER isLoading_ NOTIFY loaded)
    Q_PROPERTY(PhotoViewerModel *viewer READ viewer NOTIFY viewerChanged) // while one is open
    Q_PROPERTY(StyleEditModel *styles READ styles CONSTANT)
    Q_PROPERTY(bool styleable READ isStyleable NOTIFY loaded)

public:
    // The services and the page are kept by reference and must outlive the model.
    PhotoGroupModel(GalleryService &gallery, EventService &events, EventFolders &folders, GalleryPrinting &printing,
                    const AiEffectModel::Services &styles, PageHandle &page);

    QString time() const;
    QString event() const;
    // Null before view() and again after closeViewer(); the model keeps the ownership.
    PhotoViewerModel *viewer() const { return viewer_.get(); }

    Q_INVOKABLE void view(int place);
    Q_INVOKABLE void closeViewer();
    StyleEditModel *styles() { return &styles_; }
    // Asks about the page's print, not about a single file of the group.
    bool isStyleable() const { return styles_.canEdit(print_); }
    // Starts from the print itself, whereas the viewer starts from the photo it shows.
    Q_INVOKABLE void style() { styles_.start(print_, print_.path()); }
    Q_INVOKABLE void close() { page_.close(); }

signals:
    void loaded();
    void viewerChanged();

private:
    QCoro::Task<> load();
    void show(QList<FoundPhoto> photos);

    GalleryService &gallery_;
    EventService &events_;
    EventFolders &folders_;
    GalleryPrinting &printing_;
    PageHandle &page_;
    // A copy, so changes to the gallery's list don't reach it; empty if the page's path was not
    // found.
    GalleryItem print_;
    GalleryItems photos_; // as the viewer shows them
    QList<GroupSection> sections_;
    // True until show() has filled the sections, so that a page still searching differs from one
    // that found nothing.
    bool isLoading_ = true;
    std::unique_ptr<PhotoViewerModel> viewer_;
    StyleEditModel styles_;
};
