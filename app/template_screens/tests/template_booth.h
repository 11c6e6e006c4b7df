/*
 * Assembles the services behind the template screens, so that tests and benchmarks can build page
 * models without the application. The constructor signs on as admin and opens the library route;
 * edit() then opens the editor route on top and returns a model for it.
 */
#pragma once

#include "base/wait.h"
#include "platform/app_paths/app_paths.h"
#include "template_screens/editor/template_editor_model.h"
#include "template_screens/library/template_library_model.h"
#include "templates/tests/cloud_booth.h"

#include <QTemporaryDir>

// A base of its own, listed before CloudBooth, so that the folder exists when its path is passed
// on and is deleted last.
struct BoothFolder {
    QTemporaryDir folder;
};

// What the pages of this room need, with an operator on the way to them. It knows no server unless it is told of one.
struct TemplateBooth : BoothFolder, CloudBooth {
    TemplateCompose compose{templates, fonts, [](const Template &) { return 0; }};
    NoticeService notices;
    PrintHistoryStore prints{folder.filePath("prints")};
    // No drivers at all, so print jobs stay waiting.
    PrinterList printers{std::vector<std::unique_ptr<PrintDriver>>()};
    PrinterService printing{prints, printers, {}};
    PrinterProfileService profiles{preferences};
    LocaleService locale{preferences, AppPaths::shipped("lib/l10n")};
    QString eventCode; // none while the event has no album
    PrintComposer composer{compose,
                           [](QByteArray, QString, QString) -> QCoro::Task<PhotoNumber> { throw Problem("no photo"); },
                           [](const QString &) { return QUrl(); }};
    AppModeHolder mode;
    Navigator navigator{mode};
    // Belongs to the latest edit(); the next call replaces it.
    std::unique_ptr<PageHandle> page;

    explicit TemplateBooth(const QString &authority = {}) : CloudBooth(authority, folder.path()) {
        async::wait(locale.load());
        mode.set(AppMode::admin);
        navigator.setRoutes({"/dashboard", "/template-library", "/template-editor", "/cloud-templates"});
        navigator.openRoute("/template-library");
    }
    ~TemplateBooth() {
        // Stopped while the members it uses still exist.
        printing.stop();
        end();
    }
    std::unique_ptr<TemplateEditorModel> edit(const QString &id) {
        navigator.openRoute("/template-editor", {{"templateId", id}});
        page = std::make_unique<PageHandle>(navigator, navigator.pages().last());
        // The event code is read at each call, so a test may set it after the editor has opened.
        const EditorPrinting::Booth booth{
            {printing, profiles, notices, locale}, composer, [this](const QString &) { return eventCode; }};
        return std::make_unique<TemplateEditorModel>(
            TemplateEditorModel::Services{templates, cloud, compose, fonts, notices}, *page, folder.filePath("exports"),
            booth);
    }
};
