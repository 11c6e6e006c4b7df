#pragma once

#include "base/single_flight.h"
#include "cloud/core/release_list.h"
#include "cloud/core/vendor_api.h"
#include "core/install_guard.h"
#include "platform/package_installer/package_installer.h"

// Fetches a release while the booth is used, proves it, and hands it to the system when the operator says so.
class UpdateInstaller : public QObject {
    Q_OBJECT

public:
    enum State { Idle, Downloading, Verifying, Ready, Installing, Failed };

    // What the operator reads: a text's key, and for its place the key of another one.
    struct Remark {
        QString key, detail;
    };

    // Proven packages lie in `folder`, which is this class's own. `quit` ends the program in good order.
    UpdateInstaller(VendorApi &api, InstallGuard &guard, PackageInstaller packages, QString folder,
                    std::function<void()> quit);

    // At the start: what an interrupted download has left goes. How an installation ended that closed the booth: see
    // PackageInstaller; empty while the system is still at it.
    QCoro::Task<QString> tidy();

    QCoro::Task<> download(Release release); // whoever asks meanwhile waits for the same one
    void cancel();
    QCoro::Task<> install(Release release);

    State state() const { return state_; }
    bool isReadyFor(const Release &release) const { return state_ == Ready && release_ == release; }
    qint64 received() const { return received_; }
    const Remark &remark() const { return remark_; }

signals:
    void changed();

private:
    QCoro::Task<> fetch(Release release);
    QCoro::Task<bool> isProven(QString file, Release release) const;
    bool hasRoomFor(qint64 bytes) const;
    void set(State state, const Remark &remark = {});

    VendorApi &api_;
    InstallGuard &guard_;
    const PackageInstaller packages_;
    const QString folder_;
    const std::function<void()> quit_;
    SingleFlight<void> downloading_;
    std::stop_source stop_; // the present download
    State state_ = Idle;
    Release release_; // that is fetched, or was
    QString package_; // its file
    qint64 received_ = 0;
    bool isDiskShort_ = false;
    Remark remark_;
};
