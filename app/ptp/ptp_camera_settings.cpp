/*
 * Reads and writes the settings of a camera, connecting it first where needed. Each request is one
 * piece of work on the worker's thread, so nothing comes between a write and the reading back
 * after it. parameters() and setParameter() go by the table for the camera's brand and by name;
 * getProperty() and setProperty() take the callers' numbers and translate them to EOS codes.
 */
#include "ptp/eos_property_codes.h"
#include "ptp/ptp_camera_driver.h"
#include "ptp/ptp_settings.h"

// The settings of the camera that is connected.

QCoro::Task<QList<BrandParam>> PtpCameraDriver::parameters(QString deviceKey) {
    auto connection = connectCamera(deviceKey);
    co_await connection;
    const auto read = [](NativePtpWorker &worker) {
        QList<BrandParam> params;
        for (const PtpSetting &setting : PtpSetting::of(brandOf(worker.info()))) {
            // Caught for each setting, so that one refusal costs only that entry; a silent camera
            // still ends the whole reading.
            try {
                params << setting.describe(worker.property(setting.code));
            } catch (const Problem &problem) {
                if (problem.code() != PtpProblem::refused) throw; // else this body doesn't have it
            }
        }
        return params;
    };
    auto reading = ask("parameters", read);
    co_return co_await reading;
}

QCoro::Task<BrandParam> PtpCameraDriver::setParameter(QString deviceKey, QString name, qint64 value) {
    auto connection = connectCamera(deviceKey);
    co_await connection;
    const auto write = [name, value](NativePtpWorker &worker) {
        for (const PtpSetting &setting : PtpSetting::of(brandOf(worker.info()))) {
            if (setting.name != name) continue;
            worker.setProperty(setting.code, value);
            // Read back, so the caller learns what the camera holds now, which may differ from
            // what was asked.
            return setting.describe(worker.property(setting.code));
        }
        throw Problem("相机未提供此参数", PtpProblem::refused, name);
    };
    auto writing = ask("setParameter", write);
    co_return co_await writing;
}

QCoro::Task<CameraProperty> PtpCameraDriver::getProperty(QString deviceKey, quint32 code) {
    const auto canonCode = toEosPropertyCode(code);
    // Neither connects a camera nor throws; the caller gets a default property.
    if (!canonCode || !isCanon(deviceKey)) co_return CameraProperty();
    auto connection = connectCamera(deviceKey);
    co_await connection;
    const auto read = [number = uint16_t(*canonCode)](NativePtpWorker &worker) { return worker.property(number); };
    auto reading = ask("getProperty", read);
    const PtpPropDesc told = co_await reading;
    CameraProperty property{.current = qint64(told.current)};
    // A setting that can only be read keeps its options empty, even if the camera lists values.
    if (told.isWritable) property.options.assign(told.values.begin(), told.values.end());
    co_return std::move(property);
}

QCoro::Task<> PtpCameraDriver::setProperty(QString deviceKey, quint32 code, qint64 value) {
    const auto canonCode = toEosPropertyCode(code);
    if (!canonCode || !isCanon(deviceKey)) {
        auto refusal = CameraDriver::setProperty(deviceKey, code, value);
        co_await refusal;
    }
    auto connection = connectCamera(deviceKey);
    co_await connection;
    const auto write = [number = uint16_t(*canonCode), value](NativePtpWorker &worker) {
        worker.setProperty(number, value);
        // An Ok from the camera doesn't prove that the value was taken, so it is compared.
        return worker.property(number).current == uint64_t(value);
    };
    auto writing = ask("setProperty", write);
    if (!co_await writing)
        throw CameraError(notApplied, camera::ErrorKind::protocol, "setProperty", false,
                          "相机未应用写入，请在相机上检查该参数");
}
