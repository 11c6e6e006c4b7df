#pragma once

#include "core/navigator.h"
#include "session/filter_page_state.h"
#include "ui/notice_service.h"

#include <QTimer>
#include <QtQml/qqmlregistration.h>

// What EnhancePage shows and does: it chooses the colours in which the latest guest's print is printed once more.
class EnhanceModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QVariantList filters READ filters CONSTANT) // id, name, english, isCustom, icon
    Q_PROPERTY(QString chosen READ chosen NOTIFY changed)
    Q_PROPERTY(double strength READ strength WRITE setStrength NOTIFY changed)
    Q_PROPERTY(QVariant picture READ picture NOTIFY changed)   // a QImage; invalid: no guest has left photos
    Q_PROPERTY(QVariantList colors READ colors NOTIFY changed) // to show it through, until it is rendered
    Q_PROPERTY(bool rendering READ isRendering NOTIFY changed)

public:
    EnhanceModel(FilterPageState &state, const FilterService &filters, NoticeService &notices, Navigator &navigator);

    QVariantList filters() const;
    QString chosen() const { return state_.filterId(); }
    double strength() const { return state_.strength(); }
    void setStrength(double strength) { state_.choose(chosen(), strength); }
    QVariant picture() const;
    QVariantList colors() const;
    bool isRendering() const { return rendering_; }

    Q_INVOKABLE void choose(const QString &id) { state_.choose(id, strength()); }
    Q_INVOKABLE void reset(const QString &notice);
    Q_INVOKABLE void keep(const QString &notice) { notices_.success(notice); } // it holds already
    Q_INVOKABLE void print(const QString &notice);
    Q_INVOKABLE void back() { navigator_.replaceRoute(Navigator::startPage); }

signals:
    void changed();

private:
    static QCoro::Task<> readPhoto(QPointer<EnhanceModel> self);
    static QCoro::Task<> render(QPointer<EnhanceModel> self, int request);
    void update();

    FilterPageState &state_;
    const FilterService &filters_;
    NoticeService &notices_;
    Navigator &navigator_;
    QByteArray source_; // of `photo_`
    QImage photo_, rendered_;
    QTimer rest_; // a film is rendered when the slider rests
    bool rendering_ = false;
    int request_ = 0;
};
