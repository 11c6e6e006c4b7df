#pragma once

#include "beauty/beauty_settings.h"
#include "core/locale_service.h"
#include "ui/notice_service.h"

#include <QtQml/qqmlregistration.h>

// One look to choose on a page.
struct FilterTile {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString id MEMBER id)
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString hint MEMBER hint)
    Q_PROPERTY(QUrl preview MEMBER preview)       // of films
    Q_PROPERTY(QVariantList colors MEMBER colors) // the matrix, for a ColorMatrixBox

public:
    QString id, name, hint;
    QUrl preview;
    QVariantList colors;

    static FilterTile of(const Filter &filter);
    bool operator==(const FilterTile &) const = default;
};

struct FilmGroup {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString text MEMBER text) // the key of its name for people
    Q_PROPERTY(QList<FilterTile> films MEMBER films)

public:
    QString name, text;
    QList<FilterTile> films;
    bool operator==(const FilmGroup &) const = default;
};

// What the beauty page's filter tab shows and does: the films, the operator's own filters, and the film's texture.
class FilterTabModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString chosen READ chosen NOTIFY changed) // "original": none
    Q_PROPERTY(double strength READ strength NOTIFY changed)
    Q_PROPERTY(QList<FilmGroup> films READ films CONSTANT)
    Q_PROPERTY(int filmCount READ filmCount CONSTANT)
    Q_PROPERTY(QList<FilterTile> custom READ custom NOTIFY customChanged)
    Q_PROPERTY(QString filmName READ filmName NOTIFY changed) // of the chosen film; empty: no film is used
    Q_PROPERTY(QVariantMap effects READ effects NOTIFY changed)
    Q_PROPERTY(QVariantMap effectLimits READ effectLimits CONSTANT) // by key: least and most
    Q_PROPERTY(bool importing READ isImporting NOTIFY changed)
    Q_PROPERTY(QStringList endings READ endings CONSTANT) // of files that can be brought in

public:
    FilterTabModel(BeautySettings &settings, NoticeService &notices, const LocaleService &locale);

    QString chosen() const { return settings_.choices().filterId; }
    double strength() const { return settings_.choices().filterIntensity; }
    QList<FilmGroup> films() const;
    int filmCount() const { return int(settings_.filters().films().films().size()); }
    QList<FilterTile> custom() const;
    QString filmName() const;
    QVariantMap effects() const;
    static QVariantMap effectLimits();
    bool isImporting() const { return importing_; }
    QStringList endings() const { return filterEndings(); }

    Q_INVOKABLE void choose(const QString &id);
    Q_INVOKABLE void setStrength(double strength);
    Q_INVOKABLE void setEffect(const QString &key, double value);
    Q_INVOKABLE void resetEffects();
    Q_INVOKABLE static QString nameOf(const QString &file); // that a new filter may have
    Q_INVOKABLE void import(const QString &file, const QString &name);
    Q_INVOKABLE void remove(const QString &id);

signals:
    void changed();
    void customChanged();

private:
    static QCoro::Task<> importNow(QPointer<FilterTabModel> self, QString file, QString name);
    static QCoro::Task<> removeNow(QPointer<FilterTabModel> self, QString id);
    FilmEffects currentEffects() const;
    const Film *film() const { return settings_.filters().films().find(chosen()); }

    BeautySettings &settings_;
    NoticeService &notices_;
    const LocaleService &locale_;
    bool importing_ = false;
};
