#pragma once

#include "printing/printer_profile_service.h"
#include "template_screens/editor/editor_state.h"
#include "templates/font_catalog.h"
#include "templates/template_service.h"
#include "ui/notice_service.h"

// What the editor takes from files and gives to them: templates, and pictures of the library.
class EditorFiles : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QVariant assets READ assets NOTIFY changed) // of {id, name, preview}

public:
    EditorFiles(EditorState &document, TemplateService &templates, FontCatalog &fonts,
                const PrinterProfileService &printers, NoticeService &notices, QString exportFolder);

    QVariantList assets() const;

    Q_INVOKABLE QVariantMap asset(const QString &id) const; // empty if the library has none
    Q_INVOKABLE void addPicture(const QString &file);       // as an element on top of the others
    Q_INVOKABLE void showAsset(const QString &id);          // in the selected element
    Q_INVOKABLE void addAssets(const QStringList &files);
    Q_INVOKABLE void importTemplate(const QString &file);
    Q_INVOKABLE void exportTemplate();
    Q_INVOKABLE QString exportFolder() const; // empty: nothing has been exported yet
    Q_INVOKABLE QString pngNameOf(const QString &assetId) const;
    Q_INVOKABLE void exportPng(const QString &assetId, const QString &file);

signals:
    void changed();

private:
    // Starts a task; the first words of a failure's notice are `failed`.
    void run(QCoro::Task<> task, const QString &failed);

    EditorState &document_;
    TemplateService &templates_;
    FontCatalog &fonts_;
    const PrinterProfileService &printers_;
    NoticeService &notices_;
    const QString exportFolder_;
};
