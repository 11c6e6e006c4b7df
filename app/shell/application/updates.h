#pragma once

#include "cloud/updates/update_model.h"
#include "shell/application/account.h"

// New releases of this program, from their announcement to their installation.
struct UpdatesRoom {
    UpdatesRoom(Core &core, AccountRoom &account);

    UpdateChecker checker;
    UpdateInstaller installer;
    UpdateModel notice; // over the console's pages

private:
    QCoro::Task<> start(Core *core);
};
