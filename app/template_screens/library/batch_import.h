#pragma once

#include "templates/template_service.h"

#include <QPointer>

// Makes a template of each designed picture, in one series and group, numbered on from the last. One picture at a time:
// each takes all the memory that a booth should give. What can't be used is named, and the rest goes on.
class BatchImport : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString series MEMBER series_ NOTIFY changed)
    Q_PROPERTY(QString group MEMBER group_ NOTIFY changed)
    Q_PROPERTY(QStringList files READ files WRITE setFiles NOTIFY changed)
    Q_PROPERTY(QStringList names READ names NOTIFY changed) // of the first five files
    Q_PROPERTY(bool running READ isRunning NOTIFY changed)
    Q_PROPERTY(bool done READ isDone NOTIFY changed)
    Q_PROPERTY(int processed READ processed NOTIFY changed)
    Q_PROPERTY(int created READ created NOTIFY changed)
    Q_PROPERTY(QStringList problems READ problems NOTIFY changed)

public:
    BatchImport(TemplateService &templates, const QString &series, const QString &group)
        : templates_(templates), series_(series), group_(group) {}

    const QStringList &files() const { return files_; }
    void setFiles(const QStringList &files);
    QStringList names() const;
    bool isRunning() const { return running_; }
    bool isDone() const { return done_; }
    int processed() const { return processed_; }
    int created() const { return created_; }
    const QStringList &problems() const { return problems_; }

    Q_INVOKABLE void start();

signals:
    void changed();

private:
    // Goes on to the end even when the dialog is closed.
    static QCoro::Task<> run(TemplateService *templates, QPointer<BatchImport> self, QStringList files, QString series,
                             QString group);

    TemplateService &templates_;
    QString series_, group_;
    QStringList files_;
    bool running_ = false, done_ = false;
    int processed_ = 0, created_ = 0;
    QStringList problems_;
};
