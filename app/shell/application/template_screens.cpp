/*
 * Registers the routes of the operator's template pages. Constructing the room builds no page
 * model: a route gets a factory that makes a new one at each call, from services that mostly
 * belong to other rooms. The factories hold those rooms by reference, so the rooms must stay alive
 * and in place as long as a page can be opened.
 */
#include "shell/application/template_screens.h"

#include "template_screens/ai/ai_template_model.h"
#include "template_screens/editor/template_editor_model.h"
#include "template_screens/library/template_library_model.h"
#include "template_screens/store/template_store_model.h"

TemplateScreensRoom::TemplateScreensRoom(Core &core, AccountRoom &account, EventsRoom &events, TemplateRoom &templates,
                                         PrintingRoom &printing)
    : aiJobs(account.api, account.machine) {
    // Captures `this` because the job client is a member here, shared by the models this route
    // makes; the other factories do without it.
    core.routes.setPage("/ai-template", {"TemplateScreens/ai/AiTemplatePage", "ai_tpl_title", RouteTable::FullWindow},
                        [this, &core, &templates](PageHandle &page) {
                            return std::make_unique<AiTemplateModel>(aiJobs, templates.templates, core.locale, page);
                        });
    core.routes.setPage("/template-library", "TemplateScreens/library/TemplateLibraryPage",
                        [&core, &templates](PageHandle &) {
                            return std::make_unique<TemplateLibraryModel>(templates.templates, templates.cloud,
                                                                          core.notices, core.navigator);
                        });
    core.routes.setPage("/cloud-templates", "TemplateScreens/store/TemplateStorePage",
                        [&core, &templates](PageHandle &) {
                            return std::make_unique<TemplateStoreModel>(TemplateStoreModel::Services{
                                templates.cloud, templates.templates, core.locale, core.notices, core.navigator});
                        });
    // Looks up today's event and albumAddress at each call, not now: the event may change while
    // the editor is open, and the address function may be put in after this constructor has run.
    // Without an event the result is an empty string, so callers must be ready for that.
    const auto eventCode = [&events, &templates](const QString &templateId) {
        const Event *event = events.today.event();
        return event ? eventCodeAddress(templates.albumAddress(event->id), templateId) : QString();
    };
    // A local that is gone when the constructor ends, which is why the editor's factory below
    // captures it by value. A reference would dangle by the time a page opens.
    const EditorPrinting::Booth printers{
        {printing.service, printing.profiles, core.notices, core.locale}, templates.composer, eventCode};
    // No button leads to the second name: it is for SK_ROUTE.
    for (const char *const route : {"/template-editor", "/template-full-editor"})
        core.routes.setPage(route,
                            {"TemplateScreens/editor/TemplateEditorPage", "home_edit_template", RouteTable::FullWindow},
                            [&core, &templates, printers](PageHandle &page) {
                                return std::make_unique<TemplateEditorModel>(
                                    TemplateEditorModel::Services{templates.templates, templates.cloud,
                                                                  templates.compose, templates.fonts, core.notices},
                                    page, core.paths.dataFolder() + "/exports", printers);
                            });
}
