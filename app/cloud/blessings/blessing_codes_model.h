#pragma once

#include "cloud/core/blessing_videos.h"
#include "core/locale_service.h"
#include "ui/notice_service.h"

#include <QImage>
#include <QtQml/qqmlregistration.h>

// The code behind which an event's guests record their blessings, and those for its tables. The event's editor shows
// it, and the dialog that the album's page opens.
class BlessingCodesModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the event's page")
    Q_PROPERTY(QString eventName READ eventName CONSTANT)
    Q_PROPERTY(bool loading MEMBER loading_ NOTIFY changed)
    Q_PROPERTY(QString problem MEMBER problem_ NOTIFY changed) // why the last look at the server told nothing
    Q_PROPERTY(QString guestUrl READ guestUrl NOTIFY changed)  // empty: guests can't send any yet
    Q_PROPERTY(QString wallUrl READ wallUrl NOTIFY changed)
    Q_PROPERTY(QString shortCode READ shortCode NOTIFY changed)
    Q_PROPERTY(QVariant code READ code NOTIFY changed) // which leads guests there
    Q_PROPERTY(int videos READ videos NOTIFY changed)
    Q_PROPERTY(int tableCodes READ tableCodes NOTIFY changed)
    Q_PROPERTY(int usedCodes READ usedCodes NOTIFY changed)
    Q_PROPERTY(bool making MEMBER making_ NOTIFY changed) // table codes
    Q_PROPERTY(bool saving MEMBER saving_ NOTIFY changed) // them as pictures

public:
    struct Services {
        BlessingVideos &videos;
        const LocaleService &locale;
        NoticeService &notices;
    };
    struct Subject {
        QString eventId, eventName;
        QString fileName;                       // of the code's picture
        std::function<void()> announce = [] {}; // when the code can first be seen
    };
    BlessingCodesModel(const Services &services, Subject subject);

    const QString &eventName() const { return subject_.eventName; }
    QString guestUrl() const { return entry_.guests.toString(QUrl::FullyEncoded); }
    QString wallUrl() const { return entry_.wall.toString(QUrl::FullyEncoded); }
    const QString &shortCode() const { return entry_.code; }
    QVariant code() const { return code_; }
    int videos() const { return entry_.videos; }
    int tableCodes() const { return entry_.tableCodes; }
    int usedCodes() const { return entry_.usedCodes; }

    Q_INVOKABLE void load();
    Q_INVOKABLE void retry(); // the same, even if the server was away a moment ago
    Q_INVOKABLE void makeTableCodes(const QString &count, const QString &prefix);
    Q_INVOKABLE void saveTableCodes(); // a picture for each
    Q_INVOKABLE void saveCode();
    Q_INVOKABLE void copy(const QString &link, const QString &notice);
    Q_INVOKABLE void openWall();
    Q_INVOKABLE void openPrintPage();

signals:
    void changed();

private:
    QCoro::Task<> loadNow();
    QCoro::Task<> makeNow(int count, QString prefix);
    QCoro::Task<> saveTablesNow();
    QString text(const QString &key, const QVariantMap &values = {}) const {
        return services_.locale.text(key, values);
    }
    void fail(const QString &problem) { services_.notices.problem(problem); }

    const Services services_;
    const Subject subject_;
    BlessingEntry entry_;
    QImage code_;
    QString problem_;
    bool loading_ = false, making_ = false, saving_ = false;
};
