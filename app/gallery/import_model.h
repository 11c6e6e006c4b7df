#pragma once

#include "gallery/import_preview_model.h"
#include "gallery/offered_template.h"

// The way of photos from a card or folder into an event: what PhotoImportDialogs asks, one question after the other.
class ImportModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by a page's model")
    Q_PROPERTY(QList<OfferedTemplate> templates MEMBER templates_ NOTIFY changed)
    Q_PROPERTY(QString eventName MEMBER eventName_ NOTIFY changed) // whose templates they are; empty: the library's
    Q_PROPERTY(ImportPreviewModel *preview READ preview NOTIFY changed) // while one is open
    Q_PROPERTY(int reading MEMBER reading_ NOTIFY changed)              // photos that are being looked at
    Q_PROPERTY(int done READ done NOTIFY progressChanged)
    Q_PROPERTY(int total READ total NOTIFY progressChanged) // 0: nothing is being imported

public:
    enum Kind { Single, Collage, Batch };
    Q_ENUM(Kind)

    struct Services {
        ImportPreviewModel::Services preview;
        ImportArchive &archive;
        EventService &events;
        TemplateService &templates;
    };
    ImportModel(const Services &services, std::function<QString()> chosenEvent);

    ImportPreviewModel *preview() const { return preview_.get(); }
    int done() const { return services_.preview.import.done(); }
    int total() const { return services_.preview.import.total(); }
    bool isBusy() const { return reading_ > 0 || (preview_ && preview_->isBusy()); } // somebody waits for its prints

    // Looks at the photos. Then a template is asked for, or the preview opens. Whoever chooses others before that wants
    // these instead.
    Q_INVOKABLE void choosePhotos(int kind, const QStringList &paths);
    Q_INVOKABLE void chooseTemplate(const QString &id);
    Q_INVOKABLE void closePreview();

signals:
    void changed();
    void progressChanged();
    void templateWanted();

private:
    const PrintDesk &desk() const { return services_.preview.printing.desk(); }
    void work(QCoro::Task<> task);
    struct Choice {
        Kind kind = Single;
        QStringList photos;
        QString eventId = {}; // into which they go; empty: that of today
        PhotoMarks marks = {};
    };
    QCoro::Task<> check(Choice choice);
    QCoro::Task<> open(Choice choice, std::optional<Template> design);
    QString shownEvent() const;

    const Services services_;
    const std::function<QString()> chosenEvent_; // empty: none
    int choices_ = 0, reading_ = 0;
    Choice asking_; // for the template of these
    QList<OfferedTemplate> templates_;
    QString eventName_;
    std::unique_ptr<ImportPreviewModel> preview_;
};

// How the photos go into prints of a template with so many slots; 0: without slots.
QList<QStringList> sheetsOf(const QStringList &photos, ImportModel::Kind kind, int slotCount);
