#pragma once

#include "core/locale_service.h"
#include "event_screens/event_draft.h"
#include "photographer/photographer_watcher.h"
#include "photographer/retouch_probe.h"
#include "ui/notice_service.h"

#include <QImage>

// What RetouchProbeCard shows and does: one photo of the operator's choice goes to the retouching program and comes
// back. Another program or folder ends the test, since it would prove nothing any more.
class RetouchProbeModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the event editor")
    Q_PROPERTY(bool isTesting READ isTesting NOTIFY changed)
    Q_PROPERTY(bool isWaiting READ isWaiting NOTIFY changed) // for the photo to come back
    Q_PROPERTY(QString message READ message NOTIFY changed)
    Q_PROPERTY(bool hasResult READ hasResult NOTIFY changed)     // the photo is back
    Q_PROPERTY(QVariant sentPhoto READ sentPhoto NOTIFY changed) // QImages
    Q_PROPERTY(QVariant returnedPhoto READ returnedPhoto NOTIFY changed)
    Q_PROPERTY(bool isUnchanged MEMBER isUnchanged_ NOTIFY changed) // the program did nothing to it
    Q_PROPERTY(QString steps READ steps NOTIFY changed)

public:
    RetouchProbeModel(PhotographerWatcher &watcher, NoticeService &notices, const LocaleService &locale);

    bool isTesting() const { return isTesting_; }
    bool isWaiting() const { return probe_.isWaiting(); }
    QString message() const { return message_; }
    bool hasResult() const { return !returned_.isNull(); }
    QVariant sentPhoto() const { return sent_; }
    QVariant returnedPhoto() const { return returned_; }
    QString steps() const; // to set up the program

    void setConfiguration(const EventDraft &draft);

    Q_INVOKABLE void test();                     // asks for a photo when the folders are in order
    Q_INVOKABLE void send(const QString &photo); // its path; empty: none was chosen
    Q_INVOKABLE void cancel();
    Q_INVOKABLE void copySteps();

signals:
    void changed();
    void photoWanted();

private:
    struct Configuration {
        QString program, toRetouch, retouched;
        bool operator==(const Configuration &) const = default;
    };

    QCoro::Task<> check();
    QCoro::Task<> sendPhoto(QString path);
    void run(QCoro::Task<> step);
    void end(const QString &message);

    PhotographerWatcher &watcher_;
    NoticeService &notices_;
    const LocaleService &locale_;
    RetouchProbe probe_;
    Configuration configuration_;
    int test_ = 0;                                                    // a test of another configuration tells nothing
    bool isTesting_ = false, isAsking_ = false, isUnchanged_ = false; // asking: for the photo
    QString message_;
    QImage sent_, returned_;
};
