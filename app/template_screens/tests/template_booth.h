#pragma once

#include "base/wait.h"
#include "platform/app_paths/app_paths.h"
#include "template_screens/editor/template_editor_model.h"
#include "template_screens/library/template_library_model.h"

#include <QTemporaryDir>

// What the pages of this room need, with an operator on the way to them.
struct TemplateBooth {
    QTemporaryDir folder;
    PreferencesStore preferences{folder.filePath("preferences.sqlite")};
    TemplateService templates{preferences, folder.filePath("pictures")};
    FontCatalog fonts{folder.filePath("fonts")};
    TemplateCompose engine{templates, fonts, [](const Template &) { return 0; }};
    NoticeService notices;
    PrintHistoryStore prints{folder.filePath("prints")};
    PrinterList printers{std::vector<std::unique_ptr<PrintDriver>>()};
    PrinterService printing{prints, printers, {}};
    PrinterProfileService profiles{preferences};
    LocaleService locale{preferences, AppPaths::shipped("lib/l10n")};
    QString eventCode; // none while the event has no album
    PrintComposer composer{engine,
                           [](QByteArray, QString, QString) -> QCoro::Task<PhotoNumber> { throw Problem("no photo"); },
                           [](const QString &, const BatchId &) { return QUrl(); }};
    AppModeHolder mode;
    Navigator navigator{mode};
    std::unique_ptr<PageHandle> page;

    TemplateBooth() {
        async::wait(locale.load());
        mode.set(AppMode::admin);
        navigator.setRoutes({"/dashboard", "/template-library", "/template-editor"});
        navigator.openRoute("/template-library");
    }
    ~TemplateBooth() {
        printing.stop();
        async::finishAll(std::chrono::seconds(10));
    }
    std::unique_ptr<TemplateEditorModel> edit(const QString &id) {
        navigator.openRoute("/template-editor", {{"templateId", id}});
        page = std::make_unique<PageHandle>(navigator, navigator.pages().last());
        const EditorPrinting::Booth booth{
            {printing, profiles, notices, locale}, composer, [this](const QString &) { return eventCode; }};
        return std::make_unique<TemplateEditorModel>(templates, engine, fonts, notices, *page,
                                                     folder.filePath("exports"), booth);
    }
};
