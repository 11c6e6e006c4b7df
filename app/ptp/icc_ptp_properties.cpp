#include "ptp/icc_ptp_driver.h"

#include <QDebug>

// The camera's settings: what IccPtpDriver knows of them, and their writing.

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

void IccPtpDriver::keepProperties(const QVariantList &properties) {
    properties_.clear();
    for (const QVariant &entry : properties) {
        const QVariantMap property = entry.toMap();
        if (property.contains("code")) properties_.insert(property.value("code").toUInt(), property);
    }
}

QCoro::Task<> IccPtpDriver::readAllProperties() {
    const int generation = generation_;
    try {
        auto reading = call("iccGetAllProperties", {}, lostAnswer);
        const QVariantList properties = (co_await reading).toList();
        if (generation == generation_) keepProperties(properties);
    } catch (const std::exception &) { // whoever needs one asks for it by itself
        properties_.clear();
    }
}

// While the live picture runs, the runner tells every change by itself, and asking would make the picture stutter.
QCoro::Task<QVariantMap> IccPtpDriver::property(QString deviceKey, quint32 code) {
    const auto eosCode = toEosPropertyCode(code);
    if (!eosCode) co_return QVariantMap();
    try {
        auto connection = connectCamera(deviceKey);
        co_await connection;
        const bool isLive = liveViewDevice_ == deviceKey;
        if (!isLive || properties_.isEmpty()) {
            auto loading = loading_.run([this] { return readAllProperties(); });
            co_await loading;
        }
        if (isLive || properties_.contains(*eosCode)) co_return properties_.value(*eosCode);
        auto reading = call("iccGetProperty", {{"propCode", *eosCode}}, lostAnswer);
        co_return (co_await reading).toMap();
    } catch (const std::exception &error) {
        qInfo().noquote() << QString("[IccPtpDriver] getProperty(0x%1) 失败: %2").arg(code, 0, 16).arg(error.what());
    }
    co_return QVariantMap();
}

QCoro::Task<std::optional<qint64>> IccPtpDriver::getProperty(QString deviceKey, quint32 code) {
    auto reading = property(deviceKey, code);
    const QVariant current = (co_await reading).value("current");
    co_return current.isNull() ? std::optional<qint64>() : std::optional<qint64>(current.toLongLong());
}

QCoro::Task<std::vector<qint64>> IccPtpDriver::getPropertyOptions(QString deviceKey, quint32 code) {
    auto reading = property(deviceKey, code);
    const QVariantList options = (co_await reading).value("options").toList();
    std::vector<qint64> values;
    for (const QVariant &option : options)
        values.push_back(option.toLongLong());
    co_return std::move(values);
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
    auto writing = call("iccSetProperty", {{"propCode", *eosCode}, {"value", value}}, lostAnswer);
    const bool applied = (co_await writing).toBool();
    qInfo().noquote()
        << QString("[IccPtpDriver] setProperty(0x%1=%2) → %3").arg(*eosCode, 0, 16).arg(value).arg(applied);
    if (!applied) throw Problem("相机未应用写入（读回值与目标不符，可能 LV 下该参数不可改）", "NOT_APPLIED");
    if (properties_.contains(*eosCode)) properties_[*eosCode].insert("current", value);
}
