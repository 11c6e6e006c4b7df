#pragma once

#include "cloud/album/cloud_album.h"
#include "cloud/album_summaries.h"
#include "cloud/codes/event_code_print_model.h"
#include "cloud/core/album_links.h"
#include "cloud/uploads/live_page.h"
#include "core/locale_service.h"
#include "core/navigator.h"

#include <QImage>

// Over any page: the code that leads guests to an event's photos, or to those of one session. While it is shown it
// follows the booth's addresses. Guests who have gone leave none behind.
class AlbumQrModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool shown READ isShown NOTIFY changed)
    Q_PROPERTY(bool forGuests READ isForGuests NOTIFY changed)
    Q_PROPERTY(bool ofEvent READ isOfEvent NOTIFY changed)
    Q_PROPERTY(QString title READ title NOTIFY changed)
    Q_PROPERTY(QString subtitle READ subtitle NOTIFY changed)
    Q_PROPERTY(QString hint READ hint NOTIFY changed)
    Q_PROPERTY(QList<AlbumAddressOption> options READ options NOTIFY changed)
    Q_PROPERTY(int selected READ selected WRITE select NOTIFY changed)
    Q_PROPERTY(QVariant code READ code NOTIFY changed)         // of the selected address
    Q_PROPERTY(bool lasting READ isLasting NOTIFY changed)     // the selected address may lie on tables for days
    Q_PROPERTY(bool preparing READ isPreparing NOTIFY changed) // a public address is on its way
    Q_PROPERTY(EventCodePrintModel *card READ card NOTIFY cardChanged) // while one is being printed

public:
    struct Services {
        EventCodePrintModel::Services printing;
        CloudAlbum &album;
        CloudUpload &uploads;
        const LivePage &live;
        const AlbumLinks &links;
        const EventService &events;
        const Navigator &navigator;
        std::function<bool()> isForGuests;         // the page in front
        const std::chrono::milliseconds &patience; // with guests who look at a code, or have gone
        std::function<void(const QString &cue)> say = [](const QString &) {};
    };
    explicit AlbumQrModel(const Services &services);

    // They end when it is closed, or at once if there is nothing to lead to: then somebody has been told why.
    QCoro::Task<> showEvent(QString eventId) { return show(eventId, {}); }
    QCoro::Task<> showSession(QString eventId, BatchId batch) { return show(eventId, batch); }
    QCoro::Task<> showVideo(QString eventId, BatchId batch) { return show(eventId, batch, true); } // of that session

    bool isShown() const { return isShown_; }
    bool isAlbumRunning() const { return services_.album.isRunning(); }
    bool isForGuests() const { return services_.isForGuests(); }
    bool isOfEvent() const { return batch_.isEmpty(); }
    QString title() const;
    QString subtitle() const;
    QString hint() const;
    const QList<AlbumAddressOption> &options() const { return options_; }
    int selected() const { return selected_; }
    void select(int option);
    QVariant code() const { return code_; }
    bool isLasting() const { return options_.value(selected_).way == "cloud"; }
    bool isPreparing() const;
    EventCodePrintModel *card() const { return card_.get(); }

    Q_INVOKABLE void copyAddress();
    Q_INVOKABLE void saveCode(); // as a picture for cards on the tables
    Q_INVOKABLE void openCard();
    Q_INVOKABLE void closeCard();
    Q_INVOKABLE void searchNetwork() { services_.album.searchNetwork(); }
    Q_INVOKABLE void close();

signals:
    void changed();
    void cardChanged();
    void closed();

private:
    QCoro::Task<> show(QString eventId, BatchId batch, bool isVideo = false);
    void tellNone();
    void update();
    QCoro::Task<> countPhotos();
    QUrl cloudAddress() const;
    QString text(const QString &key, const QVariantMap &values = {}) const {
        return services_.printing.desk.text(key, values);
    }
    bool hasCloud() const { return !options_.isEmpty() && options_.first().way == "cloud"; }

    const Services services_;
    QString eventId_; // empty for some old sessions
    BatchId batch_;   // empty: the whole event
    bool isVideo_ = false;
    int photos_ = 0; // of the session, as far as they are counted
    bool isShown_ = false;
    int page_ = 0; // over which it is shown
    QList<AlbumAddressOption> options_;
    int selected_ = 0;
    QString chosen_; // the address that somebody has tapped; more may come before it
    QString drawn_;  // what the code says
    QImage code_;
    std::unique_ptr<EventCodePrintModel> card_;
    QTimer patience_;
};
