#pragma once

#include "gallery/ai_effect_model.h"
#include "gallery/import_composer.h"

#include <QAbstractListModel>
#include <QtQml/qqmlregistration.h>

// A place for a photo in the template, as a part of its canvas.
struct ImportSlot {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(int photo MEMBER photo) // by position
    Q_PROPERTY(QRectF rect MEMBER rect)

public:
    int photo = 0;
    QRectF rect;
    bool operator==(const ImportSlot &) const = default;
};

// What ImportPreviewDialog shows: the prints of an import before anything is kept. They are made one after the other,
// the one on the screen first; each change of a photo's place, the layers or the retouching makes them anew.
class ImportPreviewModel : public QAbstractListModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by a page's model")
    Q_PROPERTY(QString kind MEMBER kind_ CONSTANT)    // "single", "collage" or "batch"
    Q_PROPERTY(QString subject READ subject CONSTANT) // the template's or the photo's name
    Q_PROPERTY(int count READ count CONSTANT)
    Q_PROPERTY(int current MEMBER current_ WRITE setCurrent NOTIFY changed)
    Q_PROPERTY(bool composed READ isComposed CONSTANT) // into a template
    Q_PROPERTY(double shape READ shape CONSTANT)       // of the template: width / height
    Q_PROPERTY(QList<ImportSlot> places MEMBER slots_ CONSTANT)
    Q_PROPERTY(int ready READ ready NOTIFY changed) // prints that are up to date
    Q_PROPERTY(bool busy READ isBusy NOTIFY changed)
    Q_PROPERTY(QString problem MEMBER problem_ NOTIFY changed)
    Q_PROPERTY(int layer READ layer WRITE setLayer NOTIFY changed) // 0: as the template says; 1: below, 2: above
    Q_PROPERTY(bool beauty READ hasBeauty WRITE setBeauty NOTIFY changed)
    Q_PROPERTY(bool moved READ isMoved NOTIFY changed)
    Q_PROPERTY(QVariant printerPicker READ printerPicker CONSTANT) // a PrinterPickerModel
    Q_PROPERTY(AiEffectModel *effect READ effect NOTIFY changed)   // while AI styles are chosen for the current print

public:
    struct Services {
        ImportComposer::Services composer;
        PhotoImport &import;
        GalleryPrinting &printing;
        QString temporaryFolder;
        AiEffectModel::Services styles;
    };
    // Without a design, each group is one photo that stays as it is, and whoever only looks at it needs no event.
    ImportPreviewModel(const Services &services, QList<QStringList> groups, std::optional<Template> design,
                       QString eventId, QString kind, PhotoMarks marks = {});

    const QString &subject() const { return order_.subject; }
    int count() const { return int(order_.sheets.size()); }
    void setCurrent(int current);
    bool isComposed() const { return design_.has_value(); }
    double shape() const { return design_ ? canvasAspect(*design_) : 1; }
    int ready() const { return count() - int(stale_.size()); }
    bool isBusy() const { return (!stale_.isEmpty() || !moved_.isEmpty()) && problem_.isEmpty(); }
    int layer() const { return int(style_.layer); }
    void setLayer(int layer);
    bool hasBeauty() const { return style_.isRetouched; }
    void setBeauty(bool beauty);
    bool isMoved() const;
    const QString &problem() const { return problem_; }

    // A photo's place in its slot: `scale` 1 fills it, and the offsets are parts of the slot.
    Q_INVOKABLE void place(int sheet, int photo, double scale, double x, double y);
    Q_INVOKABLE QVariantList placeOf(int sheet, int photo) const; // scale, x, y
    Q_INVOKABLE QUrl photoOf(int sheet, int photo) const;
    Q_INVOKABLE void resetPlaces();
    Q_INVOKABLE void retry();
    Q_INVOKABLE void import(int copies); // 0: without printing
    QVariant printerPicker() { return QVariant::fromValue(&picker_); }
    AiEffectModel *effect() const { return effect_.get(); }
    Q_INVOKABLE void style();
    Q_INVOKABLE void closeEffect();

    int rowCount(const QModelIndex & = {}) const override { return count(); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

signals:
    void changed();
    void started(); // the import goes on by itself

private:
    QCoro::Task<> order(int copies);
    QCoro::Task<> openEffect(int sheet);
    static QCoro::Task<> keepBehind(Services services, ImportOrder order, int sheet, StyledPrint styled,
                                    NoticeService::Answer answer);
    void makeAnew(const QList<int> &sheets);
    bool isReady(int sheet) const { return !stale_.contains(sheet) && !moved_.contains(sheet); }
    int next() const;
    QCoro::Task<> work();

    const Services services_;
    const QString kind_;
    ImportOrder order_;
    const std::optional<Template> design_;
    std::shared_ptr<ImportComposer> composer_;
    ImportComposer::Style style_;
    QList<ImportSlot> slots_;
    QSet<int> stale_;
    QSet<int> moved_;     // their photos were just moved: they become stale when these rest
    QList<int> versions_; // of each sheet: a change while it is made starts it again
    int current_ = 0;
    bool isWorking_ = false;
    bool isOrdered_ = false;
    QString problem_;
    PrinterPickerModel picker_;
    std::unique_ptr<AiEffectModel> effect_;
    QTimer rest_;
};
