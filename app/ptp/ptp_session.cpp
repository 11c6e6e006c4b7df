/*
 * Runs a PTP session from the first question to the farewell, and gets a new photo out of the
 * camera. open() asks who the camera is, make() picks the class for it, and connect() opens the
 * session and takes control; close() undoes this in reverse. For a shot, settle() notes what lies
 * in the camera, fire() presses the shutter, and awaitPhoto() repeats findPhoto() until
 * fetchPhoto() brings a JPEG that wasn't there before. An answer from transact() is a whole one: a
 * stop or a lost answer throws instead.
 */
#include "ptp/ptp_session.h"

#include "cameras/core/camera_driver.h"
#include "cameras/core/camera_op_log.h"
#include "ptp/makers/canon_ptp_session.h"
#include "ptp/makers/fuji_ptp_session.h"
#include "ptp/makers/nikon_ptp_session.h"
#include "ptp/makers/old_network_session.h"
#include "ptp/makers/panasonic_ptp_session.h"
#include "ptp/makers/sony_ptp_session.h"

#include <QDebug>
#include <algorithm>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

Problem cancelled() { return Problem("相机会话已变化，操作已取消", PtpProblem::cancelled); }

// A sleep that a stop cuts short: nobody ever notifies the condition, so only the time or the stop
// ends it, and the stop throws.
void sleepFor(PtpSession::Limit duration, const std::stop_token &stop) {
    std::mutex mutex;
    std::condition_variable_any never;
    std::unique_lock lock(mutex);
    never.wait_for(lock, stop, duration, [] { return false; });
    if (stop.stop_requested()) throw cancelled();
}

// An answer also breaks off when we stop it ourselves. That must not count as silence, for which
// the driver lets go of the camera.
Problem silence(const std::stop_token &stop) {
    return stop.stop_requested() ? cancelled() : Problem("相机没有响应，请检查电源和数据线", PtpProblem::silent);
}

} // namespace

void PtpSession::Close::operator()(PtpSession *session) const {
    // Here and not in the destructor of PtpSession, where the maker's part of the object would be
    // gone already.
    session->close();
    delete session;
}

// A camera that is just starting gets three tries with 500 ms between them, so this may take 3 x 4
// s + 2 x 0.5 s = 13 s. Other codes fail at once.
PtpDeviceInfo PtpSession::ask(PtpTransport &transport, const std::stop_token &stop) {
    for (int attempt = 1;; ++attempt) {
        const auto answer = transport.transact({.code = PtpCommand::GetDeviceInfo, .limit = 4s}, stop);
        if (!answer.completed) throw silence(stop);
        if (answer.code == PtpCode::Ok) return PtpDeviceInfo::parse(answer.data);
        const bool isStarting = answer.code == PtpCode::GeneralError || answer.code == PtpCode::DeviceBusy;
        if (!isStarting || attempt == 3) throw problemOf(answer.code, "读取相机信息");
        sleepFor(500ms, stop);
    }
}

PtpSession::Opened PtpSession::open(std::unique_ptr<PtpTransport> transport, std::stop_token stop) {
    Link link{std::move(transport), {}, std::move(stop)};
    link.info = ask(*link.transport, link.stop);
    Opened session(make(std::move(link)));
    session->connect();
    return session;
}

PtpBrand brandOf(const PtpDeviceInfo &info) {
    static const std::pair<const char *, PtpBrand> names[] = {{"canon", PtpBrand::canon},
                                                              {"fuji", PtpBrand::fuji},
                                                              {"nikon", PtpBrand::nikon},
                                                              {"panasonic", PtpBrand::panasonic},
                                                              {"sony", PtpBrand::sony}};
    // Only the beginning of the name counts, in upper or lower case. An empty or unlisted name
    // gives generic.
    const QString maker = QString::fromStdString(info.manufacturer).toLower();
    for (const auto &[name, brand] : names)
        if (maker.startsWith(QLatin1String(name))) return brand;
    return PtpBrand::generic;
}

QString obstacleToShooting(const PtpDeviceInfo &info) {
    struct Way {
        uint16_t shutter;
        const char *toAllowIt; // null: its menus have nothing for that
    };
    static const std::map<PtpBrand, Way> ways{
        {PtpBrand::canon, {0x9128, nullptr}},
        {PtpBrand::fuji, {PtpCommand::InitiateCapture, "“连接模式”中的“USB联机拍摄自动”"}},
        {PtpBrand::nikon, {PtpCommand::InitiateCapture, "“USB”中的“MTP/PTP”"}},
        {PtpBrand::panasonic, {0x9404, "“USB模式”中的“PC(联机拍摄)”"}},
        {PtpBrand::sony, {0x9207, "“USB连接”中的“电脑遥控”"}},
        {PtpBrand::generic, {PtpCommand::InitiateCapture, "USB 连接方式中的遥控拍摄"}}};
    // A brand without a row would throw here, so each new one needs its own.
    const Way &way = ways.at(brandOf(info));
    // Without a list of operations nothing can be ruled out. Either shutter command will do, the
    // maker's or the plain one.
    if (!info.operations || info.offers(way.shutter) || info.offers(PtpCommand::InitiateCapture)) return {};
    const QString model = QString::fromStdString(info.model);
    if (!way.toAllowIt) return QString("%1 不支持由电脑控制拍摄，请换一台相机").arg(model);
    return QString("%1 现在不能由电脑控制拍摄：请在相机菜单中选择%2，然后重新插上数据线")
        .arg(model, QString::fromUtf8(way.toAllowIt));
}

PtpSession *PtpSession::make(Link link) {
    if (link.transport->isOldFashioned()) return new OldNetworkSession(std::move(link));
    switch (brandOf(link.info)) {
    case PtpBrand::canon:
        return new CanonPtpSession(std::move(link));
    case PtpBrand::fuji:
        return new FujiPtpSession(std::move(link));
    case PtpBrand::nikon:
        return new NikonPtpSession(std::move(link));
    case PtpBrand::panasonic:
        return new PanasonicPtpSession(std::move(link));
    case PtpBrand::sony:
        return new SonyPtpSession(std::move(link));
    case PtpBrand::generic:
        break;
    }
    return new PtpSession(std::move(link));
}

PtpSession::PtpSession(Link link)
    : transport_(std::move(link.transport)), info_(std::move(link.info)), stop_(std::move(link.stop)),
      rule_(transport_->sessionRule()) {}

void PtpSession::connect() {
    // Before the session is opened, so that there is nothing to close again.
    if (const QString obstacle = obstacleToShooting(info_); !obstacle.isEmpty())
        throw Problem(obstacle, PtpProblem::cannotShoot);
    const auto openSession = [this] {
        return transact({.code = PtpCommand::OpenSession, .parameters = {1}, .limit = 4s}).code;
    };
    uint16_t opened = openSession();
    if (opened == PtpCode::SessionAlreadyOpen && rule_.mayBeClosed()) { // by a program that was killed
        rule_.takeOver();
        transactOnce({.code = PtpCommand::CloseSession, .limit = 2s});
        rule_.leave();
        pause(200ms);
        opened = openSession();
    }
    if (!rule_.opens(opened)) throw problemOf(opened, "打开会话");
    takeControl();
}

// The stop has ended whatever ran; these last words must still get through.
void PtpSession::close() {
    stop_ = {};
    const auto attempt = [this](auto step) {
        // Each step fails alone: a live view that can't be stopped mustn't keep the session from
        // being closed.
        try {
            step();
        } catch (const Problem &problem) {
            qInfo().noquote() << "[PtpSession] leaving the camera:" << problem.logged();
        }
    };
    if (!rule_.isOpen()) return;
    if (isLive_) attempt([this] { stopLiveView(); });
    attempt([this] { giveControlBack(); });
    if (rule_.mayBeClosed()) attempt([this] { transactOnce({.code = PtpCommand::CloseSession, .limit = 2s}); });
}

PtpAnswer PtpSession::transact(PtpOperation operation, int busyRetries) {
    for (;;) {
        if (stop_.stop_requested()) throw cancelled();
        operation.transactionId = rule_.nextTransaction();
        PtpAnswer answer = transport_->transact(operation, stop_);
        // A camera whose port was reset has forgotten its session, and would refuse everything until it gets another.
        const bool isForgotten = answer.code == PtpCode::SessionNotOpen && rule_.isOpen();
        // A forgotten session is called silence as well, because the cure is the same: the camera
        // is let go and connected anew.
        if (!answer.completed || isForgotten) throw silence(stop_);
        // With busyRetries 2 the command goes out three times at most; the last DeviceBusy is
        // returned for the caller to judge.
        if (answer.code != PtpCode::DeviceBusy || busyRetries-- <= 0) return answer;
        pause(250ms);
    }
}

void PtpSession::require(const PtpAnswer &answer, const QString &step) {
    if (answer.code != PtpCode::Ok) throw problemOf(answer.code, step);
}

Problem PtpSession::problemOf(uint16_t code, const QString &step) {
    const QString reason = step + QString(": 0x%1").arg(code, 4, 16, QChar('0'));
    switch (code) {
    case 0x200C:
        return Problem("相机的存储卡已满，请更换存储卡", PtpProblem::cardFull, reason);
    case 0x200E:
    case 0x2013:
        return Problem("相机里没有可用的存储卡，请插入存储卡并检查写保护", PtpProblem::noCard, reason);
    case noFocusCode:
        return Problem("相机未能合焦，请检查镜头、光线和拍摄距离", PtpProblem::noFocus, reason);
    case PtpCode::DeviceBusy:
        return Problem("相机正忙，请稍候再试", deviceBusy, reason);
    default:
        return Problem("相机拒绝了操作，请检查相机后重试", PtpProblem::refused, reason);
    }
}

Problem PtpSession::incomplete() { return Problem("照片没有完整传到电脑，请重拍", PtpProblem::incomplete); }

Problem PtpSession::rawOnly() {
    return Problem("相机只拍了 RAW，没有 JPEG：请在相机上把图像画质改为 JPEG", PtpProblem::rawOnly);
}

void PtpSession::pause(Limit duration) const { sleepFor(duration, stop_); }

std::optional<PtpEvent> PtpSession::nextEvent(Limit limit) {
    auto event = transport_->nextEvent(limit, stop_);
    if (stop_.stop_requested()) throw cancelled();
    return event;
}

void PtpSession::startLiveView() {
    throw Problem("这台相机没有实时画面，拍照不受影响", LiveFrames::unsupported,
                  QString::fromStdString("LiveView not supported on " + info_.model));
}

// Cuts the buffer down to the JPEG in place. This counts on the JPEG reaching to the end of the
// data: of 1000 bytes with a view of 900, the first 100 go.
std::optional<PtpBytes> PtpSession::frameIn(PtpAnswer answer) {
    const PtpView jpeg = jpegIn(answer.data);
    if (answer.code != PtpCode::Ok || jpeg.empty()) return {};
    answer.data.erase(answer.data.begin(), answer.data.end() - ptrdiff_t(jpeg.size()));
    return std::move(answer.data);
}

// Nothing means that the camera didn't tell; an empty list means that it has no files or no card.
std::optional<std::vector<uint32_t>> PtpSession::objectHandles(int busyRetries) {
    using List = std::vector<uint32_t>;
    const auto list = [&](const PtpOperation &question) -> std::optional<List> {
        constexpr uint16_t noSuchStore = 0x2008, noCardThere = 0x2013; // an empty slot
        const PtpAnswer answer = transact(question, busyRetries);
        if (answer.code == noSuchStore || answer.code == noCardThere) return List();
        try {
            if (answer.code == PtpCode::Ok) return PtpDataReader(answer.data).readList(4);
        } catch (const PtpDataReader::TooShort &) {
        }
        return {};
    };
    List storages = list({.code = PtpCommand::GetStorageIds}).value_or(List());
    if (storages.empty() || storages.size() > 16) storages = {0xFFFFFFFF};
    List all;
    for (const uint32_t storage : storages) {
        const auto handles = list({.code = PtpCommand::GetObjectHandles, .parameters = {storage, 0, 0}, .limit = 5s});
        // A part of the list would be worse than none: old photos missing from it would later pass
        // for new ones, or the card for another.
        if (!handles) return {};
        all.insert(all.end(), handles->begin(), handles->end());
    }
    return all;
}

void PtpSession::settle(const Keep &) {
    // Announcements of earlier photos must go, or one of them would be taken for the next shot.
    while (nextEvent(0ms)) {
    }
    announced_.clear();
    const auto there = objectHandles(whileItWorks);
    // If the list can't be had, the handles in known_ and seen_ stay and are still passed over,
    // but findPhoto() then goes by announcements only.
    if (there) {
        known_.objects = {there->begin(), there->end()};
        seen_.clear();
    }
    known_.isAll = there.has_value();
    otherFileAt_.reset();
}

// Else it is another card, or a camera that has counted anew: nobody can tell which of its photos is the new one.
static bool holds(const std::vector<uint32_t> &there, const std::set<uint32_t> &objects) {
    // Both must be sorted, hence the set. With 1, 2 and 3 known, a card with 1, 2, 3 and 4 passes,
    // and one with 1 and 2 doesn't.
    return std::ranges::includes(std::set(there.begin(), there.end()), objects);
}

// Takes up what was known at an earlier time. Other files that lie there now aren't added, since
// the wanted photo may be among them. False means that known ones are missing; an unreadable list
// is let pass, but turns comparing off.
bool PtpSession::remember(const Known &known) {
    const auto there = objectHandles(whileItWorks);
    if (there && !holds(*there, known.objects)) return false;
    known_ = {known.objects, known.isAll && there};
    return true;
}

void PtpSession::fire() {
    require(transact({.code = PtpCommand::InitiateCapture, .parameters = {0, 0}, .limit = 8s}, whileItWorks),
            "释放快门");
}

std::optional<PtpBytes> PtpSession::awaitPhoto(Limit limit) {
    const auto deadline = Clock::now() + limit;
    for (;;) {
        // Rounded up, since a 0 tells findPhoto() that this is the last look. With a limit of 2.5
        // s and a quiet camera, the waits are about 1 s, 1 s, 0.5 s and 0.
        const auto left = std::chrono::ceil<Limit>(deadline - Clock::now());
        if (auto photo = findPhoto(std::clamp<Limit>(left, 0ms, 1s))) return photo;
        constexpr auto jpegFollows = 5s;
        // A JPEG may follow its RAW, so the first other file only starts a wait of 5 s.
        // findPhoto() comes first, so a JPEG found in this round still counts.
        if (otherFileAt_ && Clock::now() > *otherFileAt_ + jpegFollows) throw rawOnly();
        if (left <= 0ms) return {};
    }
}

// Cameras announce a new photo. Only when nothing is said for a while, what lies there is compared; and in a last look,
// whatever else is said. What a busy camera doesn't give is there for the next look. On another card, only what is
// announced is new.
std::optional<PtpBytes> PtpSession::findPhoto(Limit limit) {
    constexpr std::array<uint16_t, 4> newObject{0x4002, 0xC201, 0xC108, 0xC109};
    constexpr uint16_t storeFull = 0x400A;
    bool isQuiet = true;
    while (const auto event = nextEvent(limit)) {
        if (event->code == storeFull) throw problemOf(0x200C, "事件");
        if (std::ranges::find(newObject, event->code) != newObject.end()) announced_.push_back(event->parameter(0));
        // With time left one event ends the waiting, and what it announced is fetched at once. In
        // the last look all waiting events are read.
        isQuiet = limit <= 0ms;
        if (!isQuiet) break;
    }
    std::vector<uint32_t> handles = announced_;
    bool isOtherCard = false;
    if (isQuiet) {
        const auto there = objectHandles(0); // throws when the camera is gone
        const bool canCompare = there && known_.isAll;
        isOtherCard = canCompare && !holds(*there, known_.objects);
        if (canCompare && !isOtherCard) handles.insert(handles.end(), there->begin(), there->end());
    }
    for (const uint32_t handle : handles)
        if (auto photo = fetchPhoto(handle)) return photo;
    if (isOtherCard && limit <= 0ms) throw Problem("相机的存储卡已更换，照片没有传来，请重拍", PtpProblem::otherCard);
    return {};
}

std::optional<PtpBytes> PtpSession::fetchPhoto(uint32_t handle) {
    if (!handle || known_.objects.contains(handle) || seen_.contains(handle)) return {};
    const auto described = transact({.code = PtpCommand::GetObjectInfo, .parameters = {handle}});
    // Not put into seen_, so the next look tries it again.
    if (described.code == PtpCode::DeviceBusy) return {};
    // A refused description isn't the end: the file is fetched all the same, and frameIn() decides
    // whether it is a JPEG.
    const auto about =
        described.code == PtpCode::Ok ? std::optional(PtpObjectInfo::parse(described.data)) : std::nullopt;
    if (about && !about->isJpeg()) {
        seen_.insert(handle);
        if (about->format != PtpObjectInfo::folder && !otherFileAt_) otherFileAt_ = Clock::now();
        return {};
    }
    // Unknown sizes become 0, and then any length passes as whole.
    const size_t size = about && about->size != 0xFFFFFFFF ? about->size : 0;
    for (int attempt = 0; attempt < 3; ++attempt) {
        auto object = transact({.code = PtpCommand::GetObject, .parameters = {handle}, .limit = 30s});
        if (object.code == PtpCode::DeviceBusy) return {};
        // Before the move below empties object. If 5000000 bytes were promised and 4200000 came,
        // it is fetched again, three times in all.
        const bool isWhole = object.data.size() >= size;
        auto photo = frameIn(std::move(object));
        if (!photo || !isWhole) continue; // broken off by the camera
        seen_.insert(handle);
        return photo;
    }
    // Marked so that a later look doesn't stumble over the same broken file.
    seen_.insert(handle);
    throw incomplete();
}

PtpPropDesc PtpSession::property(uint16_t code) {
    const auto answer = transact({.code = PtpCommand::GetPropDesc, .parameters = {code}});
    require(answer, QString("读取参数 0x%1").arg(code, 4, 16, QChar('0')));
    try {
        const auto told = PtpPropDesc::parse(answer.data);
        types_[code] = told.dataType;
        return told;
    } catch (const PtpDataReader::TooShort &) {
        // Becomes refused, so parameters() skips a setting whose description is cut short.
        throw problemOf(PtpCode::GeneralError, "读取参数");
    }
}

void PtpSession::setProperty(uint16_t code, int64_t value) {
    // The type decides how the value is encoded, and is asked for only while unknown. If the
    // camera refuses to describe the property, this throws and nothing is written.
    if (!types_.contains(code)) property(code);
    const PtpBytes bytes = PtpType::encode(types_[code], value);
    require(transact({.code = PtpCommand::SetPropValue, .parameters = {code}, .data = bytes, .limit = 4s}),
            QString("设置参数 0x%1").arg(code, 4, 16, QChar('0')));
}
