#pragma once

#include "base/wait.h"
#include "cloud/core/machine_service.h"
#include "testing/maker_server.h"

#include <gtest/gtest.h>

// What a booth speaks to the maker's server with, from its start to its end. The next one finds what this one has kept.
// It asks the server that BOOTH_SERVER names.
struct Booth {
    Booth(const MakerServer &server, const QString &folder) : Booth(server.authority(), folder) {}
    Booth(const QString &authority, const QString &folder)
        : preferences(folder + "/preferences.sqlite"), http(authority),
          account(api, secrets, preferences, folder + "/signed_in") {
        async::wait(config.load());
    }
    ~Booth() { end(); }

    // Whatever is on its way ends, and so does what a page has left behind, which could begin something new in the next
    // booth. Whoever adds to the booth calls it before that dies.
    void end() {
        http.close();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        EXPECT_TRUE(async::finishAll(std::chrono::minutes(1)));
    }

    PreferencesStore preferences;
    AppConfig config{preferences};
    SecureStore secrets;
    HttpClient http;
    VendorApi api{http, config};
    AccountService account;
    MachineService machine{
        api, account, secrets, config, preferences, [](const QString &) {
            return QJsonObject{{"eventCount", 0}, {"scheduleData", QJsonArray()}, {"equipment", QJsonArray()}};
        }};
};
