/*
 * Declares the one object that the editor's page binds to and calls. Layer edits such as
 * duplicate() and select() go straight to document_, and reads such as canUndo() come back from
 * it, so the edited state lives there and not in the model. Library, files, fonts, printing and
 * slot search are member objects, handed out by pointer. Loading, saving and publishing are
 * coroutines; the progress of the last two is in flags that share the signal savingChanged.
 */
#pragma once

#include "core/page_handle.h"
#include "template_screens/editor/editor_files.h"
#include "template_screens/editor/editor_fonts.h"
#include "template_screens/editor/editor_library.h"
#include "template_screens/editor/editor_printing.h"
#include "template_screens/editor/slot_search.h"
#include "templates/cloud_template_service.h"
#include "templates/template_compose.h"
#include "ui/notice_service.h"

// What the editor's page shows of the template under edit, and the ways to change it. Values come and go under the
// names that stored templates have for them.
class TemplateEditorModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(EditorState *document READ document CONSTANT)
    Q_PROPERTY(EditorLibrary *library READ library CONSTANT)
    Q_PROPERTY(EditorFiles *files READ files CONSTANT)
    Q_PROPERTY(EditorFonts *fonts READ fonts CONSTANT)
    Q_PROPERTY(EditorPrinting *printing READ printing CONSTANT)
    Q_PROPERTY(SlotSearch *slotSearch READ slotSearch CONSTANT)
    Q_PROPERTY(bool loaded READ isLoaded NOTIFY changed)
    Q_PROPERTY(TemplatePreview preview READ preview NOTIFY changed) // as it will print
    Q_PROPERTY(qreal aspect READ aspect NOTIFY changed)
    Q_PROPERTY(QVariant design READ design NOTIFY changed)
    Q_PROPERTY(QVariant element READ element NOTIFY elementChanged) // the selected one; empty: none
    Q_PROPERTY(QVariant paper READ paper NOTIFY changed)
    Q_PROPERTY(QVariant papers READ papers CONSTANT) // of {key, panorama}
    Q_PROPERTY(bool canUndo READ canUndo NOTIFY changed)
    Q_PROPERTY(bool canRedo READ canRedo NOTIFY changed)
    Q_PROPERTY(bool saving READ isSaving NOTIFY savingChanged)
    Q_PROPERTY(bool publishing READ isPublishing NOTIFY savingChanged)
    Q_PROPERTY(QStringList unsaved READ unsaved NOTIFY unsavedChanged) // asks before the page is left

public:
    // References only, so a copy of this costs little, but what it names must outlive the model.
    struct Services {
        TemplateService &templates;
        CloudTemplateService &cloud;
        TemplateCompose &compose;
        // Has no reference of its own among the members, unlike the other four; fonts_ is the
        // page's EditorFonts.
        FontCatalog &fonts;
        NoticeService &notices;
    };
    TemplateEditorModel(const Services &services, PageHandle &page, const QString &exportFolder,
                        const EditorPrinting::Booth &printing);

    // This getter and the five below give addresses of members. They stay the same for the model's
    // whole life, as CONSTANT demands, and must not be kept beyond it.
    EditorState *document() { return &document_; }
    EditorLibrary *library() { return &library_; }
    EditorFiles *files() { return &files_; }
    EditorFonts *fonts() { return &fonts_; }
    EditorPrinting *printing() { return &printing_; }
    SlotSearch *slotSearch() { return &slotSearch_; }
    // There is no flag to keep in step: the model counts as loaded as soon as document_ holds
    // something.
    bool isLoaded() const { return document_.count() > 0; }
    TemplatePreview preview() const;
    // Without a loaded document there is no current state to measure, so the page gets a square
    // until then.
    qreal aspect() const { return isLoaded() ? canvasAspect(document_.current()) : 1; }
    QJsonObject design() const;
    QJsonObject element() const;
    QVariantMap paper() const;
    QVariantList papers() const;
    bool canUndo() const { return document_.canUndo(); }
    bool canRedo() const { return document_.canRedo(); }
    bool isSaving() const { return saving_; }
    bool isPublishing() const { return publishing_; }
    const QStringList &unsaved() const { return unsaved_; }

    Q_INVOKABLE void add(const QString &type);
    Q_INVOKABLE void addPhotoNumber();
    // The calls that forward to document_ emit nothing here. Bindings refresh only when one of
    // this class's signals follows.
    Q_INVOKABLE void duplicate() { document_.duplicateSelected(); }
    Q_INVOKABLE void remove() { document_.deleteSelected(); }
    Q_INVOKABLE void moveToEnd(bool front) { document_.moveSelected(front); }
    Q_INVOKABLE void moveLayer(const QString &id, int by) { document_.moveLayer(id, by); }
    Q_INVOKABLE void select(const QString &id) { document_.select(id); }
    Q_INVOKABLE void setElement(const QJsonObject &values); // of the selected one
    // Takes an id, so a layer can be changed without being the selected one, as with moveLayer().
    Q_INVOKABLE void setLayer(const QString &id, const QJsonObject &values);
    Q_INVOKABLE void scaleImage(double percent);
    Q_INVOKABLE void sizeImage(bool width, double percent);
    Q_INVOKABLE void stretchImage(bool on);

    Q_INVOKABLE void setDesign(const QJsonObject &values);
    Q_INVOKABLE void choosePaper(const QString &size);
    Q_INVOKABLE void setCustomPaper(double widthInches, double heightInches);
    Q_INVOKABLE void setDpi(int dpi);
    Q_INVOKABLE void setDuplex(bool on);
    Q_INVOKABLE void restoreBackground();

    Q_INVOKABLE void undo();
    Q_INVOKABLE void redo();
    Q_INVOKABLE void reset();
    Q_INVOKABLE bool hasPrinter(); // if not, saving asks first
    // A method has no notify signal, so a binding won't follow when the cloud is switched on or
    // off. Ask again at the time of need.
    Q_INVOKABLE bool mayPublish() const { return cloud_.isOn(); }
    Q_INVOKABLE void save(bool publishes);
    Q_INVOKABLE void goBack() { page_.close(); }
    Q_INVOKABLE void leave(); // without the unsaved edits
    Q_INVOKABLE void tellLocked();

signals:
    void changed();
    void elementChanged();
    void savingChanged();
    void unsavedChanged();
    void photoNumberAdded(); // whose properties the operator wants to see

private:
    QCoro::Task<> saveNow(bool publishes);
    // Takes the template by value: the coroutine's frame then owns a copy that later edits can't
    // alter while it waits. The id in load() is held the same way.
    QCoro::Task<> publishNow(Template saved);
    QCoro::Task<> load(QString templateId);
    void follow();
    void setElementOf(const TemplateElement &element, const QJsonObject &values);

    TemplateService &templates_;
    CloudTemplateService &cloud_;
    TemplateCompose &compose_;
    NoticeService &notices_;
    PageHandle &page_;
    // Members are built in this order and destroyed in reverse, so document_ exists before the
    // five helpers below and outlasts them. Keep it first among them.
    EditorState document_;
    EditorLibrary library_;
    EditorFiles files_;
    EditorFonts fonts_;
    EditorPrinting printing_;
    SlotSearch slotSearch_;
    bool saving_ = false, publishing_ = false; // never both
    QStringList unsaved_;
    // May be empty, and calling an empty std::function throws, so test it before the call.
    std::function<void()> leave_;
};
