#pragma once

#include "platform/played_usb/played_usb_device.h" // before Qt, whose keywords are names in GLib

#include "platform/fake_eos_camera/fake_eos_body.h"
#include "platform/ptp_usb/ptp_container.h"

// The scripted body at the end of a USB cable, as the kernel shows it.
class EosOnUsb : public PlayedUsbCamera {
public:
    explicit EosOnUsb(uint8_t address = 0) : PlayedUsbCamera(0x04A9, 0x32F1, "1", address) {
        received = [this](uint8_t, const PtpBytes &bytes) { obey(bytes); };
    }

    std::atomic<bool> silent = false;
    std::atomic<int> lastOperation = 0;
    int photos() const { return int(body_.photos().size()); } // once nobody uses it any more

private:
    void obey(const PtpBytes &bytes) {
        const auto header = PtpContainer::parse(bytes);
        if (header.type == PtpContainer::Command) command_ = bytes;
        lastOperation = header.code;
        const bool dataFollows = header.type == PtpContainer::Command && header.code == 0x9110;
        if (silent || dataFollows) return;
        const auto parameters = ptpParameters(command_);
        const bool session = header.code == 0x1002 || header.code == 0x1003;
        QByteArray dataOut;
        if (header.type == PtpContainer::Data)
            dataOut = QByteArray(reinterpret_cast<const char *>(bytes.data()) + PtpContainer::headerSize,
                                 qsizetype(bytes.size() - PtpContainer::headerSize));
        const auto answer = session ? FakeEosBody::Answer{}
                                    : body_.handle(header.code, {parameters.begin(), parameters.end()}, dataOut);
        if (!answer.data.isEmpty()) {
            PtpBytes data = ptpDataHeader(header.code, header.transactionId, size_t(answer.data.size()));
            data.insert(data.end(), answer.data.begin(), answer.data.end());
            send(pictures, data);
        }
        PtpBytes response = ptpCommand(answer.code, header.transactionId);
        response[4] = PtpContainer::Response;
        send(pictures, response);
    }

    FakeEosBody body_{FakeEosPictures(""), 0.01};
    PtpBytes command_;
};
