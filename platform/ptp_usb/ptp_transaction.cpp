#include "platform/ptp_usb/ptp_usb_pipe.h"

#include <algorithm>
#include <utility>

namespace {

constexpr size_t firstPiece = 0x4000; // most answers end there, and a large transfer costs more to prepare
constexpr size_t pieceSize = 0x100000;
constexpr size_t largestContainer = 0x40000000;
constexpr size_t largestPhoto = 0x4000000; // of most cameras

using KeepWaiting = std::function<bool()>;

// A camera that is busy with a photo takes the next command later.
bool writeAll(PtpPipe &pipe, PtpView bytes, PtpPipe::Limit limit, const KeepWaiting &keepWaiting) {
    while (!bytes.empty()) {
        const int written = pipe.write(bytes.first(std::min(bytes.size(), pieceSize)), limit);
        const bool isSilent = written == 0 || written == PtpPipe::timedOut;
        if (isSilent ? !(keepWaiting && keepWaiting()) : written < 0) return false;
        bytes = bytes.subspan(size_t(std::max(written, 0)));
    }
    return true;
}

class Reader {
public:
    Reader(PtpPipe &pipe, uint32_t transactionId, PtpPipe::Limit limit, const KeepWaiting &keepWaiting)
        : pipe_(pipe), transactionId_(transactionId), limit_(limit), keepWaiting_(keepWaiting) {}

    // The next whole container of this transaction; empty when the camera fell silent or broke off.
    PtpBytes next() {
        for (;;) {
            PtpBytes container = std::exchange(rest_, {});
            if (container.empty() && !readMore(container, firstPiece)) return {};
            const auto header = PtpContainer::parse(container);
            if (!isStart(header)) continue; // the end of something that was broken off
            const size_t size = header.length > largestContainer ? container.size() : header.length;
            container.reserve(std::min(size, largestPhoto)); // else it is copied as it grows
            while (container.size() < size)
                if (!readMore(container, std::min(size - container.size(), pieceSize))) return {};
            rest_.assign(container.begin() + ptrdiff_t(size), container.end());
            container.resize(size);
            // What an earlier transaction left behind is no answer to this one.
            if (header.transactionId == transactionId_) return container;
        }
    }

private:
    static bool isStart(const PtpContainer &header) {
        const bool isAnswer = header.type == PtpContainer::Data || header.type == PtpContainer::Response;
        return isAnswer && header.length >= PtpContainer::headerSize;
    }

    bool readMore(PtpBytes &container, size_t size) {
        const size_t held = container.size();
        container.resize(held + size);
        const auto read = [&] { return pipe_.read(std::span(container).subspan(held), limit_); };
        int count = read();
        if (count == 0) count = read(); // an empty packet has ended what came before
        while ((count == 0 || count == PtpPipe::timedOut) && keepWaiting_ && keepWaiting_())
            count = read();
        container.resize(held + size_t(std::max(count, 0)));
        return count > 0;
    }

    PtpPipe &pipe_;
    uint32_t transactionId_;
    PtpPipe::Limit limit_;
    const KeepWaiting &keepWaiting_;
    PtpBytes rest_; // came in one transfer with the container before it
};

} // namespace

PtpAnswer ptpTransact(PtpPipe &pipe, uint16_t operation, uint32_t transactionId, std::span<const uint32_t> parameters,
                      PtpView dataOut, PtpPipe::Limit limit, const std::function<bool()> &keepWaiting) {
    PtpAnswer answer;
    if (!writeAll(pipe, ptpCommand(operation, transactionId, parameters), limit, keepWaiting)) return answer;
    if (!dataOut.empty()) {
        PtpBytes data = ptpDataHeader(operation, transactionId, dataOut.size());
        data.insert(data.end(), dataOut.begin(), dataOut.end());
        if (!writeAll(pipe, data, limit, keepWaiting)) return answer;
    }

    Reader reader(pipe, transactionId, limit, keepWaiting);
    PtpBytes container = reader.next();
    if (PtpContainer::parse(container).type == PtpContainer::Data) {
        container.erase(container.begin(), container.begin() + PtpContainer::headerSize);
        answer.data = std::move(container);
        container = reader.next();
    }
    const auto header = PtpContainer::parse(container);
    if (header.type != PtpContainer::Response) return {};
    answer.code = header.code;
    answer.parameters = ptpParameters(container);
    answer.response = std::move(container);
    answer.completed = true;
    return answer;
}
