#pragma once

#include "cloud/album_page/event_album_model.h"
#include "cloud/blessings/blessing_card_model.h"
#include "cloud/blessings/blessing_codes_model.h"
#include "cloud/codes/album_qr_model.h"
#include "cloud/page_work.h"
#include "cloud/vendor_cloud/vendor_cloud_model.h"
#include "events/event_of_today.h"

// An event on the album's page.
struct SharedEvent {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString time MEMBER time)
    Q_PROPERTY(int photos MEMBER photos)
    Q_PROPERTY(EventUploadSummary upload MEMBER upload)

public:
    QString name, time;
    int photos = 0;
    EventUploadSummary upload;
    AlbumEvent event;
};

// What a phone has fetched.
struct ShownVisit {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString client MEMBER client)
    Q_PROPERTY(QString time MEMBER time)
    Q_PROPERTY(QString text MEMBER text)

public:
    QString client, time, text;
};

// The page from which the operator runs the booth's own album.
class CloudAlbumServiceModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool running READ isRunning NOTIFY changed)
    Q_PROPERTY(bool busy MEMBER busy_ NOTIFY changed)
    Q_PROPERTY(QVariant code READ code NOTIFY changed)
    Q_PROPERTY(QStringList links MEMBER links_ NOTIFY changed) // the one of the code comes first
    Q_PROPERTY(int port READ port NOTIFY changed)
    Q_PROPERTY(bool startsItself READ startsItself NOTIFY changed)
    Q_PROPERTY(bool isPublic READ isPublic NOTIFY changed)
    Q_PROPERTY(QString tunnel READ tunnel NOTIFY changed) // "off", "opening", "on" or "error"
    Q_PROPERTY(QString tunnelMessage READ tunnelMessage NOTIFY changed)
    Q_PROPERTY(bool hasTunnelProgram READ hasTunnelProgram NOTIFY changed)
    Q_PROPERTY(QString publicUrl READ publicUrl NOTIFY changed) // of the present event; empty without one
    Q_PROPERTY(bool sharesOriginals READ sharesOriginals NOTIFY changed)
    Q_PROPERTY(QList<SharedEvent> events READ events NOTIFY eventsChanged) // the newest 20
    Q_PROPERTY(int eventCount READ eventCount NOTIFY eventsChanged)
    Q_PROPERTY(int photoCount MEMBER photoCount_ NOTIFY eventsChanged)
    Q_PROPERTY(QList<ShownVisit> visits READ visits NOTIFY changed)
    Q_PROPERTY(VendorCloudModel *cloud READ cloud CONSTANT)
    Q_PROPERTY(EventAlbumModel *album READ album NOTIFY albumChanged) // while one is open
    Q_PROPERTY(BlessingCardModel *blessings READ blessings CONSTANT)
    Q_PROPERTY(BlessingCodesModel *blessingCode READ blessingCode NOTIFY blessingCodeChanged) // while one is open

public:
    struct Services {
        VendorCloudModel::Services cloud;
        CloudAlbum &album;
        EventFolders &folders;
        EventOfToday &today;
        CompositeStore &composites;
        PrinterService &printing;
        AlbumQrModel &codes;
        BlessingVideos &blessings;
        std::function<void(const QString &cue)> say = [](const QString &) {};
    };
    explicit CloudAlbumServiceModel(const Services &services);

    bool isRunning() const { return services_.album.isRunning(); }
    QVariant code() const { return code_; }
    int port() const { return int(settings().cloudPort); }
    bool startsItself() const { return settings().cloudAutoStart; }
    bool isPublic() const { return settings().cloudPublic; }
    QString tunnel() const;
    QString tunnelMessage() const;
    bool hasTunnelProgram() const { return services_.album.hasTunnelProgram(); }
    QString publicUrl() const;
    bool sharesOriginals() const { return settings().cloudShareOriginals; }
    const QList<SharedEvent> &events() const { return events_; }
    int eventCount() const { return int(services_.album.events().size()); }
    QList<ShownVisit> visits() const;
    VendorCloudModel *cloud() { return &cloud_; }
    EventAlbumModel *album() const { return album_.get(); }
    BlessingCardModel *blessings() { return &blessings_; }
    BlessingCodesModel *blessingCode() const { return blessingCode_.get(); }

    Q_INVOKABLE void switchRunning();
    Q_INVOKABLE void refresh();
    Q_INVOKABLE void choosePort(int port);
    Q_INVOKABLE void switchStartsItself(bool on);
    Q_INVOKABLE void switchPublic(bool on); // also once more, after it has failed
    Q_INVOKABLE void switchOriginals(bool on);
    Q_INVOKABLE void copy(const QString &link);
    Q_INVOKABLE void open(const QString &link);
    Q_INVOKABLE void showCode(const SharedEvent &shown);
    Q_INVOKABLE void openAlbum(const SharedEvent &shown);
    Q_INVOKABLE void closeAlbum();
    Q_INVOKABLE void openBlessingCode(const SharedEvent &shown);
    Q_INVOKABLE void closeBlessingCode();
    Q_INVOKABLE void back() { services_.cloud.navigator.replaceRoute(Navigator::startPage); }

signals:
    void changed();
    void eventsChanged();
    void albumChanged();
    void blessingCodeChanged();

private:
    const Settings &settings() const { return services_.cloud.config.settings(); }
    void update();
    void updateEvents();
    void start(QCoro::Task<> task, const QString &advice = {}) {
        work(this, busy_, std::move(task), services_.cloud.notices, advice);
    }
    QCoro::Task<> change(std::function<void(Settings &)> edit);
    QCoro::Task<> changePort(int port);
    QCoro::Task<> changePublic(bool on);

    const Services services_;
    VendorCloudModel cloud_;
    std::unique_ptr<EventAlbumModel> album_;
    BlessingCardModel blessings_;
    std::unique_ptr<BlessingCodesModel> blessingCode_;
    bool busy_ = false;
    QStringList links_;
    QImage code_;
    QList<SharedEvent> events_;
    int photoCount_ = 0;
    QTimer soon_;
};
