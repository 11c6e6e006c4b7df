/*
 * Answers PTP containers that arrive over a played USB cable. A command is first held against the
 * session state, its transaction number included, and only what passes there reaches the scripted
 * body. Verdict and command are kept between calls, because one operation brings its data in a
 * second container and is answered only then. Tests can mute the answers and read the last
 * operation from outside.
 */
#pragma once

#include "platform/played_usb/played_usb_device.h" // before Qt, whose keywords are names in GLib

#include "platform/fake_eos_camera/fake_eos_body.h"
#include "platform/ptp_usb/ptp_container.h"

// The scripted body at the end of a USB cable, as the kernel shows it, and strict about the numbers of commands.
class EosOnUsb : public PlayedUsbCamera {
public:
    static constexpr uint16_t usual = 0x32F1, deafOnceClosed = 0x3294; // after CloseSession it refuses everything

    // The callback captures this, so the object has to stay where it was built.
    explicit EosOnUsb(uint8_t address = 0, uint16_t product = usual, const std::string &serial = "1")
        : PlayedUsbCamera(0x04A9, product, serial, address), isDeafOnceClosed_(product == deafOnceClosed) {
        body_.switchOn();
        received = [this](uint8_t, const PtpBytes &bytes) { obey(bytes); };
    }

    // A silent camera still checks the session, counts transactions and notes the operation; only
    // the answer is held back.
    std::atomic<bool> silent = false;
    std::atomic<int> lastOperation = 0;
    int photos() const { return int(body_.photos().size()); } // once nobody uses it any more

private:
    void obey(const PtpBytes &bytes) {
        const auto header = PtpContainer::parse(bytes);
        if (header.type == PtpContainer::Command) {
            command_ = bytes;
            answerOfSession_ = askSession(header);
        }
        lastOperation = header.code;
        const bool dataFollows = header.type == PtpContainer::Command && header.code == 0x9110;
        if (silent || dataFollows) return;
        // A data container has its payload where a command has parameters, so these come from the
        // stored command.
        const auto parameters = ptpParameters(command_);
        QByteArray dataOut;
        if (header.type == PtpContainer::Data)
            dataOut = QByteArray(reinterpret_cast<const char *>(bytes.data()) + PtpContainer::headerSize,
                                 qsizetype(bytes.size() - PtpContainer::headerSize));
        const auto answer = answerOfSession_
                                ? FakeEosBody::Answer{*answerOfSession_}
                                : body_.handle(header.code, {parameters.begin(), parameters.end()}, dataOut);
        // The response ends a transaction, so data has to go out before it.
        if (!answer.data.isEmpty()) {
            PtpBytes data = ptpDataHeader(header.code, header.transactionId, size_t(answer.data.size()));
            data.insert(data.end(), answer.data.begin(), answer.data.end());
            send(pictures, data);
        }
        PtpBytes response = ptpCommand(answer.code, header.transactionId);
        // ptpCommand() makes a command; byte 4, behind the four bytes of length, is the low byte
        // of the type.
        response[4] = PtpContainer::Response;
        send(pictures, response);
    }

    // Nothing: the body may answer.
    std::optional<uint16_t> askSession(const PtpContainer &command) {
        constexpr uint16_t deviceInfo = 0x1001, openSession = 0x1002, closeSession = 0x1003;
        constexpr uint16_t invalidTransaction = 0x2004;
        const uint32_t id = command.transactionId;
        if (isDeaf_) return PtpCode::GeneralError;
        if (command.code == deviceInfo && id == 0) return {};
        if (command.code == openSession) {
            if (id != 0) return invalidTransaction;
            return std::exchange(isOpen_, true) ? PtpCode::SessionAlreadyOpen : PtpCode::Ok;
        }
        if (!isOpen_) return PtpCode::SessionNotOpen;
        // After number 5 only 6 or 1 passes. A refused number leaves latest_ alone, and 1 starts
        // the count anew.
        if (id != latest_ + 1 && id != 1) return invalidTransaction; // 1: another program goes on with the session
        latest_ = id;
        if (command.code != closeSession) return {};
        isOpen_ = false;
        isDeaf_ = isDeafOnceClosed_;
        return PtpCode::Ok;
    }

    const bool isDeafOnceClosed_;
    bool isOpen_ = false, isDeaf_ = false;
    uint32_t latest_ = 0; // transaction
    std::optional<uint16_t> answerOfSession_;
    FakeEosBody body_{FakeEosPictures(""), 0.01};
    PtpBytes command_;
};
