/*
 * Lets today's event decide whether phones may steer the booth, and joins the capture and compose
 * pages to it. Each join wraps the page's model in a screen object of its own and adds that to the
 * booth under the model's address.
 */
#include "shell/application/phones.h"

#include "guest_screens/phone/capture_on_phones.h"
#include "guest_screens/phone/print_on_phones.h"
#include "guest_screens/start/template_selection_model.h"

// Empty when there is no event today or its remote control is off. Otherwise printing is told
// apart from steering: control on and print off gives the event's id with false.
static std::optional<RemoteBooth::Event> steerableEvent(const EventOfToday &today) {
    const Event *event = today.event();
    if (!event || !event->welcome.remoteControlEnabled) return {};
    return RemoteBooth::Event{event->id, event->welcome.remotePrintEnabled};
}

// The event is asked for through a function, so a change of today's event or its settings counts
// without building the booth anew.
PhoneRoom::PhoneRoom(Core &core, AccountRoom &account, EventsRoom &events, TemplateRoom &templates, CloudRoom &cloud)
    : booth(account.api, core.config, core.mode, [&events] { return steerableEvent(events.today); }, {}),
      templates(booth, events.today, templates.templates, templates.compose), core_(core), events_(events),
      cloud_(cloud) {}

void PhoneRoom::join(CaptureScreenModel &model, PageHandle &page) {
    const QVariantMap templateArguments =
        TemplateSelectionModel::argumentsFor(eventOf(page, events_.events, events_.today));
    const auto screen =
        std::make_shared<CaptureOnPhones>(booth, model, core_.locale, core_.navigator, templateArguments, page);
    booth.add(&model, CaptureOnPhones::screen(screen));
}

void PhoneRoom::join(ComposePreviewModel &model, const std::shared_ptr<GuestPrint> &print, PageHandle &page) {
    // Only the cloud is captured, by reference, so it must outlive the page. The status is looked
    // up by the group's batch at each call.
    const PhoneAlbum album = [&cloud = cloud_](const PhotoGroup &group, bool isComposing) {
        return cloud.uploads.uploadStatusSummary(group.batch, isComposing);
    };
    const auto screen = std::make_shared<PrintOnPhones>(booth, model, print, core_.locale, album, page);
    booth.add(&model, PrintOnPhones::screen(screen));
}
