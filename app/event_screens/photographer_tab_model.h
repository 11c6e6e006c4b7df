/*
 * Gives the photographer tab its state and actions. Many getters read straight from the services,
 * while the fields keep what had to be awaited, chosen or drawn: token, inbox, host and QR code.
 * The event's draft isn't stored here; setDraft() hands it on to the designs and the probe, so it
 * has to be called whenever the draft changes.
 */
#pragma once

#include "cloud/album/cloud_album.h"
#include "core/locale_service.h"
#include "event_screens/retouch_probe_model.h"
#include "event_screens/single_shot_templates.h"
#include "photographer/photographer_sync.h"
#include "photographer/upload_api.h"
#include "ui/plugged_disks.h"

// What PhotographerTab shows and does beside the event's own settings: how photos reach the booth, and what becomes of
// them now.
class PhotographerTabModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the event editor")
    Q_PROPERTY(SingleShotTemplates *designs READ designs CONSTANT)
    Q_PROPERTY(RetouchProbeModel *probe READ probe CONSTANT)
    Q_PROPERTY(QStringList hosts READ hosts NOTIFY changed) // the booth's addresses, one for each network
    Q_PROPERTY(QString host READ host WRITE setHost NOTIFY changed)
    Q_PROPERTY(QString uploadAddress READ uploadAddress NOTIFY changed) // empty: phones can't reach the booth
    Q_PROPERTY(QVariant uploadCode READ uploadCode NOTIFY changed)      // a QImage
    Q_PROPERTY(QString pairingCode READ pairingCode NOTIFY changed)
    Q_PROPERTY(bool isStarting READ isStarting NOTIFY changed)
    Q_PROPERTY(QString inbox READ inbox NOTIFY changed) // empty until it is known
    Q_PROPERTY(bool isSetupPending READ isSetupPending CONSTANT)
    Q_PROPERTY(QString cloudStatus READ cloudStatus NOTIFY changed) // empty while nothing waits there
    Q_PROPERTY(QString retouchStatus READ retouchStatus NOTIFY changed)
    Q_PROPERTY(QString status READ status NOTIFY changed)

public:
    // References that the model copies but doesn't own: the services must outlive it.
    struct Services {
        CloudAlbum &album;
        EventService &events;
        TemplateService &templates;
        PhotographerPipeline &pipeline;
        PhotographerWatcher &watcher;
        PhotographerUploadApi &uploads;
        PhotographerSync &sync;
        NoticeService &notices;
        const LocaleService &locale;
    };

    // Without an event its retry is for all.
    PhotographerTabModel(const Services &services, const QString &eventId, const EventDraft &draft);

    void setDraft(const EventDraft &draft);
    SingleShotTemplates *designs() { return &designs_; }
    RetouchProbeModel *probe() { return &probe_; }
    const QStringList &hosts() const { return services_.album.lanAddresses(); }
    // The chosen host counts only while it is listed. With hosts a and b and b chosen, it gives b;
    // if b vanishes it gives a, and b again once it returns. Without hosts, value(0) gives an
    // empty string.
    QString host() const { return hosts().contains(host_) ? host_ : hosts().value(0); }
    void setHost(const QString &host);
    QString uploadAddress() const;
    // Holds a null QImage while there is no address to encode.
    QVariant uploadCode() const { return code_; }
    QString pairingCode() const { return token_; }
    bool isStarting() const { return isStarting_; }
    QString inbox() const { return inbox_; }
    // Its property is CONSTANT, so bindings in QML don't follow a later change.
    bool isSetupPending() const { return services_.events.isSetupPending(eventId_); }
    // Hides the sync's status while it has found nothing, whatever that status says.
    QString cloudStatus() const { return services_.sync.found() > 0 ? services_.sync.status() : QString(); }
    QString retouchStatus() const { return services_.pipeline.retouchStatus(); }
    QString status() const { return services_.pipeline.status(); }

    Q_INVOKABLE void startUploads();
    Q_INVOKABLE void searchNetwork() { services_.album.searchNetwork(); }
    Q_INVOKABLE void copyUploadLink();
    Q_INVOKABLE void copyInbox();
    Q_INVOKABLE void retry();

signals:
    // Shared by all properties that aren't CONSTANT, so one emission makes QML read each bound one
    // again. Emit it after the fields are set, or bindings read old values.
    void changed();

private:
    QCoro::Task<> readToken();
    QCoro::Task<> findInbox();
    QCoro::Task<> start();
    QCoro::Task<> retryNow();
    QString uploadLink() const { return uploadAddress() + "/?token=" + token_; }
    void showAddress();
    void copy(const QString &text, const QString &notice);

    const Services services_;
    // Empty for a new event. It never changes, so a model serves one event for its whole life.
    const QString eventId_;
    SingleShotTemplates designs_;
    RetouchProbeModel probe_;
    PluggedDisks disks_; // the inbox may lie on one of them
    // drawn_ is the link that code_ shows, and showAddress() changes both together. host_ is the
    // raw choice and may no longer be listed, so read it through host().
    QString host_, token_, inbox_, drawn_;
    QImage code_;
    bool isStarting_ = false;
};
