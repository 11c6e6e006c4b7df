/*
 * Reads and writes camera settings through named calls to the runner, and merges battery and lens
 * reports into the device list. Reading and writing first await connectCamera, then the call's
 * answer; a description in it becomes a CameraProperty. The calls for one property translate the
 * code with toEosPropertyCode first, while the reading of all keeps the codes as the runner gives
 * them.
 */
#include "ptp/eos_property_codes.h"
#include "ptp/icc_ptp_driver.h"

#include <QDebug>

// The camera's settings, always asked for: somebody may have turned a wheel.

using namespace std::chrono_literals;

// Battery and lens, which a camera tells only while it is connected.
void IccPtpDriver::keepReport(const QVariantMap &report) {
    reports_[report.value("deviceId").toString()] = report;
    // The old list is kept for comparison, so that a report which changes no descriptor is stored
    // without a signal.
    const CameraList before = devices_;
    for (CameraDescriptor &camera : devices_)
        describe(camera);
    if (devices_ != before) emit devicesChanged(devices_);
}

void IccPtpDriver::describe(CameraDescriptor &camera) const {
    // Without a report the map is empty: the battery becomes -1, the lens an empty text.
    const QVariantMap report = reports_.value(camera.id);
    camera.batteryPercent = report.value("batteryPercent", -1).toInt();
    camera.lens = report.value("lens").toString();
}

static CameraProperty propertyOf(const QVariantMap &description) {
    CameraProperty property;
    // A missing or null value leaves the member as CameraProperty initialises it; toLongLong would
    // make it 0.
    if (const QVariant current = description.value("current"); !current.isNull())
        property.current = current.toLongLong();
    const QVariantList options = description.value("options").toList();
    for (const QVariant &option : options)
        property.options.push_back(option.toLongLong());
    return property;
}

// The key comes by value, since the coroutine needs its own copy across the suspensions.
QCoro::Task<QHash<quint32, CameraProperty>> IccPtpDriver::getAllProperties(QString deviceKey) {
    auto connection = connectCamera(deviceKey);
    co_await connection;
    auto reading = call("iccGetAllProperties", {{"deviceId", deviceKey}}, lostAnswer);
    const QVariantList answer = (co_await reading).toList();
    QHash<quint32, CameraProperty> properties;
    for (const QVariant &entry : answer) {
        const QVariantMap description = entry.toMap();
        // A code that comes twice keeps its last description.
        properties.insert(description.value("code").toUInt(), propertyOf(description));
    }
    co_return std::move(properties);
}

QCoro::Task<CameraProperty> IccPtpDriver::getProperty(QString deviceKey, quint32 code) {
    const auto eosCode = toEosPropertyCode(code);
    // Without an EOS counterpart the answer is an empty property, and no connection is made.
    if (!eosCode) co_return CameraProperty();
    auto connection = connectCamera(deviceKey);
    co_await connection;
    auto reading = call("iccGetProperty", {{"deviceId", deviceKey}, {"propCode", qint64(*eosCode)}}, lostAnswer);
    co_return propertyOf((co_await reading).toMap());
}

// Only the runner knows whether the camera took the value: its answer is awaited however long that takes.
QCoro::Task<> IccPtpDriver::setProperty(QString deviceKey, quint32 code, qint64 value) {
    const auto eosCode = toEosPropertyCode(code);
    if (!eosCode) {
        auto refusal = CameraDriver::setProperty(deviceKey, code, value);
        co_await refusal;
    }
    auto connection = connectCamera(deviceKey);
    co_await connection;
    const QVariantMap arguments{{"deviceId", deviceKey}, {"propCode", qint64(*eosCode)}, {"value", value}};
    auto writing = call("iccSetProperty", arguments, lostAnswer);
    const bool applied = (co_await writing).toBool();
    qInfo().noquote()
        << QString("[IccPtpDriver] setProperty(0x%1=%2) → %3").arg(*eosCode, 0, 16).arg(value).arg(applied);
    // An answer that doesn't convert to true counts as not applied.
    if (!applied)
        throw CameraError(notApplied, camera::ErrorKind::protocol, "setProperty", false,
                          "相机未应用写入（读回值与目标不符，可能 LV 下该参数不可改）");
}
