#pragma once

#include "cloud/core/machine_service.h"
#include "templates/ai_template_job.h"

// What an answer says of a job. Throws what the operator must read. Blocking: it may hold a large picture.
AiJobStatus readJobAnswer(const HttpAnswer &answer);

// Has the maker's AI paint a template's ground. A job costs the store money, so nothing is ever sent twice by itself.
class AiJobClient {
public:
    static constexpr const char *unusablePicture = "unusable_picture"; // the job is done, but its picture is no good

    AiJobClient(VendorApi &api, MachineService &machine) : api_(api), machine_(machine) {}

    // Whose job it is. Nobody else may see its pictures.
    struct Owner {
        QString server, store, machine;
        bool isSignedIn = false;
        bool operator==(const Owner &) const = default;
    };
    Owner connect() const; // throws if the store's cloud isn't connected

    QCoro::Task<AiJobStatus> submit(Owner owner, QString requestId, AiTemplateRequest request, QByteArray reference);
    QCoro::Task<AiJobStatus> status(Owner owner, QString job);

private:
    Owner owner() const { return {api_.base(), api_.storeId(), api_.machineId(), api_.isSignedIn()}; }
    void check(const Owner &owner) const;
    QCoro::Task<AiJobStatus> ask(Owner owner, VendorCall call, QByteArray picture);

    VendorApi &api_;
    MachineService &machine_;
};
