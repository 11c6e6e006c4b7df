#include "ptp/icc_ptp_driver.h"

#include <QDebug>

// The camera's settings, always asked for: somebody may have turned a wheel.

using namespace std::chrono_literals;

std::optional<quint32> IccPtpDriver::toEosPropertyCode(quint32 code) {
    static const QHash<quint32, quint32> codes{
        {5, 0xD101},     {0x405, 0xD101},  {0x5006, 0xD101}, // aperture
        {6, 0xD102},     {0x406, 0xD102},  {0x5005, 0xD102}, // shutter speed
        {3, 0xD103},     {0x402, 0xD103},  {0x5003, 0xD103}, // ISO
        {7, 0xD104},                                         // exposure compensation
        {0x400, 0xD105},                                     // exposure mode
        {0x106, 0xD109}, {0x5004, 0xD109},                   // white balance; 8 and 0x403 mean battery and metering
        {9, 0xD10A},     {0x107, 0xD10A},  {0x40B, 0xD10A},  // colour temperature
    };
    if (code >= 0xD100 && code <= 0xD1FF) return code;
    const auto known = codes.find(code);
    return known == codes.end() ? std::nullopt : std::optional(*known);
}

// Battery and lens, which a camera tells only while it is connected.
void IccPtpDriver::keepReport(const QVariantMap &report) {
    reports_[report.value("deviceId").toString()] = report;
    const CameraList before = devices_;
    for (CameraDescriptor &camera : devices_)
        describe(camera);
    if (devices_ != before) emit devicesChanged(devices_);
}

void IccPtpDriver::describe(CameraDescriptor &camera) const {
    const QVariantMap report = reports_.value(camera.id);
    camera.batteryPercent = report.value("batteryPercent", -1).toInt();
    camera.lens = report.value("lens").toString();
}

static CameraProperty propertyOf(const QVariantMap &description) {
    CameraProperty property;
    if (const QVariant current = description.value("current"); !current.isNull())
        property.current = current.toLongLong();
    const QVariantList options = description.value("options").toList();
    for (const QVariant &option : options)
        property.options.push_back(option.toLongLong());
    return property;
}

QCoro::Task<QHash<quint32, CameraProperty>> IccPtpDriver::getAllProperties(QString deviceKey) {
    auto connection = connectCamera(deviceKey);
    co_await connection;
    auto reading = call("iccGetAllProperties", {{"deviceId", deviceKey}}, lostAnswer);
    const QVariantList answer = (co_await reading).toList();
    QHash<quint32, CameraProperty> properties;
    for (const QVariant &entry : answer) {
        const QVariantMap description = entry.toMap();
        properties.insert(description.value("code").toUInt(), propertyOf(description));
    }
    co_return std::move(properties);
}

QCoro::Task<CameraProperty> IccPtpDriver::getProperty(QString deviceKey, quint32 code) {
    const auto eosCode = toEosPropertyCode(code);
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
    if (!applied)
        throw CameraError(notApplied, camera::ErrorKind::protocol, "setProperty", false,
                          "相机未应用写入（读回值与目标不符，可能 LV 下该参数不可改）");
}
