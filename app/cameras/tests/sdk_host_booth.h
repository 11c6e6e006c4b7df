/*
 * Gives the SDK host tests a fixture with a scripted host and a made-up USB bus. A test calls
 * play() before a host starts, changes the bus with plug(), and gets drivers from makeDriver()
 * that ask for the bus as it is at that moment. The destructor waits for pending work before the
 * drivers go.
 */
#pragma once

#include "base/files.h"
#include "base/wait.h"
#include "cameras/makers/sdk_host_driver.h"

#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

inline QString simulatedHost(const QString &maker) {
    return QDir::cleanPath(QCoreApplication::applicationDirPath() + "/../simulated_hosts/" + maker);
}
inline const SdkMaker &sony() { return SdkHostPackage::makers()[0]; }

// An empty text means success. Only a Problem is turned into text; another exception goes through
// to the test.
template <class T>
QString failureOf(QCoro::Task<T> task) {
    try {
        async::wait(std::move(task));
    } catch (const Problem &problem) {
        return problem.text();
    }
    return {};
}

// Whatever a scripted host shall do wrong, and the USB bus that its camera is on.
struct SdkHostTest : testing::Test {
    QTemporaryDir folder;
    int scripts = 0;
    MakerClaims claims;
    std::mutex mutex;
    const UsbDevice aSony{.path = "a", .vendorId = 0x054C, .serial = "77", .port = "1-4", .interfaceClasses = {6}};
    std::vector<UsbDevice> usb{aSony};

    // A host started later inherits the variable. Each script gets a file of its own, so an
    // earlier one isn't overwritten.
    void play(const QByteArray &script) {
        const QString path = folder.filePath(QString("script %1").arg(++scripts));
        replaceFile(path, script);
        qputenv("BOOTH_CAMERA_SCRIPT", path.toUtf8());
    }
    SdkHostTest() { qunsetenv("BOOTH_CAMERA_SCRIPT"); }
    ~SdkHostTest() override { async::finishAll(std::chrono::seconds(20)); }

    std::vector<std::unique_ptr<SdkHostDriver>> drivers; // they die after their work
    SdkHostDriver &makeDriver(const SdkHostPackage &package = {sony(), simulatedHost("sony")}) {
        return *drivers.emplace_back(std::make_unique<SdkHostDriver>(package, claims, usbDevices()));
    }
    SdkHostDriver::UsbDevices usbDevices() {
        return [this] {
            // The copy is made under the lock, so plug() may replace the list while another thread
            // asks.
            const std::lock_guard lock(mutex);
            return usb;
        };
    }
    void plug(const std::vector<UsbDevice> &devices) {
        const std::lock_guard lock(mutex);
        usb = devices;
    }
};
