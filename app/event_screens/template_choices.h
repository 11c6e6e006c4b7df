#pragma once

#include "templates/template_service.h"

#include <QAbstractListModel>

// The templates among which the operator chooses those of an event, narrowed to one series if wished.
class TemplateChoices : public QAbstractListModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the event editor")
    Q_PROPERTY(int total READ total NOTIFY changed)
    Q_PROPERTY(int count READ count NOTIFY changed)
    Q_PROPERTY(QStringList series READ series NOTIFY seriesChanged) // "" stands for templates without one
    Q_PROPERTY(QVariant chosenSeries READ chosenSeries WRITE chooseSeries NOTIFY changed) // undefined: all

public:
    explicit TemplateChoices(TemplateService &templates);

    int total() const { return int(templates_.templates().size()); }
    int count() const { return int(rows_.size()); }
    QStringList series() const;
    QVariant chosenSeries() const { return chosen_ ? QVariant(*chosen_) : QVariant(); }
    void chooseSeries(const QVariant &series);

    int rowCount(const QModelIndex & = {}) const override { return count(); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

signals:
    void changed();
    void seriesChanged();

private:
    void update();

    TemplateService &templates_;
    std::optional<QString> chosen_;
    QStringList rows_; // ids
};
