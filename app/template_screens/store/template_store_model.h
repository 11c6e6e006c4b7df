/*
 * Connects the store page to the cloud: QML reads the properties, sends the taps and shows the two
 * row lists. Taps on series and folders end in choose(), which narrows view_, while installations
 * go through installThen(), which notes them in installing_ so that the cards can show them. The
 * properties that can change share the signal changed(), so code that alters their state has to
 * call update() or emit it.
 */
#pragma once

#include "core/locale_service.h"
#include "core/navigator.h"
#include "template_screens/library/library_view.h"
#include "template_screens/store/store_rows.h"
#include "templates/cloud_template_service.h"
#include "ui/notice_service.h"

#include <QPointer>

// The templates in the maker's cloud, as the operator looks through them. Looking installs nothing.
class TemplateStoreModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool loading MEMBER loading_ NOTIFY changed)
    Q_PROPERTY(QString problem MEMBER problem_ NOTIFY changed) // why there is no list
    Q_PROPERTY(bool syncing MEMBER syncing_ NOTIFY changed)
    Q_PROPERTY(bool ownOnly READ isOwnOnly WRITE setOwnOnly NOTIFY changed) // those of the booth's store
    Q_PROPERTY(QString series READ series NOTIFY changed)
    Q_PROPERTY(QString folder READ folder NOTIFY changed)
    Q_PROPERTY(QString subfolder READ subfolder NOTIFY changed)
    Q_PROPERTY(QVariant seriesChips READ seriesChips NOTIFY changed) // of {value, name, count}
    Q_PROPERTY(QVariant folderChips READ folderChips NOTIFY changed)
    Q_PROPERTY(QVariant subfolderChips READ subfolderChips NOTIFY changed)
    Q_PROPERTY(int visible READ visible NOTIFY changed)
    Q_PROPERTY(int ungrouped READ ungrouped NOTIFY changed)
    Q_PROPERTY(bool unfolded READ isUnfolded WRITE setUnfolded NOTIFY changed)
    Q_PROPERTY(StoreRows *rows READ rows CONSTANT)
    Q_PROPERTY(QVariant opened READ opened NOTIFY changed) // {series, name, count} of the folder in a dialog
    Q_PROPERTY(StoreRows *openedRows READ openedRows CONSTANT)
    Q_PROPERTY(StoreCard looked READ looked NOTIFY changed) // at the template in the dialog; without an id: none

public:
    // References only, so each of these has to outlive the model.
    struct Services {
        CloudTemplateService &cloud;
        TemplateService &templates;
        const LocaleService &locale;
        NoticeService &notices;
        Navigator &navigator;
    };
    // Starts to load the list at once.
    explicit TemplateStoreModel(const Services &services);

    bool isOwnOnly() const { return ownOnly_; }
    void setOwnOnly(bool ownOnly);
    QString series() const { return choice_.series; }
    QString folder() const { return choice_.folder; }
    QString subfolder() const { return choice_.subfolder; }
    QVariantList seriesChips() const;
    QVariantList folderChips() const;
    QVariantList subfolderChips() const { return chipsFor(view_.inFolder, view_.subfolders); }
    int visible() const { return view_.visible; }
    // Above 0, the bar for templates without a folder appears below the folders.
    int ungrouped() const { return int(view_.ungrouped.size()); }
    bool isUnfolded() const { return unfolded_; }
    void setUnfolded(bool unfolded);
    // The row lists are members, so QML keeps the same object while their contents change.
    StoreRows *rows() { return &rows_; }
    QVariantMap opened() const { return opened_; }
    StoreRows *openedRows() { return &openedRows_; }
    StoreCard looked() const;

    Q_INVOKABLE void refresh();
    Q_INVOKABLE void syncNames();
    // The filter of the choice stays empty in the store. Folder and subfolder are dropped, as they
    // belong to the former series.
    Q_INVOKABLE void setSeries(const QString &series) { choose({{}, series, {}, {}}); }
    // Keeps the series and drops the subfolder.
    Q_INVOKABLE void setFolder(const QString &folder) { choose({{}, choice_.series, folder, {}}); }
    Q_INVOKABLE void setSubfolder(const QString &subfolder);
    Q_INVOKABLE void openFolder(const QString &series, const QString &name); // empty: none any more
    Q_INVOKABLE void look(const QString &templateId);                        // the same
    Q_INVOKABLE void install(const QString &templateId) { installThen(templateId, false); }
    Q_INVOKABLE bool isHere(const QString &templateId) const; // so that it can be edited
    Q_INVOKABLE void edit(const QString &templateId);         // after it was installed, if need be
    Q_INVOKABLE void back() { services_.navigator.replaceRoute(Navigator::startPage); }
    Q_INVOKABLE void openLibrary() { services_.navigator.openRoute("/template-library"); }

    // Null until the first good list. Whoever needs a set longer copies the pointer, so an older
    // one lives on while a view or an installation holds it.
    const std::shared_ptr<CloudBundles> &bundles() const { return bundles_; } // of the present list

signals:
    void changed();
    // Emitted when bundles() already returns the new set.
    void bundlesChanged();

private:
    void load();
    // Also awaited by syncNow(). A failure of the list ends in problem_ and isn't thrown on.
    QCoro::Task<> loadNow();
    QCoro::Task<> syncNow();
    // With `edits` the editor opens afterwards. An installation that is already running isn't
    // started twice.
    void installThen(const QString &templateId, bool edits);
    // Goes on without the page.
    static QCoro::Task<> installNow(QPointer<TemplateStoreModel> self, CloudTemplateService &cloud, CloudTemplate entry,
                                    std::shared_ptr<CloudBundles> bundles);
    void choose(const LibraryChoice &choice);
    // Derives the view and the rows from the state and emits changed().
    void update();
    StoreCard cardOf(const CloudTemplate &entry) const;
    QVariantList cardsOf(const QList<const CloudTemplate *> &entries) const;
    QString text(const char *key, const QVariantMap &values = {}) const { return services_.locale.text(key, values); }

    const Services services_;
    bool loading_ = false, syncing_ = false, ownOnly_ = false, unfolded_ = false;
    QString problem_;
    // Replaced as a whole, and only by loadNow(); update() has to follow, because of the pointers
    // in `view_`.
    QList<CloudTemplate> entries_;
    std::shared_ptr<CloudBundles> bundles_;
    // What the operator has narrowed the list to; empty fields narrow nothing in the store's own
    // setters.
    LibraryChoice choice_;
    StoreView view_;                  // points into `entries_`
    // Has a key only while that template is being installed.
    QHash<QString, bool> installing_; // whether the editor opens then
    StoreRows rows_, openedRows_;
    // Empty while no folder is open. Series and name identify the folder when update() looks for
    // it again.
    QVariantMap opened_;
    // Only the id, so that looked() can fetch the present entry and its installed version.
    QString looked_;
};
