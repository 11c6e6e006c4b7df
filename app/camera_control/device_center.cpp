/*
 * Reads and writes camera settings as commands of the camera's actor. ask() waits for the
 * connected actor and hands it the work with a time limit; readings and writes, plain or by brand,
 * pass through it. Where a camera can't tell everything at once, readAll() finds out by which ids
 * it answers, and read() and write() then use these through idOf(). Results of readings travel in
 * shared pointers, since the work may outlast the one who asked. Plans combine single reads and
 * writes by means of access().
 */
#include "camera_control/device_center.h"

#include <QDebug>
#include <algorithm>

using namespace std::chrono_literals;
using namespace camera_param;

namespace {

constexpr auto wholeReading = 20s, oneReading = 10s, writing = 20s;
// Only read() serves this name, with its fixed id instead of idOf() and without usual choices.
const QString modeDial = "mode"; // not ours to set
constexpr quint32 modeDialCode = 0x400;

void note(const QString &line) { qInfo().noquote() << "[DeviceCenter]" << line; }

QString textOf(const CameraParams &params, const QString &name) {
    const auto value = params.value(name);
    return QString("%1(%2)").arg(value ? QString::number(*value) : "null").arg(params.choices(name).size());
}

// Where a camera tells a value and no choices.
void completeChoices(const QString &name, CameraProperty &property) {
    // A value of 0 without options gets the usual choices; a missing or negative value gets none.
    if (name != modeDial && property.current.value_or(-1) >= 0 && property.options.empty())
        property.options = settingOf(name).usualChoices();
}

} // namespace

DeviceCenter::DeviceCenter(CameraHub &hub, CameraConfigStore &config) : hub_(hub), config_(config) {
    known_ = hub_.service().devices();
    connect(&hub_, &CameraHub::devicesChanged, this, [this] {
        // If the list was A, B and is now B, C, only the loss of A is counted. The count never
        // goes down, so a camera that comes back is still known to have left.
        const CameraList before = std::exchange(known_, hub_.service().devices());
        for (const CameraDescriptor &camera : before)
            if (!findCamera(known_, camera.id)) ++losses_[camera.id];
    });
}

bool DeviceCenter::hasParams(const QString &deviceKey) const {
    const CameraDriver *driver = hub_.service().driverFor(deviceKey);
    return driver && driver->hasParamAccess(deviceKey);
}

// The count at this moment is kept in the function: if it is 0 now, a camera pulled out and
// plugged in again has 1, and the answer stays false. The center must outlive the function.
std::function<bool()> DeviceCenter::watch(const QString &deviceKey) const {
    return [this, deviceKey, losses = losses_.value(deviceKey)] {
        return losses_.value(deviceKey) == losses && findCamera(hub_.service().devices(), deviceKey);
    };
}

QCoro::Task<> DeviceCenter::ask(QString deviceKey, QString command, std::chrono::milliseconds limit,
                                CameraCommandActor::Work work) {
    auto connection = hub_.connectedActor(deviceKey);
    CameraCommandActor *actor = co_await connection;
    auto turn = actor->perform(command, limit, work);
    co_await turn;
}

// Only probe() fills ids_; for a setting without an entry there, eosCode counts.
quint32 DeviceCenter::idOf(const QString &deviceKey, const QString &name) const {
    const auto tried = ids_.find(deviceKey);
    return tried != ids_.end() && tried->second.contains(name) ? tried->second.value(name) : settingOf(name).eosCode;
}

QCoro::Task<CameraParams> DeviceCenter::readAll(QString deviceKey) {
    const auto params = std::make_shared<CameraParams>(); // the camera may answer when nobody waits any more
    const CameraCommandActor::Work work = [this, deviceKey, params] { return readAllNow(deviceKey, params); };
    auto reading = ask(deviceKey, "readParams", wholeReading, work);
    co_await reading;
    QString told;
    for (const Setting &setting : settings())
        told += setting.sign + ("=" + textOf(*params, setting.name)) + ' ';
    note("属性: " + told + "available=" + (params->isAvailable() ? "true" : "false"));
    co_return CameraParams(*params);
}

QCoro::Task<> DeviceCenter::readAllNow(QString deviceKey, std::shared_ptr<CameraParams> params) {
    CameraDriver *driver = hub_.service().driverFor(deviceKey);
    auto reading = driver->getAllProperties(deviceKey);
    const auto all = co_await reading;
    // An empty answer leads to a probe of each setting. Otherwise a setting that the answer lacks
    // gets a property without a value.
    if (all.isEmpty()) {
        // All probes are made before the first is awaited, so a slow setting doesn't hold up the
        // start of the others.
        std::vector<async::Shared<void>> probes;
        for (const Setting &setting : settings())
            probes.emplace_back(probe(deviceKey, setting.name, params));
        for (const auto &running : probes) {
            QFuture<void> answered = running.future();
            co_await answered;
        }
    } else {
        for (const Setting &setting : settings())
            params->settings[setting.name] = all.value(setting.eosCode);
    }
    for (const QString &name : params->settings.keys())
        completeChoices(name, params->settings[name]);
    if (const auto sensitivity = params->value(iso)) rememberIso(*sensitivity);
    // A reading of 1000 or less, or none at all, counts as unknown; 1001 stays. The choices aren't
    // touched.
    if (params->value(kelvin).value_or(0) <= 1000) params->settings[kelvin].current.reset(); // no colour of light
}

QCoro::Task<> DeviceCenter::probe(QString deviceKey, QString name, std::shared_ptr<CameraParams> params) {
    CameraDriver *driver = hub_.service().driverFor(deviceKey);
    const Setting &setting = settingOf(name);
    // Stands until one of the other ids answers with a value, so idOf() gives this one when none
    // does.
    ids_[deviceKey][name] = setting.guessedCode;
    for (const quint32 id : setting.otherCodes) {
        // Each id has 3 s: six silent ones take 18 s, seven take 21 s, more than the 20 s for the
        // whole reading.
        auto reading = async::withTimeout(driver->getProperty(deviceKey, id), 3s);
        CameraProperty property;
        try {
            property = co_await reading;
        } catch (const std::exception &error) {
            note(QString("0x%1: %2").arg(id, 0, 16).arg(error.what()));
        }
        if (!property.current) continue;
        ids_[deviceKey][name] = id;
        params->settings[name] = property;
        co_return;
    }
}

QCoro::Task<CameraProperty> DeviceCenter::read(QString deviceKey, QString name) {
    const auto property = std::make_shared<CameraProperty>();
    // A lambda's captures live in the lambda, not in its coroutine, so this one captures nothing
    // and takes what it needs as parameters, which the coroutine keeps.
    const auto readNow = [](CameraDriver *driver, QString deviceKey, quint32 id,
                            std::shared_ptr<CameraProperty> property) -> QCoro::Task<> {
        auto reading = driver->getProperty(deviceKey, id);
        *property = co_await reading;
    };
    const CameraCommandActor::Work work = [this, readNow, deviceKey, name, property] {
        // Looked up when the turn comes, so ids found by a reading that ran before are used.
        const quint32 id = name == modeDial ? modeDialCode : idOf(deviceKey, name);
        return readNow(hub_.service().driverFor(deviceKey), deviceKey, id, property);
    };
    auto reading = ask(deviceKey, "readParam", oneReading, work);
    co_await reading;
    completeChoices(name, *property);
    if (name == iso && property->current) rememberIso(*property->current);
    co_return CameraProperty(*property);
}

QCoro::Task<bool> DeviceCenter::write(QString deviceKey, QString name, qint64 code) {
    note(QString("setCameraParam(%1=0x%2) via propId=0x%3")
             .arg(name)
             .arg(code, 0, 16)
             .arg(idOf(deviceKey, name), 0, 16));
    const CameraCommandActor::Work work = [this, deviceKey, name, code] {
        return hub_.service().driverFor(deviceKey)->setProperty(deviceKey, idOf(deviceKey, name), code);
    };
    auto changing = ask(deviceKey, "setParam", writing, work);
    // Kept for after the handler, because C++ allows no co_await inside a catch block.
    std::optional<CameraError> problem;
    try {
        co_await changing;
    } catch (const CameraError &error) {
        problem = error;
    }
    bool isApplied = !problem;
    if (problem) {
        note(QString("❌ setCameraParam(%1) 失败: %2").arg(name, problem->logged()));
        if (problem->category == camera::ErrorKind::timeout) { // it may have arrived all the same
            auto asking = read(deviceKey, name);
            // A timed-out write of code 100 counts as applied if the camera now says 100; another
            // value or none gives false. If this reading fails too, its exception goes to the
            // caller.
            isApplied = (co_await asking).current == code;
        } else if (problem->code() != CameraDriver::notApplied) {
            // notApplied is an answer of the camera and ends in false; the other errors go to the
            // caller.
            throw CameraError(*problem);
        }
    }
    if (isApplied && name == iso) rememberIso(code);
    co_return isApplied;
}

// The settings page shows it as a switch, and goes back to the last value that was no choice of the camera's.
void DeviceCenter::rememberIso(qint64 code) {
    const CameraConfig &known = config_.current();
    // Nothing to store if the switch and the value agree already. With code 100 stored and autoIso
    // off, code 0 turns autoIso on and leaves capIso at 100; code 200 then turns it off and stores
    // 200.
    if (known.autoIso == (code == 0) && (code == 0 || known.capIso == code)) return;
    const auto edit = [code](CameraConfig &config) {
        config.autoIso = code == 0;
        if (code > 0) config.capIso = code;
    };
    // Runs on its own: a failed save is logged and doesn't fail the reading or write that led
    // here.
    async::detach(this, config_.change(edit), [](const Problem &problem) {
        qWarning().noquote() << "[CameraConfig] 写 camera.cfg 失败:" << problem.logged();
    });
}

QCoro::Task<DeviceCenter::Kept> DeviceCenter::readKept(QString deviceKey, QString name) {
    auto reading = read(deviceKey, name);
    // A failure here goes to the caller, while one of the dial below only leaves mode empty.
    Kept kept{(co_await reading).current, {}};
    try {
        auto dial = read(deviceKey, modeDial);
        kept.mode = (co_await dial).current;
    } catch (const std::exception &) { // then nothing is said about it
    }
    co_return std::move(kept);
}

static BrandParamAccess &brandOf(CameraHub &hub, const QString &deviceKey) {
    CameraDriver *driver = hub.service().driverFor(deviceKey);
    BrandParamAccess *brand = driver ? driver->brandParams() : nullptr;
    // Thrown within the camera's turn, as readBrand() and writeBrand() look the driver up only
    // there.
    if (!brand) throw Problem("此设备没有品牌参数接口");
    return *brand;
}

QCoro::Task<QList<BrandParam>> DeviceCenter::readBrand(QString deviceKey) {
    const auto params = std::make_shared<QList<BrandParam>>();
    const auto readNow = [](BrandParamAccess *brand, QString deviceKey,
                            std::shared_ptr<QList<BrandParam>> params) -> QCoro::Task<> {
        auto reading = brand->parameters(deviceKey);
        *params = co_await reading;
    };
    const CameraCommandActor::Work work = [this, readNow, deviceKey, params] {
        return readNow(&brandOf(hub_, deviceKey), deviceKey, params);
    };
    auto reading = ask(deviceKey, "readParams", wholeReading, work);
    co_await reading;
    co_return QList<BrandParam>(*params);
}

QCoro::Task<BrandParam> DeviceCenter::writeBrand(QString deviceKey, QString name, qint64 value) {
    const auto param = std::make_shared<BrandParam>();
    const auto writeNow = [](BrandParamAccess *brand, QString deviceKey, QString name, qint64 value,
                             std::shared_ptr<BrandParam> param) -> QCoro::Task<> {
        auto changing = brand->setParameter(deviceKey, name, value);
        *param = co_await changing;
    };
    const CameraCommandActor::Work work = [this, writeNow, deviceKey, name, value, param] {
        return writeNow(&brandOf(hub_, deviceKey), deviceKey, name, value, param);
    };
    auto changing = ask(deviceKey, "setParam", writing, work);
    co_await changing;
    co_return BrandParam(*param);
}

ParamAccess DeviceCenter::access(const QString &deviceKey) {
    const auto current = [](QCoro::Task<CameraProperty> reading) -> QCoro::Task<std::optional<qint64>> {
        const CameraProperty property = co_await reading;
        co_return std::optional<qint64>(property.current);
    };
    // isCurrent counts from this call on, so a loss before it goes unnoticed.
    return {.read = [this, deviceKey, current](const QString &name) { return current(read(deviceKey, name)); },
            .write = [this, deviceKey](const QString &name, qint64 code) { return write(deviceKey, name, code); },
            .isCurrent = watch(deviceKey)};
}

QCoro::Task<> DeviceCenter::applyPlan(QString deviceKey, QList<ParamStep> steps) {
    return applyParamPlan(access(deviceKey), steps);
}

static QCoro::Task<std::optional<qint64>> given(std::optional<qint64> value) { co_return std::optional<qint64>(value); }

QCoro::Task<> DeviceCenter::apply(QString deviceKey, QString name, qint64 code) {
    // Taken before the reading, so that the plan notices a camera lost meanwhile.
    const ParamAccess camera = access(deviceKey);
    auto reading = read(deviceKey, name);
    const CameraProperty property = co_await reading;
    if (!property.current) throw Problem("相机未返回当前值，请重新读取");
    if (!std::ranges::count(property.options, code)) throw Problem("相机当前未提供该可写档位");
    // The camera has said just now what it has: the first question of the plan is answered already.
    ParamAccess known = camera;
    // The first call takes the answer out and leaves it empty, so later calls ask the camera. The
    // shared pointer makes copies of the function share that one answer.
    known.read = [ask = camera.read, answer = std::make_shared<std::optional<qint64>>(property.current)](
                     const QString &name) { return *answer ? given(std::exchange(*answer, {})) : ask(name); };
    const QList<ParamStep> steps{{name, int(*property.current), int(code)}};
    auto applying = applyParamPlan(known, steps);
    co_await applying;
}

QCoro::Task<> DeviceCenter::applyKelvin(QString deviceKey, int value) {
    const ParamAccess camera = access(deviceKey);
    auto balance = read(deviceKey, whiteBalance);
    const CameraProperty mode = co_await balance;
    auto temperature = read(deviceKey, kelvin);
    const CameraProperty present = co_await temperature;
    // Built from the present mode, its choices and the present temperature, hence the two readings
    // before it.
    const QList<ParamStep> steps = buildKelvinPlan(value, mode.current, present.current, mode.options);
    auto applying = applyParamPlan(camera, steps);
    co_await applying;
}
