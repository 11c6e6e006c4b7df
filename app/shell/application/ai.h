/*
 * Runs the guests' picture styles over the account's connections, and holds off an installation
 * while a style is running.
 */
#pragma once

#include "ai_styles/ai_style.h"
#include "shell/application/account.h"

// The maker's AI, for guests' prints.
struct AiRoom {
    AiRoom(Core &core, AccountRoom &account) : requests(account.api, account.http) {
        core.installGuard.add([this] { return QString(styles.isRunning() ? "update_busy_photos" : ""); });
    }

    StyleRequests requests;
    AiStyle styles{requests};
};
