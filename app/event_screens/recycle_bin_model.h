#pragma once

#include "core/locale_service.h"
#include "events/recycle_bin.h"
#include "ui/notice_service.h"

#include <QtQml/qqmlregistration.h>

// A deleted event, as its record tells.
struct RecycledEvent {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString time MEMBER time)
    Q_PROPERTY(bool movesFiles MEMBER movesFiles)
    Q_PROPERTY(QString problem MEMBER problem) // why it can't be restored

public:
    QString name, time;
    bool movesFiles = false;
    QString problem;
};

// What RecycleBinDialog shows: the deleted events, as they were when it was opened.
class RecycleBinModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by a page's model")
    Q_PROPERTY(QList<RecycledEvent> events READ events NOTIFY opened)

public:
    RecycleBinModel(RecycleBin &bin, NoticeService &notices, const LocaleService &locale)
        : bin_(bin), notices_(notices), locale_(locale) {}

    QList<RecycledEvent> events() const;
    Q_INVOKABLE void open(); // `opened` comes when they are read
    Q_INVOKABLE void restore(int index);

signals:
    void opened();

private:
    QCoro::Task<> read();
    QCoro::Task<> restoreNow(RecycleRecord record);
    void tell(const QString &key, NoticeService::Tone tone, const QVariantMap &values = {});

    RecycleBin &bin_;
    NoticeService &notices_;
    const LocaleService &locale_;
    QList<RecycleRecord> records_;
};
