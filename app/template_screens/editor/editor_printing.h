#pragma once

#include "print_screens/binding/printer_binding_model.h"
#include "print_screens/binding/template_test_print_model.h"
#include "template_screens/editor/editor_state.h"
#include "templates/print_composer.h"
#include "templates/template_service.h"

#include <QTemporaryDir>

// What the editor does with printers: it chooses those that share the template's prints, and prints one test copy of
// the template as it is on the canvas.
class EditorPrinting : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(PrinterBindingModel *binding READ binding CONSTANT)
    Q_PROPERTY(TemplateTestPrintModel *test READ test NOTIFY changed) // once its picture is ready
    Q_PROPERTY(bool testing MEMBER testing_ NOTIFY changed)           // from the first press to the outcome

public:
    struct Booth {
        PrintDesk printers;
        PrintComposer &composer;
        // Of the present event, on prints of this template; empty without an event or its album.
        std::function<QString(const QString &templateId)> eventCode;
    };
    EditorPrinting(EditorState &document, TemplateService &templates, const Booth &booth);

    PrinterBindingModel *binding() { return &binding_; }
    TemplateTestPrintModel *test() const { return test_.get(); }

    Q_INVOKABLE void prepareTest();
    Q_INVOKABLE void closeTest(); // its dialog is closed: it ends, unless it was confirmed

signals:
    void changed();

private:
    void follow();
    QCoro::Task<> prepareNow();
    void endTest(const QString &message = {}, NoticeService::Tone tone = NoticeService::Problem);

    EditorState &document_;
    TemplateService &templates_;
    const Booth booth_;
    PrinterBindingModel binding_;
    const QTemporaryDir folder_; // for the test copies
    std::unique_ptr<TemplateTestPrintModel> test_;
    bool testing_ = false;
};
