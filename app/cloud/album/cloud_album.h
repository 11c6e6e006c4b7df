#pragma once

#include "base/single_flight.h"
#include "cloud/album/album_site.h"
#include "cloud/album/lan_addresses.h"
#include "cloud/album/public_tunnel.h"
#include "events/event_service.h"
#include "photos/photo_archive.h"

#include <QElapsedTimer>

// The album on the booth itself: phones in the venue, or anywhere through the tunnel, see the photos without the cloud.
// It owns the server and knows what there is to see; AlbumSite answers the phones, in threads of their own.
class CloudAlbum : public QObject {
    Q_OBJECT

public:
    struct Services {
        AppConfig &config;
        EventService &events;
        EventFolders &folders;
        PhotoArchive &archive;
    };
    CloudAlbum(const Services &services, const QString &thumbnailFolder, const QString &toolFolder);

    // Who answers the requests below a path that only phones in the venue may send. It must outlive the server.
    struct VenueService {
        QByteArray path;
        HttpServer::Answering answer;
        HttpServer::Receiving receive;
    };
    void setVenueService(VenueService service) { venueService_ = std::move(service); } // before start()

    // Lets phones in, if they aren't yet. Whoever asks meanwhile waits for the same start. Throws a Problem for the
    // operator, such as a port that is taken.
    QCoro::Task<> start();
    QCoro::Task<> stop(); // and the tunnel with it
    QCoro::Task<> restart();

    // Looks at the disks. The booth's own photos are known without it.
    QCoro::Task<> rescan();

    bool isRunning() const { return server_ != nullptr; }
    int port() const; // of the running server, or else the one in the settings

    const QStringList &lanAddresses() const { return lan_.all(); } // the likeliest first
    void searchNetwork() { lan_.refresh(); }

    // Starts the album too, if it doesn't run. Throws what start() throws; what becomes of the tunnel tells its status.
    QCoro::Task<> startTunnel();
    void stopTunnel() { tunnel_.close(); }
    TunnelStatus tunnelStatus() const { return tunnel_.status(); }
    const TunnelMessage &tunnelMessage() const { return tunnel_.message(); }
    bool hasTunnelProgram() const { return tunnel_.hasProgram(); }
    const QString &publicUrl() const { return tunnel_.address(); } // empty while there is none

    // Newest first, without the deleted ones. What guests see of one: event.count(sharedKinds()).
    const QList<AlbumEvent> &events() const { return index_.events(); }
    QList<PhotoKind> sharedKinds() const { return access().kinds(); }

    QCoro::Task<int> countPhotos(QString name); // that guests see behind this name in an address

    QList<AlbumVisit> accessLog() const { return site_->visits(); } // the latest 100, newest first

signals:
    void changed(); // anything of it

private:
    QCoro::Task<> startNow();
    QCoro::Task<> scan();
    void follow();
    void followVisits();
    void apply(const std::function<void(AlbumIndex &)> &change);
    void show();
    AlbumAccess access() const;

    const Services services_;
    const std::shared_ptr<AlbumSite> site_; // an answer from a disk that hangs may outlive the server
    AlbumIndex index_;
    QList<std::function<void(AlbumIndex &)>> meanwhile_; // changes that a running scan may have missed
    LanAddresses lan_;
    PublicTunnel tunnel_;
    SingleFlight<void> starting_, scanning_;
    QElapsedTimer sinceScan_;
    int knownVisits_ = 0;
    QTimer visits_;
    VenueService venueService_;
    std::shared_ptr<HttpServer> server_;
};
