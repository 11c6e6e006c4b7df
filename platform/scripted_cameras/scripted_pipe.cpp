/*
 * Carries PTP containers between a host and a scripted camera in memory. ScriptedWire gathers
 * bytes into requests and wraps the answers; ScriptedPipe queues these on write() and hands them
 * out on read(). Events go past that queue, through readEvent().
 */
#include "platform/scripted_cameras/scripted_pipe.h"

#include <algorithm>
#include <cstring>
#include <thread>

static constexpr int noDevice = -4; // as libusb says it

std::vector<PtpBytes> ScriptedWire::receive(PtpView bytes) {
    incoming_.insert(incoming_.end(), bytes.begin(), bytes.end());
    const auto header = PtpContainer::parse(incoming_);
    // A container may come in pieces: with 500 of 512 bytes here, nothing is answered yet.
    if (incoming_.size() < header.length) return {};
    // Takes all that has come, so one write must not run on into the next container.
    const PtpBytes container = std::exchange(incoming_, {});
    if (header.type == PtpContainer::Command) {
        // Kept between calls: if data follows, handle() has to wait for it and still needs this
        // code and transaction.
        request_ = {header.code, header.transactionId, ptpParameters(container)};
        if (camera_.takesData(header.code)) return {};
    } else {
        request_.data.assign(container.begin() + PtpContainer::headerSize, container.end());
    }
    const auto answer = camera_.handle(request_);
    if (answer.isSilent) return {};
    std::vector<PtpBytes> containers;
    if (!answer.data.empty()) {
        containers.push_back(ptpDataHeader(request_.operation, request_.transactionId, answer.data.size()));
        containers[0].insert(containers[0].end(), answer.data.begin(), answer.data.end());
    }
    containers.push_back(ptpCommand(answer.code, request_.transactionId));
    // Byte 4 is the low byte of the type, behind the four of the length; ptpCommand() has marked
    // it as a command.
    containers.back()[4] = PtpContainer::Response;
    return containers;
}

PtpBytes ScriptedWire::eventContainer(const PtpEvent &event) {
    PtpBytes container = ptpCommand(event.code, 0, event.parameters);
    container[4] = PtpContainer::Event;
    return container;
}

int ScriptedPipe::write(PtpView bytes, Limit) {
    if (!*isPlugged_) return noDevice;
    std::ranges::move(wire_.receive(bytes), std::back_inserter(answers_));
    return int(bytes.size());
}

int ScriptedPipe::read(std::span<uint8_t> bytes, Limit limit) {
    if (!*isPlugged_) return noDevice;
    if (answers_.empty()) {
        std::this_thread::sleep_for(limit);
        return timedOut;
    }
    const PtpView rest = PtpView(answers_.front()).subspan(position_);
    const size_t count = std::min(rest.size(), bytes.size());
    std::memcpy(bytes.data(), rest.data(), count);
    // A read never crosses into the next container: one of 1000 bytes, read into 512, gives 512
    // and then 488.
    position_ += count;
    if (position_ == answers_.front().size()) {
        answers_.erase(answers_.begin());
        position_ = 0;
    }
    return int(count);
}

PtpBytes ScriptedPipe::readEvent(Limit limit) {
    if (!*isPlugged_) return {};
    const auto event = camera_->nextEvent(limit);
    return event ? ScriptedWire::eventContainer(*event) : PtpBytes();
}
