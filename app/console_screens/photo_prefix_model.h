#pragma once

#include "core/app_config.h"

#include <QtQml/qqmlregistration.h>

// The letters with which photo numbers begin, for each source of photos.
class PhotoPrefixModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QStringList prefixes READ prefixes NOTIFY changed) // desktop, photographer, cloud, composed
    Q_PROPERTY(QString problem MEMBER problem_ NOTIFY changed)    // the key of why they can't be saved
    Q_PROPERTY(bool saving READ isSaving NOTIFY changed)

public:
    explicit PhotoPrefixModel(AppConfig &config);

    QStringList prefixes() const;
    bool isSaving() const { return saving_; }
    Q_INVOKABLE void save(const QStringList &prefixes);

signals:
    void changed();
    void saved();

private:
    QCoro::Task<> saveNow(PhotoNumberPrefixes prefixes);
    void end(const QString &problem);

    AppConfig &config_;
    QString problem_;
    bool saving_ = false;
};
