#pragma once

#include "core/app_log.h"
#include "core/locale_service.h"
#include "core/navigator.h"
#include "ui/notice_service.h"

#include <QAbstractListModel>

// The latest lines of the booth's log as they come, oldest first. However fast they come, the page gets them ten times
// a second at most.
class RunningLogModel : public QAbstractListModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(int count READ count NOTIFY changed)
    Q_PROPERTY(QString filter READ filter WRITE setFilter NOTIFY filterChanged)

public:
    enum Tone { Normal, Success, Warning, Failure };
    Q_ENUM(Tone)

    RunningLogModel(AppLog &log, const LocaleService &locale, NoticeService &notices, Navigator &navigator);

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(rows_.size()); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

    int count() const { return int(rows_.size()); }
    QString filter() const { return filter_; }
    void setFilter(const QString &filter);

    Q_INVOKABLE void copyAll() const; // also what the filter hides
    Q_INVOKABLE void showFile();
    Q_INVOKABLE void clear();
    Q_INVOKABLE void openFeedback() { navigator_.openRoute("/support"); }
    Q_INVOKABLE void back() { navigator_.replaceRoute("/settings"); }

signals:
    void changed();
    void filterChanged();

private:
    enum Role { LineRole = Qt::UserRole, ToneRole };
    struct Row {
        qint64 number; // of the line since the program started
        QString line;
        Tone tone;
    };

    void update();
    QList<Row> newRows();

    AppLog &log_;
    const LocaleService &locale_;
    NoticeService &notices_;
    Navigator &navigator_;
    QList<Row> rows_;
    qint64 oldest_ = 0, next_ = 0; // numbers: of the log's first line, and of the first that isn't read yet
    QString filter_;
    QTimer pause_;
};

// What a line tells, by its words. Bad news wins.
RunningLogModel::Tone toneOf(const QString &line);
