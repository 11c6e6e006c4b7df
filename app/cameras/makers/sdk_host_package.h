#pragma once

#include "cameras/makers/sdk_host_process.h"

#include <optional>

// What tells one maker's package from another's.
struct SdkMaker {
    QString name;          // as the manifest writes it
    QString chineseName;   // for the operator
    quint16 usbVendor = 0; // of its cameras, and of its other devices
    QString library;       // what the host loads; this and the next below the package's folder
    QString workingFolder;
    bool keepsConfiguration = false; // the library wants files in the user's folder

    QString key() const { return name.toLower(); }
};

// A maker's camera software with the host that runs it, as an owner puts it beside the booth: a folder with a manifest
// of its files.
class SdkHostPackage {
public:
    static const QList<SdkMaker> &makers();
    static std::optional<SdkHostPackage> locate(const SdkMaker &maker); // nothing: there is none

    SdkHostPackage(SdkMaker maker, QString folder) : maker_(std::move(maker)), folder_(std::move(folder)) {}

    const SdkMaker &maker() const { return maker_; }
    SdkHostProgram program() const;

    // Throws, with words for the operator, when a file is not what the manifest says. Takes a while: it reads them all.
    void validate() const;

private:
    QString pathOf(const QString &file) const { return folder_ + "/Contents/" + file; }
    QString manifest() const;
    void checkFile(const QString &path, const QString &digest) const;
    [[noreturn]] void fail(const QString &problem) const;
    void placeConfiguration() const;

    SdkMaker maker_;
    QString folder_;
};

// Nikon's host leaves these to others.
bool isNikonDModel(const QString &model);
