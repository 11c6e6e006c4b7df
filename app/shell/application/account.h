#pragma once

#include "cloud/account/account_model.h"
#include "cloud/account/entry_model.h"
#include "cloud/core/event_owners.h"
#include "shell/application/events.h"

// The maker's server as this booth knows it: the store's account, the booth's own name there, and the way in.
struct AccountRoom {
    AccountRoom(Core &core, EventsRoom &events);

    EventOwners owners;
    HttpClient http;
    VendorApi api;
    AccountService account;
    MachineService machine;
    EntryModel entry;

private:
    void follow(Core &core);

    QTimer refresh_;
};
