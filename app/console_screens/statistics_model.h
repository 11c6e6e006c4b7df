/*
 * Offers three numbers that are worked out at each read and not kept here. The signal carries no
 * value: it makes the page read again, when the events tell of a change and also once a second.
 */
#pragma once

#include "core/page_handle.h"
#include "events/event_service.h"
#include "templates/print_composer.h"

// How much the booth has done at all its events, and what it is doing now.
class StatisticsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(int shots READ shots NOTIFY changed)
    Q_PROPERTY(int prints READ prints NOTIFY changed)
    Q_PROPERTY(int composing READ composing NOTIFY changed)

public:
    StatisticsModel(const EventService &events, const PrintComposer &composer, const PageHandle &page);

    int shots() const { return sumOf(&Event::shotCount); }
    int prints() const { return sumOf(&Event::printedCount); }
    int composing() const { return composer_.running(); }

signals:
    void changed();

private:
    int sumOf(qint64 Event::*counter) const;

    const EventService &events_;
    const PrintComposer &composer_;
};
