#pragma once

#include "camera_control/device_center.h"
#include "core/locale_service.h"

#include <QPointer>
#include <QtQml/qqmlregistration.h>

// One setting as its maker's driver tells it.
struct BrandParamRow {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString label MEMBER label)
    Q_PROPERTY(QString hint MEMBER hint) // instead of a choice, when the value is none of them
    Q_PROPERTY(QStringList choices MEMBER choices)
    Q_PROPERTY(int index MEMBER index) // -1: none
    Q_PROPERTY(bool writable MEMBER writable)

public:
    QString name, label, hint;
    QStringList choices;
    int index = -1;
    bool writable = false;
};

// The settings of a camera whose driver knows them by its maker's names. Only the newest answer shows.
class BrandParamsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QList<BrandParamRow> rows READ rows NOTIFY changed)
    Q_PROPERTY(bool loading READ isLoading NOTIFY changed)
    Q_PROPERTY(QString message READ message NOTIFY changed)

public:
    BrandParamsModel(DeviceCenter &center, const LocaleService &locale, QString deviceKey);
    static bool serves(DeviceCenter &center, const QString &deviceKey);

    QList<BrandParamRow> rows() const;
    bool isLoading() const { return loading_; }
    const QString &message() const { return message_; }

    Q_INVOKABLE void refresh();
    Q_INVOKABLE void choose(const QString &name, int index);

signals:
    void changed();

private:
    void begin();
    void follow(QCoro::Task<> task, const char *failure);
    QCoro::Task<> listNow(int request);
    QCoro::Task<> setNow(int request, QString name, qint64 value);
    QString labelOf(const QString &name) const;

    DeviceCenter &center_;
    const LocaleService &locale_;
    const QString deviceKey_;
    QList<BrandParam> params_;
    bool loading_ = false;
    QString message_;
    int request_ = 0;
};
