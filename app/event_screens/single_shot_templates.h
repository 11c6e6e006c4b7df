#pragma once

#include "templates/template_service.h"

#include <QAbstractListModel>

struct SingleShotTemplate {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString templateId MEMBER templateId)
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(TemplatePreview preview MEMBER preview)
    Q_PROPERTY(bool isLandscape MEMBER isLandscape)

public:
    QString templateId, name;
    TemplatePreview preview;
    bool isLandscape = false;
};

// The templates for a single photo, by their groups, two in a row. The first row of a group has its heading too, and
// is all that is left of it when it is closed.
class SingleShotTemplates : public QAbstractListModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the event editor")
    Q_PROPERTY(int count READ count NOTIFY changed) // of the templates

public:
    SingleShotTemplates(TemplateService &templates, const QStringList &chosen);

    int count() const;
    void setChosen(const QStringList &ids);
    Q_INVOKABLE void toggleGroup(int row); // by its heading

    int rowCount(const QModelIndex & = {}) const override { return int(rows_.size()); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

signals:
    void changed();

private:
    struct Group {
        QString label; // empty: templates without a series
        QStringList ids;
        bool isOpen = false;
    };
    struct Row {
        int group = 0, first = 0; // template
    };

    void update();
    int chosenIn(const Group &group) const;
    QVariantList designsOf(const Row &row) const;

    TemplateService &templates_;
    QStringList chosen_;
    QList<Group> groups_;
    QList<Row> rows_;
};
