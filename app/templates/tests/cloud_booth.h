#pragma once

#include "cloud/core/tests/booth.h"
#include "templates/cloud_template_service.h"

// A booth of the store, with its templates and the way to those in the cloud.
struct CloudBooth : Booth {
    CloudBooth(const MakerServer &server, const QString &folder) : CloudBooth(server.authority(), folder) {}
    CloudBooth(const QString &authority, const QString &folder)
        : Booth(authority, folder), templates(preferences, folder + "/pictures"), fonts(folder + "/fonts"),
          cloud({api, machine, storage}, config, templates, fonts, folder + "/looked_at",
                [this] { return knownPrinters; }) {}
    ~CloudBooth() { end(); }

    void signIn(const MakerServer &server) {
        async::wait(account.signIn(server.phone(), Secret(server.password())));
        async::wait(machine.heartbeat());
        async::wait(config.change([](Settings &settings) { settings.vendorCloudEnabled = true; }));
        async::wait(templates.ensureLoaded());
        awaitTemplates();
    }
    // The server makes its own templates when somebody first asks, which may take longer than a booth waits.
    void awaitTemplates() {
        for (int tries = 0; tries < 20; ++tries) {
            try {
                async::wait(cloud.list());
                return;
            } catch (const Problem &) {
                cloud.retryNow();
            }
        }
    }
    // As the operator sees it who asks for the list and installs one.
    InstalledTemplate install(const QString &id) {
        for (const CloudTemplate &entry : async::wait(cloud.list()))
            if (entry.id == id) return async::wait(cloud.install(entry, cloud.newBundles()));
        throw Problem("not in the cloud: " + id);
    }

    QStringList knownPrinters;
    ObjectStorage storage{api, http};
    TemplateService templates;
    FontCatalog fonts;
    CloudTemplateService cloud;
};
