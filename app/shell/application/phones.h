#pragma once

#include "guest_screens/phone/phone_card_model.h"
#include "guest_screens/phone/phone_templates.h"
#include "shell/application/cloud.h"
#include "shell/application/templates.h"

class CaptureScreenModel;
class ComposePreviewModel;
class GuestPrint;

// Guests who steer the booth from their own phones.
struct PhoneRoom {
    PhoneRoom(Core &core, AccountRoom &account, EventsRoom &events, TemplateRoom &templates, CloudRoom &cloud);

    RemoteBooth booth;
    PhoneTemplates templates;

    // The guests' pages join it when they open.
    void join(CaptureScreenModel &model, PageHandle &page);
    void join(ComposePreviewModel &model, const std::shared_ptr<GuestPrint> &print, PageHandle &page);

private:
    Core &core_;
    EventsRoom &events_;
    CloudRoom &cloud_;
};
