#pragma once

#include "template_screens/editor/editor_state.h"
#include "templates/template_service.h"
#include "ui/notice_service.h"

#include <QAbstractListModel>

// The library beside the canvas: the templates as they are edited, in their series and groups. What changes the
// library's order is saved at once.
class EditorLibrary : public QAbstractListModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(int total READ total NOTIFY changed)
    Q_PROPERTY(QString filter READ filter WRITE setFilter NOTIFY changed) // a series; "": all; "__none": without one
    Q_PROPERTY(bool hasUnsorted READ hasUnsorted NOTIFY changed)
    Q_PROPERTY(QVariant series READ series NOTIFY changed) // of {name, count, groups: of {name, count}}

public:
    EditorLibrary(EditorState &document, TemplateService &templates, NoticeService &notices);

    int rowCount(const QModelIndex & = {}) const override { return int(rows_.size()); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

    int total() const { return document_.count(); }
    const QString &filter() const { return filter_; }
    void setFilter(const QString &filter);
    bool hasUnsorted() const;
    QVariantList series() const;

    Q_INVOKABLE void open(const QString &templateId) { document_.open(templateId); }
    Q_INVOKABLE void createBlank();
    Q_INVOKABLE bool mayDelete(); // says why not
    Q_INVOKABLE void deleteCurrent();

    Q_INVOKABLE void chooseSeries(const QString &series); // for the open template; empty: none
    Q_INVOKABLE void chooseGroup(const QString &group);
    Q_INVOKABLE void renameSeries(const QString &from, const QString &to);
    Q_INVOKABLE void deleteSeries(const QString &series);
    Q_INVOKABLE void renameGroup(const QString &series, const QString &from, const QString &to);
    Q_INVOKABLE void deleteGroup(const QString &series, const QString &group);

signals:
    void changed();

private:
    enum Role { Id = Qt::UserRole, Name, Layout, Photos, Series, Preview, Current };

    void update();
    void change(std::function<void(TemplateLibrary &)> edit, std::function<void()> then = {});
    // Series and groups themselves, for what undoing brings back as well.
    void rearrange(std::function<void(TemplateLibrary &)> edit, std::function<void()> then = {});

    EditorState &document_;
    TemplateService &templates_;
    NoticeService &notices_;
    QString filter_;
    QList<int> rows_;  // the document's templates that pass the filter
    QStringList ids_;  // theirs
    int current_ = -1; // the open template's row
};
