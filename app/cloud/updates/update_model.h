/*
 * Declares two QML models over the same update services: one for the notice and the settings card,
 * and one for the window, which the first owns as a member. prepareDialog() has to succeed before
 * the window is shown, because it hands over the release that the window's texts, download and
 * installation refer to. Both models announce each change with a single changed() signal, so one
 * change makes QML read every bound property except the constant dialog pointer.
 */
#pragma once

#include "cloud/core/update_checker.h"
#include "cloud/core/update_installer.h"
#include "core/locale_service.h"
#include "core/navigator.h"

#include <QtQml/qqmlregistration.h>

// Holds references only: a copy of it shares the same services, and these must outlive both
// models.
struct UpdateServices {
    UpdateChecker &checker;
    UpdateInstaller &installer;
    const LocaleService &locale;
    Navigator &navigator;
};

// The window in which the operator fetches and installs one release.
class UpdateDialogModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString title READ title NOTIFY changed)
    Q_PROPERTY(QString present READ present NOTIFY changed)
    Q_PROPERTY(QString notes READ notes NOTIFY changed)
    Q_PROPERTY(QString size READ size NOTIFY changed)
    Q_PROPERTY(bool isCurrent READ isCurrent NOTIFY changed) // still the newest
    Q_PROPERTY(bool loading READ isLoading NOTIFY changed)
    Q_PROPERTY(bool installing READ isInstalling NOTIFY changed)
    Q_PROPERTY(bool ready READ isReady NOTIFY changed)
    Q_PROPERTY(double progress READ progress NOTIFY changed) // -1: nobody knows
    Q_PROPERTY(QString doing READ doing NOTIFY changed)
    Q_PROPERTY(QString problem READ problem NOTIFY changed)

public:
    explicit UpdateDialogModel(const UpdateServices &services);

    void setRelease(const Release &release);

    QString title() const { return services_.locale.text("update_released", {{"release", release_.label()}}); }
    QString present() const;
    QString notes() const;
    QString size() const;
    // With no newer release the optional is empty and equals no release, so this is false then
    // too.
    bool isCurrent() const { return services_.checker.newer() == release_; }
    bool isLoading() const;
    // Installing is not part of isLoading(), which covers downloading and verifying.
    bool isInstalling() const { return services_.installer.state() == UpdateInstaller::Installing; }
    bool isReady() const { return services_.installer.isReadyFor(release_); }
    double progress() const;
    QString doing() const;
    QString problem() const;

    Q_INVOKABLE void download();
    Q_INVOKABLE void cancel() { services_.installer.cancel(); }
    Q_INVOKABLE void install(); // the server is asked first whether it is still the newest
    Q_INVOKABLE void putOff();
    Q_INVOKABLE void openWebsite();

signals:
    void changed();

private:
    // The second half of install(), run once the navigator has let it go on.
    QCoro::Task<> installNow();

    const UpdateServices services_;
    Release release_;
    // Both start out as "no problem". They keep the outcome of the last attempt until the next one
    // or until setRelease().
    bool hasBrowser_ = true, isOffline_ = false;
};

// What the operator sees of a new release: the notice over the console, and the card in the settings.
class UpdateModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString notice READ notice NOTIFY changed) // empty: none
    Q_PROPERTY(QString product READ product NOTIFY changed)
    Q_PROPERTY(QString status READ status NOTIFY changed)
    Q_PROPERTY(bool checking READ isChecking NOTIFY changed)
    Q_PROPERTY(bool known READ isKnown NOTIFY changed) // a newer release
    Q_PROPERTY(bool loading READ isLoading NOTIFY changed)
    Q_PROPERTY(UpdateDialogModel *dialog READ dialog CONSTANT)

public:
    explicit UpdateModel(const UpdateServices &services);

    QString notice() const;
    QString product() const;
    QString status() const;
    bool isChecking() const { return services_.checker.state() == UpdateChecker::Checking; }
    // Stays true for a release that was put off; only notice() falls silent then.
    bool isKnown() const { return services_.checker.newer().has_value(); }
    // Asks the dialog, so the card and the window can't disagree about what counts as loading.
    bool isLoading() const { return dialog_.isLoading(); }
    // The dialog is a member and lives exactly as long as this model, so nobody may delete it
    // through this pointer.
    UpdateDialogModel *dialog() { return &dialog_; }

    Q_INVOKABLE void check();
    Q_INVOKABLE void putOff() { dialog_.putOff(); }
    Q_INVOKABLE bool prepareDialog(); // false: there is no newer release any more

signals:
    void changed();

private:
    const UpdateServices services_;
    UpdateDialogModel dialog_;
};
