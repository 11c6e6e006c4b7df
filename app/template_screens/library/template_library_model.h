#pragma once

#include "core/navigator.h"
#include "template_screens/library/batch_import.h"
#include "template_screens/library/library_view.h"
#include "template_screens/library/template_cards.h"
#include "templates/cloud_template_service.h"
#include "ui/notice_service.h"

#include <QPointer>

// The operator's templates, in their series and folders. It follows the library: what was edited looks so here.
class TemplateLibraryModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool loaded READ isLoaded NOTIFY changed)
    Q_PROPERTY(int total READ total NOTIFY changed)
    Q_PROPERTY(int assets READ assets NOTIFY changed)
    Q_PROPERTY(QString filter READ filter NOTIFY changed)
    Q_PROPERTY(QString series READ series NOTIFY changed)
    Q_PROPERTY(QString folder READ folder NOTIFY changed)
    Q_PROPERTY(QString subfolder READ subfolder NOTIFY changed)
    Q_PROPERTY(QVariant counts READ counts NOTIFY changed)           // of templates, by what they have in common
    Q_PROPERTY(QVariant seriesChips READ seriesChips NOTIFY changed) // of {value, name, count}
    Q_PROPERTY(QVariant folderChips READ folderChips NOTIFY changed)
    Q_PROPERTY(QVariant subfolderChips READ subfolderChips NOTIFY changed)
    Q_PROPERTY(QVariant folders READ folders NOTIFY changed) // of {series, name, count, previews}
    Q_PROPERTY(
        bool unfolded READ isUnfolded WRITE setUnfolded NOTIFY changed) // templates without a group, below folders
    Q_PROPERTY(TemplateCards *cards READ cards CONSTANT)
    Q_PROPERTY(QVariant opened READ opened NOTIFY changed) // {series, name, count} of the folder in a dialog
    Q_PROPERTY(TemplateCards *openedCards READ openedCards CONSTANT)
    Q_PROPERTY(QString currentName READ currentName NOTIFY changed) // of the template that was tapped last
    Q_PROPERTY(bool selecting READ isSelecting NOTIFY changed)      // templates to delete
    Q_PROPERTY(int selected READ selected NOTIFY changed)
    Q_PROPERTY(bool publishing MEMBER publishing_ NOTIFY changed)
    Q_PROPERTY(BatchImport *batch READ batch NOTIFY batchChanged) // while its dialog is open

public:
    TemplateLibraryModel(TemplateService &templates, CloudTemplateService &cloud, NoticeService &notices,
                         Navigator &navigator);

    bool isLoaded() const { return loaded_; }
    int total() const { return int(templates_.templates().size()); }
    int assets() const { return int(templates_.assets().size()); }
    QString filter() const { return choice_.filter; }
    QString series() const { return choice_.series; }
    QString folder() const { return choice_.folder; }
    QString subfolder() const { return choice_.subfolder; }
    QVariantMap counts() const;
    QVariantList seriesChips() const;
    QVariantList folderChips() const;
    QVariantList subfolderChips() const;
    QVariantList folders() const;
    bool isUnfolded() const { return unfolded_; }
    void setUnfolded(bool unfolded);
    TemplateCards *cards() { return &cards_; }
    QVariantMap opened() const { return opened_; }
    TemplateCards *openedCards() { return &openedCards_; }
    QString currentName() const;
    bool isSelecting() const { return selecting_; }
    int selected() const { return int(selected_.size()); }
    BatchImport *batch() const { return batch_.get(); }

    Q_INVOKABLE void back() { navigator_.replaceRoute(Navigator::startPage); }
    Q_INVOKABLE void setFilter(const QString &filter) { choose({filter, {}, {}, {}}); }
    Q_INVOKABLE void setSeries(const QString &series) { choose({choice_.filter, series, {}, {}}); }
    Q_INVOKABLE void setFolder(const QString &folder) { choose({choice_.filter, choice_.series, folder, {}}); }
    Q_INVOKABLE void setSubfolder(const QString &subfolder);
    Q_INVOKABLE void widen(); // drops the narrowest choice

    Q_INVOKABLE void openFolder(const QString &series, const QString &name); // empty: none any more
    Q_INVOKABLE void tap(const QString &templateId);
    Q_INVOKABLE void toggle(const QString &templateId); // whether it will be deleted
    Q_INVOKABLE void edit(const QString &templateId);
    Q_INVOKABLE void setFavourite(const QString &templateId, bool favourite);

    Q_INVOKABLE void create(const QString &name);
    Q_INVOKABLE void openAi(); // whose template opens in the editor then
    Q_INVOKABLE void duplicate();
    Q_INVOKABLE void publish(); // the template that was tapped last
    Q_INVOKABLE void createGroup(const QString &name);
    Q_INVOKABLE void toggleSelecting();
    Q_INVOKABLE bool mayDelete(); // says why not
    Q_INVOKABLE void deleteSelected();
    Q_INVOKABLE void openBatch();
    Q_INVOKABLE void closeBatch();
    Q_INVOKABLE void tell(const QString &text) { notices_.info(text); }

signals:
    void changed();
    void batchChanged();

private:
    static QCoro::Task<> load(TemplateService *templates, QPointer<TemplateLibraryModel> self);
    static QCoro::Task<> editFromAi(Navigator *navigator, QPointer<TemplateLibraryModel> self);
    QCoro::Task<> publishNow(Template design);
    void choose(const LibraryChoice &choice);
    void update();
    TemplateCardFacts factsOf(const Template &design) const;
    void change(std::function<void(TemplateLibrary &)> edit, std::function<void()> then = {});

    TemplateService &templates_;
    CloudTemplateService &cloud_;
    NoticeService &notices_;
    Navigator &navigator_;
    bool loaded_ = false;
    LibraryChoice choice_;
    LibraryView view_; // points into the service's list, so it is made anew with each change of that
    bool unfolded_ = false;
    TemplateCards cards_, openedCards_;
    QVariantMap opened_;
    QString currentId_;
    bool selecting_ = false;
    QStringList selected_;
    bool publishing_ = false;
    std::unique_ptr<BatchImport> batch_;
};
