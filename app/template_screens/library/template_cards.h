/*
 * Holds the facts of a card and the list model that gives them to a grid. The owner builds the
 * whole new list and passes it to show(), which pairs old and new cards by id, so a card with new
 * facts still counts as the same row.
 */
#pragma once

#include "templates/template_service.h"
#include "ui/steady_rows.h"

// What a card tells of its template.
struct TemplateCardFacts {
    Q_GADGET
    QML_VALUE_TYPE(templateCardFacts)
    Q_PROPERTY(QString id MEMBER id)
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString layout MEMBER layout)
    Q_PROPERTY(int elements MEMBER elements)
    Q_PROPERTY(bool favourite MEMBER favourite)
    Q_PROPERTY(bool current MEMBER current)
    Q_PROPERTY(bool selected MEMBER selected)
    Q_PROPERTY(TemplatePreview preview MEMBER preview)

public:
    QString id, name, layout;
    int elements = 0;
    bool favourite = false, current = false, selected = false;
    TemplatePreview preview;
    // Compares every member, so a new field takes part in finding changed cards by itself.
    bool operator==(const TemplateCardFacts &) const = default;
};

// The templates of a grid.
class TemplateCards : public SteadyRows {
    Q_OBJECT
    QML_ANONYMOUS

public:
    void show(const QList<TemplateCardFacts> &cards) {
        change(cards_, cards, [](const auto &a, const auto &b) { return a.id == b.id; });
    }

    int rowCount(const QModelIndex & = {}) const override { return int(cards_.size()); }
    // There is one role, so it isn't looked at. The row must exist: the list isn't asked for its
    // size first.
    QVariant data(const QModelIndex &index, int) const override { return QVariant::fromValue(cards_[index.row()]); }
    QHash<int, QByteArray> roleNames() const override { return {{Qt::UserRole, "card"}}; }

private:
    QList<TemplateCardFacts> cards_;
};
