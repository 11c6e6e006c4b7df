#include "shell/application/template_screens.h"

#include "template_screens/editor/template_editor_model.h"
#include "template_screens/library/template_library_model.h"

TemplateScreensRoom::TemplateScreensRoom(Core &core, TemplateRoom &templates) {
    core.routes.setPage(
        "/template-library", "TemplateScreens/library/TemplateLibraryPage", [&core, &templates](PageHandle &) {
            return std::make_unique<TemplateLibraryModel>(templates.templates, core.notices, core.navigator);
        });
    for (const char *const route : {"/template-editor", "/template-full-editor"})
        core.routes.setPage(route, "TemplateScreens/editor/TemplateEditorPage", [&core, &templates](PageHandle &page) {
            return std::make_unique<TemplateEditorModel>(templates.templates, templates.engine, templates.fonts,
                                                         core.notices, page, core.paths.dataFolder() + "/exports");
        });
}
