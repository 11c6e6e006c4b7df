#pragma once

#include "base/chain.h"
#include "base/once.h"
#include "platform/preferences/preferences_store.h"
#include "printing/printer_profile.h"
#include "templates/template.h"

#include <QJsonArray>
#include <QObject>

// Owns the printer profiles. What it shows is on the disk: a change counts only when it was saved.
class PrinterProfileService : public QObject {
    Q_OBJECT

public:
    explicit PrinterProfileService(PreferencesStore &preferences) : preferences_(preferences) {}

    QCoro::Task<> load();
    const QList<PrinterProfile> &profiles() const { return profiles_; }
    QStringList bindableIds() const; // of those that have a printer: a template may name them
    // Those that a template is bound to, also if they are gone. One without a printer binds to nothing: templates of
    // other booths name such ones.
    QStringList boundIds(const Template &design) const;

    // Runs after all earlier changes; nothing of it stands if it throws or can't be saved.
    QCoro::Task<> mutate(std::function<void(QList<PrinterProfile> &)> edit);

    QCoro::Task<PrinterProfile> create(QString displayName, QString printerId, QString printerName);
    QCoro::Task<PrinterProfile> duplicate(QString id);
    QCoro::Task<> update(PrinterProfile profile); // an unknown id changes nothing
    QCoro::Task<> remove(QString id);

    std::optional<PrinterProfile> byId(const QString &id) const;
    std::optional<PrinterProfile> byTemplateId(const QString &templateId) const;
    std::optional<PrinterProfile> defaultProfile() const;

    // The finest resolution of the printers that a template's prints may go to; 0 if none is known.
    int printDpi(const QString &templateId, const QStringList &boundProfileIds) const;

signals:
    void changed();
    void damageFound(const QString &keptUnder); // the stored list was unreadable and is kept under another key

private:
    QCoro::Task<> loadNow();
    QCoro::Task<> mutateNow(std::function<void(QList<PrinterProfile> &)> edit);
    QString written(const QList<PrinterProfile> &profiles) const;

    PreferencesStore &preferences_;
    QList<PrinterProfile> profiles_;
    QJsonArray unreadable_; // records of the list that only a person can mend; they stay in it
    async::Chain changes_;
    async::Once loading_;
};
