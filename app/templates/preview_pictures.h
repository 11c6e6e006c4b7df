#pragma once

#include "base/async.h"
#include "templates/template_preview.h"

#include <QObject>

// The decoded pictures of a template on screen. An edited template keeps those it had until a worker has the new ones.
class PreviewPictures : public QObject {
    Q_OBJECT

public:
    void follow(const TemplatePreview &preview, int longSide);

    QImage of(const TemplateElement &element) const { return pictures_.value(element.assetPath.value_or(QString())); }
    const QMap<QString, QImage> &all() const { return pictures_; } // by the name that elements have for them

signals:
    void changed();

private:
    QCoro::Task<> load(TemplatePreview preview, int longSide);

    QStringList names_;
    AssetSource assets_;
    int longSide_ = 0;
    QMap<QString, QImage> pictures_;
    int loading_ = 0; // the latest one wins
};
