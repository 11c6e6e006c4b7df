#pragma once

#include "template_screens/editor/editor_state.h"
#include "template_screens/editor/slot_editor.h"
#include "templates/template_service.h"
#include "ui/notice_service.h"

// From a designed picture to photo slots at its openings, in the template under edit. Whatever happens to that template
// meanwhile, nothing is applied to another one.
class SlotSearch : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool busy READ isBusy NOTIFY changed)
    Q_PROPERTY(QString status READ status NOTIFY changed)     // the key of a text
    Q_PROPERTY(SlotEditor *editor READ editor NOTIFY changed) // while the operator checks the openings

public:
    SlotSearch(EditorState &document, TemplateService &templates, NoticeService &notices);

    bool isBusy() const { return busy_; }
    const QString &status() const { return status_; }
    SlotEditor *editor() const { return editor_.get(); }

    // Begins with the selected picture. If none is, a page asks where to look: "background" or "file".
    Q_INVOKABLE QString start();
    Q_INVOKABLE void searchBackground();
    Q_INVOKABLE void searchSelected();
    Q_INVOKABLE void searchFile(const QString &file);
    Q_INVOKABLE void finish(bool apply); // the operator has checked the openings

signals:
    void changed();

private:
    struct Source { // what is searched, and where it stood
        QString name;
        std::function<QByteArray()> read;
        QString templateId, elementId, assetPath = {}; // the last two are empty for a new file
    };
    struct Target { // what becomes of the template
        Template design;
        TemplateElement picture;
        std::optional<TemplateAsset> asset; // to keep with it
    };

    void searchElement(const TemplateElement &element);
    void run(Source source);
    QCoro::Task<> search(Source source);
    QCoro::Task<> apply();
    Target targetOf(const SlotChoice &choice) const;
    bool isStillThere() const; // says so if not
    void closeEditor();
    void end();
    void setStatus(const QString &status);

    EditorState &document_;
    TemplateService &templates_;
    NoticeService &notices_;
    bool busy_ = false;
    QString status_;
    Source source_;
    std::unique_ptr<SlotEditor> editor_;
};
