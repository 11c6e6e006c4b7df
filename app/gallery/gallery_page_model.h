#pragma once

#include "core/page_handle.h"
#include "gallery/gallery_list.h"
#include "gallery/import_model.h"
#include "gallery/photo_viewer_model.h"
#include "gallery/second_edit_model.h"
#include "gallery/style_edit_model.h"
#include "print_screens/quick_reprint_model.h"

// An event by which the gallery can be narrowed; without an id, all of them.
struct GalleryEvent {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString id MEMBER id)
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(bool active MEMBER isActive)

public:
    QString id, name;
    bool isActive = false;
};

// What the gallery's pages show and do, the operator's as well as the kiosk's.
class GalleryPageModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(GalleryList *list READ list CONSTANT)
    Q_PROPERTY(QList<GalleryEvent> events READ events NOTIFY eventsChanged)
    Q_PROPERTY(bool hasActiveEvent READ hasActiveEvent NOTIFY eventsChanged)
    Q_PROPERTY(QString eventName READ eventName NOTIFY eventChosen) // of the chosen one; empty: all
    Q_PROPERTY(bool refreshing MEMBER isRefreshing_ NOTIFY refreshingChanged)
    Q_PROPERTY(QVariant reprint READ reprintModel CONSTANT) // a QuickReprintModel
    Q_PROPERTY(ImportModel *import READ import CONSTANT)
    Q_PROPERTY(SecondEditModel *edit READ edit CONSTANT)
    Q_PROPERTY(StyleEditModel *styles READ styles CONSTANT)
    Q_PROPERTY(PhotoViewerModel *viewer READ viewer NOTIFY viewerChanged) // while one is open

public:
    struct Services {
        GalleryService &gallery;
        GalleryPrinting &printing;
        EventService &events;
        NoticeService &notices;
        Navigator &navigator;
        ImportModel::Services import;
        SecondEditModel::Services edit;
        AiEffectModel::Services styles;
    };
    explicit GalleryPageModel(const Services &services);

    GalleryList *list() { return &list_; }
    QList<GalleryEvent> events() const;
    bool hasActiveEvent() const { return services_.events.activeEvent(); }
    QString eventName() const;
    QuickReprintModel *reprint() { return &reprint_; }
    QVariant reprintModel() { return QVariant::fromValue(&reprint_); }
    ImportModel *import() { return &import_; }
    SecondEditModel *edit() { return &edit_; }
    StyleEditModel *styles() { return &styles_; }
    PhotoViewerModel *viewer() const { return viewer_.get(); }

    Q_INVOKABLE void refresh();          // reads everything anew
    Q_INVOKABLE void open(int row);      // an import's photos, or the print itself
    Q_INVOKABLE void openGroup(int row); // the photos behind any print
    Q_INVOKABLE void view(int row);
    Q_INVOKABLE void editAgain(int row); // retouches it anew from its originals
    Q_INVOKABLE void closeViewer();
    Q_INVOKABLE void setPrintCount(const QString &path, const QString &typed);
    Q_INVOKABLE void backfill(); // marks photos of the chosen event as printed, as many as its prints
    Q_INVOKABLE void toggleFavourite(const QString &path) { services_.gallery.toggleFavourite(path); }
    Q_INVOKABLE void share(int row);                                       // by a code for the guest's phone
    Q_INVOKABLE void leave();                                              // back to the start page
    Q_INVOKABLE void startSession() { services_.styles.returnToCamera(); } // with the present event's templates

signals:
    void eventsChanged();
    void eventChosen();
    void refreshingChanged();
    void viewerChanged();

private:
    void work(QCoro::Task<> task);
    QCoro::Task<> refreshNow(bool everything);
    QCoro::Task<> setPrintCountNow(QString path, int count);
    QCoro::Task<> backfillNow(QString eventId);

    const Services services_;
    GalleryList list_;
    QuickReprintModel reprint_;
    ImportModel import_;
    SecondEditModel edit_;
    StyleEditModel styles_;
    bool isRefreshing_ = false;
    std::unique_ptr<PhotoViewerModel> viewer_;
};
