/*
 * Carries PTP operations, their data and the camera's events over a single link. The constructor
 * greets the device and throws unless it is welcomed, so an object that exists has been accepted.
 * transact() sends the request with its data and then reads packets until the answer is whole,
 * while receive() puts events met on the way into events_ for nextEvent(). A Problem on the link
 * sets isBroken_ for good; from then on nothing is sent or read, and transact() gives empty
 * answers.
 */
#include "ptp/old_ptpip_transport.h"

#include "base/problem.h"

#include <QDebug>
#include <algorithm>
#include <array>
#include <thread>

using namespace std::chrono_literals;

namespace {

enum PacketType : uint32_t { Greeting = 1, Welcome, Operation = 4, Response, Event, StartData, Data, EndData };

constexpr auto patience = 5s;
constexpr size_t pieceSize = 0x10000;
constexpr size_t headerSize = 8; // of a response or event: its code, and the transaction

// Their data may come after an Ok response, so readAnswer() must not stop at it; for other
// operations the response is the end.
bool givesData(uint16_t operation) {
    constexpr std::array<uint16_t, 8> all{0x1001, 0x1004, 0x1007, 0x1008, 0x1009, 0x1014, 0x1015, 0x101D};
    return std::ranges::find(all, operation) != all.end();
}

PtpBytes beginning(uint32_t transactionId) {
    PtpBytes packet;
    ptpAppend32(packet, transactionId);
    return packet;
}

} // namespace

OldPtpIpTransport::OldPtpIpTransport(const QHostAddress &address, int port, const PtpIpGuest &guest,
                                     const std::stop_token &stop)
    : link_(address, port, patience, stop) {
    const QByteArray identifier = guest.identifier.toRfc4122();
    PtpBytes hello = beginning(0);
    hello.insert(hello.end(), identifier.begin(), identifier.end());
    link_.send(Greeting, hello, stop);
    const auto answer = link_.receive(patience, stop);
    if (!answer || answer->type != Welcome) throw Problem("未收到 InitiateAck", "CAMERA_REFUSED");
}

PtpAnswer OldPtpIpTransport::transact(const PtpOperation &operation, const std::stop_token &stop) {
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

void OldPtpIpTransport::send(const PtpOperation &operation, const std::stop_token &stop) {
    PtpBytes request = beginning(operation.transactionId);
    ptpAppend16(request, operation.code);
    for (const uint32_t parameter : operation.parameters)
        ptpAppend32(request, parameter);
    link_.send(Operation, request, stop);
    if (operation.data.empty()) return;

    std::this_thread::sleep_for(10ms); // the device gets ready for the data
    PtpBytes start = beginning(operation.transactionId);
    ptpAppend32(start, uint32_t(operation.data.size()));
    ptpAppend32(start, 0);
    link_.send(StartData, start, stop);
    // 150000 bytes go out as pieces of 65536, 65536 and 18928, each behind the transaction number.
    for (PtpView rest = operation.data; !rest.empty();) {
        const PtpView piece = rest.first(std::min(rest.size(), pieceSize));
        rest = rest.subspan(piece.size());
        PtpBytes packet = beginning(operation.transactionId);
        packet.insert(packet.end(), piece.begin(), piece.end());
        link_.send(Data, packet, stop);
    }
    link_.send(EndData, beginning(operation.transactionId), stop);
}

PtpAnswer OldPtpIpTransport::readAnswer(const PtpOperation &operation, const std::stop_token &stop) {
    // Ok is set beforehand because data that comes first ends the answer at EndData, without its
    // response being read.
    PtpAnswer answer{.code = PtpCode::Ok};
    std::optional<size_t> length;
    // The limit is given anew for each packet, so a long photo may take more time in all.
    while (const auto packet = receive(operation.limit, stop)) {
        const PtpView content = packet->content;
        // A response has its code in the first four bytes and the transaction after it.
        const size_t idPlace = packet->type == Response ? 4 : 0;
        // This also passes over a response left from the previous transaction, when its data had
        // come first.
        if (content.size() < idPlace + 4 || ptpRead32(content, idPlace) != operation.transactionId) continue;
        if (packet->type == StartData && content.size() >= 12) {
            length = ptpRead32(content, 4);
        } else if (packet->type == Data) {
            answer.data.insert(answer.data.end(), content.begin() + 4, content.end());
        } else if (packet->type == EndData && length) {
            answer.completed = answer.data.size() == *length; // else it was cut short
            return answer.completed ? answer : PtpAnswer();
        } else if (packet->type == Response) {
            answer.code = uint16_t(ptpRead32(content, 0));
            answer.parameters = ptpParameters(content, headerSize);
            // A refusal has no data to wait for, whatever the operation.
            const bool dataFollows = answer.code == PtpCode::Ok && givesData(operation.code);
            if (dataFollows) continue;
            answer.completed = true;
            return answer;
        }
    }
    return {};
}

std::optional<PtpIpLink::Packet> OldPtpIpTransport::receive(Limit limit, const std::stop_token &stop) {
    auto packet = link_.receive(limit, stop);
    if (packet && packet->type == Event && packet->content.size() >= headerSize)
        events_.push_back({uint16_t(ptpRead32(packet->content, 0)), ptpParameters(packet->content, headerSize)});
    return packet;
}

std::optional<PtpEvent> OldPtpIpTransport::nextEvent(Limit limit, const std::stop_token &stop) {
    try {
        // One packet is read at most, so the result may be empty before the limit is over. Events
        // kept from earlier are still handed out after the link broke.
        if (events_.empty() && !isBroken_) receive(limit, stop);
    } catch (const Problem &problem) {
        qInfo().noquote() << "[PtpIp]" << problem.logged();
        isBroken_ = true;
    }
    if (events_.empty()) return {};
    const PtpEvent event = events_.front();
    events_.pop_front();
    return event;
}
