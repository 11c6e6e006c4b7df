/*
 * Decides which page opens next and readies the session for it. A retake goes on with the ready
 * session, a usable template begins a new one, and otherwise the guest is sent to choose.
 */
#include "guest_screens/session_entrance.h"

#include "guest_screens/phone/phone_screens.h"

Navigator::Target SessionEntrance::open(const QVariantMap &arguments) {
    const Navigator::Target capture{"/session-flow", arguments};
    // At any other stage the retake is ignored and the call continues as an ordinary start.
    if (arguments.contains("retakeIndex") && session_.stage() == SessionFlow::Stage::Ready) {
        const int photo = arguments["retakeIndex"].toInt();
        if (photo == allPhotos)
            session_.changeDesign(session_.design());
        else
            session_.shootAgain(photo);
        return capture;
    }
    const Event *event = today_.event();
    const QString usual = event ? event->activeTemplateId : QString();
    const Template *design = templates_.findTemplate(arguments.value("templateId", usual).toString());
    // Only the event's usual template is turned down for having no photo slots; one named in the
    // arguments is accepted as it is.
    const bool isCard = design && !arguments.contains("templateId") && photoSlotCount(design->elements) == 0;
    if (!design || isCard) { // nobody has chosen a print without a photo
        QVariantMap choice = TemplateSelectionModel::argumentsFor(event);
        choice.insert(phoneSessionOf(arguments));
        return {"/template-select", choice};
    }
    session_.begin(*design);
    return capture;
}
