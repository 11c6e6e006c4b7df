#include "guest_screens/session_entrance.h"

#include "guest_screens/start/template_selection_model.h"

Navigator::Target SessionEntrance::open(const QVariantMap &arguments) {
    const Navigator::Target capture{"/session-flow", arguments};
    if (arguments.contains("retakeIndex") && session_.stage() == SessionFlow::Stage::Ready) {
        session_.shootAgain(arguments["retakeIndex"].toInt());
        return capture;
    }
    const Event *event = events_.activeEvent();
    const QString usual = event ? event->activeTemplateId : QString();
    const Template *design = templates_.findTemplate(arguments.value("templateId", usual).toString());
    if (!design) return {"/template-select", TemplateSelectionModel::argumentsFor(event)};
    session_.begin(*design);
    return capture;
}
