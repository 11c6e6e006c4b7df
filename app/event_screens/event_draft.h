#pragma once

#include "events/event.h"

#include <QtQml/qqmlregistration.h>

// An event as the operator types it. Nothing of it touches the event's record before it is saved; then only what was
// changed does.
struct EventDraft {
    Q_GADGET
    QML_VALUE_TYPE(eventDraft)
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString type MEMBER type)
    Q_PROPERTY(QString location MEMBER location)
    Q_PROPERTY(QString folder MEMBER folder)
    Q_PROPERTY(QDateTime start MEMBER start)
    Q_PROPERTY(QDateTime end MEMBER end) // invalid: none
    Q_PROPERTY(QString deposit MEMBER deposit)
    Q_PROPERTY(QString balance MEMBER balance)
    Q_PROPERTY(QString pending MEMBER pending)
    Q_PROPERTY(QString amountNote MEMBER amountNote)
    Q_PROPERTY(QStringList equipment MEMBER equipment)
    Q_PROPERTY(QString equipmentNote MEMBER equipmentNote)
    Q_PROPERTY(QStringList templateIds MEMBER templateIds)
    Q_PROPERTY(QString activeTemplateId MEMBER activeTemplateId)
    Q_PROPERTY(QString titleZh MEMBER titleZh)
    Q_PROPERTY(QString titleEn MEMBER titleEn)
    Q_PROPERTY(QString sloganZh MEMBER sloganZh)
    Q_PROPERTY(QString buttonLabel MEMBER buttonLabel)
    Q_PROPERTY(QString buttonLabelEn MEMBER buttonLabelEn)
    Q_PROPERTY(QString picture MEMBER picture)
    Q_PROPERTY(bool quickStart MEMBER quickStart)
    Q_PROPERTY(bool autoPrint MEMBER autoPrint)
    Q_PROPERTY(bool offline MEMBER offline)
    Q_PROPERTY(bool remoteControl MEMBER remoteControl)
    Q_PROPERTY(bool remotePrint MEMBER remotePrint)
    Q_PROPERTY(QStringList photographerTemplateIds MEMBER photographerTemplateIds)
    Q_PROPERTY(QString retouchMode MEMBER retouchMode)
    Q_PROPERTY(QString retouchProgram MEMBER retouchProgram)
    Q_PROPERTY(QString toRetouchFolder MEMBER toRetouchFolder)
    Q_PROPERTY(QString retouchedFolder MEMBER retouchedFolder)

public:
    QString name, type = QStringLiteral("wedding"), location, folder;
    QDateTime start, end;
    QString deposit, balance, pending, amountNote;
    QStringList equipment;
    QString equipmentNote;
    QStringList templateIds; // in the order in which they were chosen
    QString activeTemplateId;
    QString titleZh, titleEn, sloganZh, buttonLabel, buttonLabelEn;
    QString picture; // behind the start button
    bool quickStart = true, autoPrint = true, offline = true;
    bool remoteControl = false, remotePrint = false; // by guests' phones

    // Of the photographer beside the booth.
    QStringList photographerTemplateIds; // in the order in which they were chosen
    QString retouchMode;                 // "off", "local", "thirdParty"
    QString retouchProgram = QStringLiteral("pixelCake"), toRetouchFolder, retouchedFolder; // of "thirdParty"

    static EventDraft newEvent(const QDateTime &now);
    static EventDraft of(const Event &event);

    bool isComplete() const { return !name.trimmed().isEmpty() && !templateIds.isEmpty(); }

    Event newRecord() const;
    // Puts in what differs from the draft with which the editor opened. An amount that is no number changes nothing.
    void applyTo(Event &event, const EventDraft &opened) const;

    // As guests would see it: a text that was cleared has its usual words.
    WelcomeConfig welcome() const;

    // The first one that is chosen is the guests' usual one; when it goes, the next takes its place.
    void toggleTemplate(const QString &id);
    void togglePhotographerTemplate(const QString &id);

    bool operator==(const EventDraft &) const = default;
};

// "1500" or "99.5"; nothing for what is no plain number.
std::optional<double> amountFrom(const QString &text);
QString amountText(std::optional<double> amount);
