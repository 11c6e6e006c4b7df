/*
 * Offers the cloud album's switches, counts and reasons to QML. Settings and counts aren't copied:
 * the getters ask the configuration and the queue on each call, and a signal only tells the page
 * to read again. changed() stands for the settings, the store and the test, queueChanged() for the
 * counts and reasons, browserChanged() for the open album. The properties are read-only, so the
 * page changes things through the invokable methods.
 */
#pragma once

#include "cloud/core/machine_service.h"
#include "cloud/sync/event_reports.h"
#include "cloud/uploads/cloud_upload.h"
#include "cloud/vendor_cloud/workspace_album_model.h"
#include "core/navigator.h"
#include "templates/cloud_template_service.h"

// The store's cloud album as its operator steers it: what goes there, how far it is, and what is in the way. The
// settings and the album's own page show the same.
class VendorCloudModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool on READ isOn NOTIFY changed)
    Q_PROPERTY(bool live READ isLive NOTIFY changed)
    Q_PROPERTY(bool hasStore READ hasStore NOTIFY changed) // one is signed in
    Q_PROPERTY(QStringList kinds READ kinds CONSTANT)
    Q_PROPERTY(QStringList chosenKinds READ chosenKinds NOTIFY changed)
    Q_PROPERTY(bool testing MEMBER testing_ NOTIFY changed)

    Q_PROPERTY(int pending READ pending NOTIFY queueChanged)
    Q_PROPERTY(int uploaded READ uploaded NOTIFY queueChanged)
    Q_PROPERTY(int failed READ failed NOTIFY queueChanged)
    Q_PROPERTY(int paused READ paused NOTIFY queueChanged)
    Q_PROPERTY(QString queueProblem READ queueProblem NOTIFY queueChanged)
    Q_PROPERTY(QStringList reasons MEMBER reasons_ NOTIFY queueChanged) // why photos or counts don't reach it
    Q_PROPERTY(bool canRetry READ canRetry NOTIFY queueChanged)
    Q_PROPERTY(WorkspaceAlbumModel *browser READ browser NOTIFY browserChanged) // while it is open

public:
    // Holds references only, so each service must outlive the model.
    struct Services {
        AppConfig &config;
        VendorApi &api;
        MachineService &machine;
        CloudTemplateService &templates;
        CloudUpload &uploads;
        const EventReports &reports;
        const EventService &events;
        const LocaleService &locale;
        NoticeService &notices;
        Navigator &navigator;
    };
    explicit VendorCloudModel(const Services &services);

    bool isOn() const { return settings().vendorCloudEnabled; }
    bool isLive() const { return settings().cloudLiveMode; }
    bool hasStore() const { return !services_.api.storeId().isEmpty(); }
    // These strings are saved in vendorUploadKinds as they are, so a renamed one would no longer
    // match what a booth has stored.
    static QStringList kinds() { return {"composed", "aistyle", "beauty", "original", "gif"}; }
    const QStringList &chosenKinds() const { return settings().vendorUploadKinds; }

    // A photo that is being sent has the status Uploading and is in none of these four counts.
    int pending() const { return services_.uploads.count(UploadStatus::Pending); }
    int uploaded() const { return services_.uploads.count(UploadStatus::Success); }
    int failed() const { return services_.uploads.count(UploadStatus::Failed); }
    int paused() const { return services_.uploads.count(UploadStatus::Paused); }
    QString queueProblem() const;
    // Stays owned by the model; null while no album is open.
    WorkspaceAlbumModel *browser() const { return browser_.get(); }
    // With none failed and no refused counts, 2 photos paused for a missing permission allow a
    // retry, but 2 paused for a deleted event don't.
    bool canRetry() const { return failed() > 0 || hasMendable_; }

    Q_INVOKABLE void switchOn(bool on);
    Q_INVOKABLE void switchLive(bool live);
    Q_INVOKABLE void chooseKind(const QString &kind, bool chosen);
    Q_INVOKABLE void retry() { services_.uploads.retryFailedUploads(); }
    Q_INVOKABLE void retryStorage();
    Q_INVOKABLE void testConnection();
    Q_INVOKABLE void openBrowser();
    Q_INVOKABLE void closeBrowser();
    Q_INVOKABLE void openSettings() { services_.navigator.replaceRoute("/settings"); }

signals:
    void changed();
    void queueChanged();
    void browserChanged();

private:
    const Settings &settings() const { return services_.config.settings(); }
    QString text(const QString &key, const QVariantMap &values = {}) const {
        return services_.locale.text(key, values);
    }
    // Returns before the change is saved; the page learns the outcome from changed() and a notice.
    // An empty notice keeps a success quiet.
    void change(std::function<void(Settings &)> edit, const QString &notice = {});
    QCoro::Task<> changeNow(std::function<void(Settings &)> edit, QString notice);
    QCoro::Task<> test();
    // Sends queueChanged() itself, after reasons_ and hasMendable_ are new, so that the page never
    // reads old ones with it.
    void explain();
    QString reasonOf(const UploadTask &task) const;
    QString subjectOf(const QString &eventId, const QString &other) const;

    const Services services_;
    // Both what the page shows and the lock that keeps a second test from starting.
    bool testing_ = false;
    QStringList reasons_;
    // closeBrowser() releases it for a later deletion instead of resetting it, since the dialog
    // may still use it.
    std::unique_ptr<WorkspaceAlbumModel> browser_;
    bool hasMendable_ = false; // what is paused may go on if it is asked to
};
