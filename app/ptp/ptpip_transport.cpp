/*
 * Carries PTP operations and events over two TCP connections. The constructor greets the camera on
 * the command link, repeats the number it gets there on the event link, and only then sets up the
 * event collector. transact sends an operation and reads packets until the response that bears its
 * transaction. A Problem on either link sets isBroken_, after which commands and events both come
 * back empty without touching the network. connectPtpIp tries this transport first and the older
 * one after a refusal.
 */
#include "ptp/ptpip_transport.h"

#include "base/problem.h"
#include "ptp/old_ptpip_transport.h"

#include <QDebug>
#include <algorithm>

namespace {

enum PacketType : uint32_t {
    InitCommand = 1,
    CommandAccepted = 2,
    InitEvent = 3,
    EventAccepted = 4,
    Refused = 5,
    Operation = 6,
    Response = 7,
    Event = 8,
    StartData = 9,
    Data = 10,
    EndData = 12,
    Ping = 13,
    Pong = 14
};

constexpr std::chrono::seconds greeting{5};
constexpr uint32_t version = 0x00010000;
// readAnswer starts from this value too, so a response without any StartData counts as complete.
constexpr uint32_t unknownLength = 0xFFFFFFFF; // of both halves
constexpr size_t pieceSize = 0x10000;
constexpr size_t headerSize = 6; // of a response or event: its code, and the transaction

// Silence and an unexpected type both end as CAMERA_OFFLINE, a refusal as CAMERA_REFUSED.
// connectPtpIp chooses by these codes whether the older greeting is worth a try.
PtpBytes welcomed(PtpIpLink &link, PacketType expected, const std::stop_token &stop) {
    auto answer = link.receive(greeting, stop);
    if (answer && answer->type == expected) return std::move(answer->content);
    if (answer && answer->type == Refused) throw Problem("相机拒绝了连接：请在相机上允许这台电脑", "CAMERA_REFUSED");
    throw Problem("未收到 InitiateAck", "CAMERA_OFFLINE", answer ? QString("type %1").arg(answer->type) : "silence");
}

PtpBytes packetOf(uint32_t transactionId, PtpView data) {
    PtpBytes packet;
    packet.reserve(4 + data.size());
    ptpAppend32(packet, transactionId);
    packet.insert(packet.end(), data.begin(), data.end());
    return packet;
}

} // namespace

PtpIpTransport::PtpIpTransport(const QHostAddress &address, int port, const PtpIpGuest &guest,
                               const std::stop_token &stop)
    : commands_(address, port, greeting, stop) {
    // Sixteen bytes. With the name "PC" the greeting has 16 + 4 + 2 + 4 = 26 bytes: identifier,
    // letters, closing zero, version.
    const QByteArray identifier = guest.identifier.toRfc4122();
    PtpBytes hello(identifier.begin(), identifier.end());
    for (const QChar letter : guest.name)
        ptpAppend16(hello, letter.unicode());
    ptpAppend16(hello, 0);
    ptpAppend32(hello, version);
    commands_.send(InitCommand, hello, stop);
    const PtpBytes accepted = welcomed(commands_, CommandAccepted, stop);
    eventLink_.emplace(address, port, greeting, stop);
    // The number ties the second connection to the first. An answer shorter than four bytes is
    // passed on as it is, since first() must not reach beyond the end.
    const PtpView ourNumber = PtpView(accepted).first(std::min<size_t>(accepted.size(), 4));
    eventLink_->send(InitEvent, ourNumber, stop);
    welcomed(*eventLink_, EventAccepted, stop);
    // The collector reads through eventLink_, so the link has to exist and be welcomed before
    // this.
    events_.emplace([this](Limit limit, const std::stop_token &end) { return readEvent(limit, end); });
}

PtpAnswer PtpIpTransport::transact(const PtpOperation &operation, const std::stop_token &stop) {
    if (isBroken_) return {};
    try {
        send(operation, stop);
        return readAnswer(operation, stop);
    } catch (const Problem &problem) {
        qInfo().noquote() << "[PtpIp]" << problem.logged();
        isBroken_ = true;
    }
    return {};
}

void PtpIpTransport::send(const PtpOperation &operation, const std::stop_token &stop) {
    PtpBytes request;
    // 2 announces that data packets follow the request, 1 that none do.
    ptpAppend32(request, operation.data.empty() ? 1 : 2);
    ptpAppend16(request, operation.code);
    ptpAppend32(request, operation.transactionId);
    for (const uint32_t parameter : operation.parameters)
        ptpAppend32(request, parameter);
    commands_.send(Operation, request, stop);
    if (operation.data.empty()) return;

    PtpBytes length;
    // The length has 64 bits, low half first.
    ptpAppend32(length, uint32_t(operation.data.size()));
    ptpAppend32(length, 0);
    commands_.send(StartData, packetOf(operation.transactionId, length), stop);
    // 150000 bytes go as 65536, 65536 and 18928, the last one as EndData. Exactly 65536 bytes are
    // a single EndData.
    for (PtpView rest = operation.data; !rest.empty();) {
        const PtpView piece = rest.first(std::min(rest.size(), pieceSize));
        rest = rest.subspan(piece.size());
        commands_.send(rest.empty() ? EndData : Data, packetOf(operation.transactionId, piece), stop);
    }
}

PtpAnswer PtpIpTransport::readAnswer(const PtpOperation &operation, const std::stop_token &stop) {
    PtpAnswer answer;
    uint64_t length = unknownLength;
    // The limit holds for each packet, not for the whole answer. Running into it leaves the link
    // usable, and what comes late is skipped by its transaction number.
    while (const auto packet = commands_.receive(operation.limit, stop)) {
        const PtpView content = packet->content;
        // A response has its two-byte code before the transaction number; the data packets begin
        // with the number.
        const size_t idPlace = packet->type == Response ? 2 : 0;
        // What an earlier transaction left behind is no answer to this one.
        if (content.size() < idPlace + 4 || ptpRead32(content, idPlace) != operation.transactionId) continue;
        if (packet->type == StartData && content.size() >= 12) {
            answer.data.clear();
            length = ptpRead32(content, 4) | uint64_t(ptpRead32(content, 8)) << 32;
        } else if (packet->type == Data || packet->type == EndData) {
            answer.data.insert(answer.data.end(), content.begin() + 4, content.end());
        } else if (packet->type == Response) {
            answer.code = ptpRead16(content, 0);
            answer.parameters = ptpParameters(content, headerSize);
            // If 1000 bytes were announced and 900 came, the caller gets an empty answer instead
            // of a truncated file.
            answer.completed =
                uint32_t(length) == unknownLength || length == answer.data.size(); // else it was cut short
            return answer.completed ? answer : PtpAnswer();
        }
    }
    return {};
}

// A camera asks now and then whether we are still there, and leaves when nobody answers.
std::optional<PtpEvent> PtpIpTransport::readEvent(Limit limit, const std::stop_token &stop) {
    if (isBroken_) return {};
    try {
        const auto packet = eventLink_->receive(limit, stop);
        // After the Pong the caller gets nothing, just as after silence.
        if (packet && packet->type == Ping) eventLink_->send(Pong, {}, stop);
        if (!packet || packet->type != Event || packet->content.size() < headerSize) return {};
        return PtpEvent{ptpRead16(packet->content, 0), ptpParameters(packet->content, headerSize)};
    } catch (const Problem &problem) {
        qInfo().noquote() << "[PtpIp]" << problem.logged();
        isBroken_ = true;
    }
    return {};
}

std::unique_ptr<PtpTransport> connectPtpIp(const QHostAddress &address, int port, const PtpIpGuest &guest,
                                           const std::stop_token &stop) {
    std::optional<Problem> refusal;
    try {
        return std::make_unique<PtpIpTransport>(address, port, guest, stop);
    } catch (const Problem &problem) {
        // A device that knows just the older greeting may refuse this one or hang up. Silence is
        // passed on at once, without a second attempt.
        const bool isRefused = problem.code() == "CAMERA_REFUSED" || problem.code() == "CONNECTION_LOST";
        if (!isRefused || stop.stop_requested()) throw;
        refusal = problem;
    }
    try {
        return std::make_unique<OldPtpIpTransport>(address, port, guest, stop);
    } catch (const Problem &) {
    }
    // When both greetings fail, the first reason is the one that is told.
    throw Problem(*refusal);
}
