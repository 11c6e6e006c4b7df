/*
 * Holds what the screen for printing an event's code shows and changes: the templates, the chosen
 * one, its picture and the number of copies. Choosing and ordering return at once and go on in the
 * background; changed() tells of each new state. ordered() means that the print has been
 * submitted, not that it is on paper.
 */
#pragma once

#include "print_screens/print_desk.h"
#include "templates/print_composer.h"

#include <QtQml/qqmlregistration.h>

// Prints an event's code for the guests' tables, laid into one of the event's own templates.
class EventCodePrintModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the event's code")
    Q_PROPERTY(QStringList templates READ templates NOTIFY changed)
    Q_PROPERTY(int chosen READ chosen WRITE choose NOTIFY changed)
    Q_PROPERTY(QVariant picture READ picture NOTIFY changed) // of what will be printed
    Q_PROPERTY(bool ready READ isReady NOTIFY changed)
    Q_PROPERTY(QString problem MEMBER problem_ NOTIFY changed)
    Q_PROPERTY(bool busy MEMBER busy_ NOTIFY changed)
    Q_PROPERTY(int copies MEMBER copies_ NOTIFY changed)

public:
    // Templates and composer are kept as references, so they must outlive the model.
    struct Services {
        PrintDesk desk;
        TemplateService &templates;
        PrintComposer &composer;
    };
    struct Subject {
        QString eventId, name;
        QStringList templateIds;
        QUrl album;
    };
    EventCodePrintModel(const Services &services, Subject subject);

    QStringList templates() const;
    int chosen() const { return chosen_; }
    void choose(int design);
    QVariant picture() const { return picture_; }
    // Both are needed: after a failed choice the model is no longer busy, but has no print.
    bool isReady() const { return !busy_ && !print_.isEmpty(); }

    Q_INVOKABLE void order();

signals:
    void changed();
    void ordered();

private:
    QCoro::Task<> load();
    QCoro::Task<> compose(int design);
    QCoro::Task<> orderNow();
    void end(const QString &problem = {});

    const Services services_;
    const Subject subject_;
    QList<Template> designs_;
    int chosen_ = 0;
    QByteArray print_;
    QImage picture_;
    QString problem_;
    bool busy_ = true;
    // Read once the printers have been found, not at the moment of ordering.
    int copies_ = 1;
};
