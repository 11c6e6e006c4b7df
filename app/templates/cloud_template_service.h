#pragma once

#include "cloud/core/machine_service.h"
#include "cloud/core/object_storage.h"
#include "templates/cloud_bundles.h"
#include "templates/cloud_template.h"
#include "templates/font_catalog.h"
#include "templates/template_service.h"

struct InstalledTemplate {
    int version = 1;
    QString keptAs;           // the name under which the booth's own design of this id stays; empty: there was none
    QStringList missingFonts; // which the operator has to import
};

// The templates that the store's booths share through the maker's server: the list of those that this booth may have,
// the way of one into the library, and the way of the booth's own to the others. TemplateService keeps what is
// installed, and tells of it. Each problem has a text for the operator.
class CloudTemplateService {
public:
    struct Server {
        VendorApi &api;
        MachineService &machine;
        ObjectStorage &storage;
    };
    // `folder` is for pictures that are only looked at; it lies on the library's disk. `printers` names those that this
    // booth knows.
    CloudTemplateService(const Server &server, const AppConfig &config, TemplateService &templates, FontCatalog &fonts,
                         QString folder, std::function<QStringList()> printers);

    bool isOn() const { return config_.settings().vendorCloudEnabled; }
    QString storeId() const { return server_.api.storeId(); }
    void retryNow() { server_.api.gate.retryNow(server_.api.base()); } // even if the server was away just now

    QCoro::Task<QList<CloudTemplate>> list(); // the newest first
    std::shared_ptr<CloudBundles> newBundles();

    // All of these end with the booth as it was, or with all of it on the disk.
    QCoro::Task<InstalledTemplate> install(CloudTemplate entry, std::shared_ptr<CloudBundles> bundles);
    QCoro::Task<int> publish(Template design); // returns its version
    QCoro::Task<int> applyCloudNaming();       // returns how many templates have changed

    // The whole way of a template in small, whatever the switch says. Returns how many there are.
    QCoro::Task<int> checkCloudConnection();

private:
    void requireSwitch() const;
    QCoro::Task<QJsonObject> ask(VendorCall call);
    QCoro::Task<QJsonArray> manifest();
    QCoro::Task<TemplateBundle> fetch(QString id, QString folder, std::stop_token stop);
    QCoro::Task<> removeOldPictures();

    const Server server_;
    const AppConfig &config_;
    TemplateService &templates_;
    FontCatalog &fonts_;
    const QString folder_;
    const std::function<QStringList()> printers_;
    async::Once removingOld_;
    int lists_ = 0, files_ = 0;
};
