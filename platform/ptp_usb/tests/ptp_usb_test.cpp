/*
 * Checks containers, transactions and the choice of the interface without libusb or a device.
 * `ScriptedPipe` stands in for the camera: `ptpTransact` reads the prepared transfers in order,
 * and what it writes is kept for the test to look at.
 */
#include "platform/ptp_usb/ptp_usb_pipe.h"

#include <algorithm>
#include <deque>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// What the camera will send, one transfer an entry; an empty one is an empty packet.
class ScriptedPipe : public PtpPipe {
public:
    // Filled before the transaction starts. Each read takes one whole entry, which must fit into
    // the reader's buffer.
    std::deque<PtpBytes> incoming;
    std::vector<PtpBytes> written;

    int write(PtpView bytes, Limit) override {
        written.emplace_back(bytes.begin(), bytes.end());
        return int(bytes.size());
    }
    int read(std::span<uint8_t> bytes, Limit) override {
        // Once the script is used up the camera is silent. The limit is not waited for, so tests
        // of timeouts take no time; an empty entry gives 0 instead.
        if (incoming.empty()) return timedOut;
        const PtpBytes transfer = incoming.front();
        incoming.pop_front();
        EXPECT_LE(transfer.size(), bytes.size());
        std::copy(transfer.begin(), transfer.end(), bytes.begin());
        return int(transfer.size());
    }
    PtpBytes readEvent(Limit) override { return {}; }
    void cancelTransaction(uint32_t) override {}
};

PtpBytes response(uint32_t transactionId, uint16_t code = PtpCode::Ok) {
    PtpBytes bytes = ptpCommand(code, transactionId);
    bytes[4] = PtpContainer::Response;
    return bytes;
}

} // namespace

TEST(PtpContainer, IsWrittenAsOnTheWire) {
    const std::vector<uint32_t> parameters{1};
    // Little endian: length 16, type 1, code 0x1002, transaction 1, then the one parameter.
    const PtpBytes expected{16, 0, 0, 0, 1, 0, 0x02, 0x10, 1, 0, 0, 0, 1, 0, 0, 0};
    EXPECT_EQ(ptpCommand(0x1002, 1, parameters), expected);
    EXPECT_EQ(ptpParameters(expected), parameters);
    // 11 bytes are one short of a header, which gives type 0 instead of a read past the end.
    EXPECT_EQ(PtpContainer::parse(PtpView(expected).first(11)).type, 0);
}

TEST(PtpTransaction, JoinsPiecesAndSkipsWhatAnEarlierOneLeft) {
    ScriptedPipe pipe;
    PtpBytes data = ptpDataHeader(0x1001, 7, 5);
    // In order: the response to transaction 6, to be skipped; a header alone that announces 5
    // bytes; these in pieces of 3 and 2; an empty packet; the response that counts.
    pipe.incoming = {response(6), data, {1, 2, 3}, {4, 5}, {}, response(7)};
    const PtpAnswer answer = ptpTransact(pipe, 0x1001, 7, {}, {}, 1s);
    EXPECT_TRUE(answer.completed);
    EXPECT_EQ(answer.code, PtpCode::Ok);
    EXPECT_EQ(answer.data, (PtpBytes{1, 2, 3, 4, 5}));
}

TEST(PtpTransaction, FindsItsAnswerBehindABrokenOneAndInsideTheTransferBefore) {
    ScriptedPipe pipe;
    PtpBytes data = ptpDataHeader(0x1001, 7, 1);
    data.push_back(42);
    const PtpBytes last = response(7);
    data.insert(data.end(), last.begin(), last.end());
    // Three bytes are too short for a header and the 500 make no sensible one; both are passed
    // over. The last transfer holds 13 bytes of data container and the response right behind them.
    pipe.incoming = {{1, 2, 3}, PtpBytes(500, 0x55), data};
    const PtpAnswer answer = ptpTransact(pipe, 0x1001, 7, {}, {}, 1s);
    EXPECT_TRUE(answer.completed);
    EXPECT_EQ(answer.data, PtpBytes{42});
}

TEST(PtpTransaction, FailsWhenDataOrResponseNeverEnd) {
    ScriptedPipe pipe;
    // Two of five announced bytes, then silence, and no `keepWaiting` to prolong it.
    pipe.incoming = {ptpDataHeader(0x1001, 1, 5), {1, 2}};
    EXPECT_FALSE(ptpTransact(pipe, 0x1001, 1, {}, {}, 1s).completed);
    int patience = 3;
    EXPECT_FALSE(ptpTransact(pipe, 0x1001, 2, {}, {}, 1s, [&] { return --patience > 0; }).completed);
    // Asked three times: the first two answers keep the wait going, and the third ends it.
    EXPECT_EQ(patience, 0);
}

TEST(PtpTransaction, SendsDataInPieces) {
    ScriptedPipe pipe;
    pipe.incoming = {response(1)};
    EXPECT_TRUE(ptpTransact(pipe, 0x1016, 1, {}, PtpBytes(0x280000), 1s).completed);
    // One write for the command and three for header and data. The last carries 0x80000 bytes and
    // the 12 of the header's length, so the two before it carry 0x200000 together.
    ASSERT_EQ(pipe.written.size(), 4u);
    EXPECT_EQ(pipe.written[3].size(), 0x80000u + PtpContainer::headerSize);
}

TEST(PtpInterface, PrefersStillImageAndKnowsTheMakers) {
    // Class 255 is the maker's own, 6 is still image and 7 below is printer. In each endpoint the
    // second number is its kind: 2 for bulk, 3 for interrupt.
    const UsbInterface own{0, 255, {{0x02, 2}, {0x81, 2}, {0x83, 3}}};
    const UsbInterface image{1, 6, {{0x81, 2}, {0x82, 2}, {0x01, 2}}};
    const PtpUsbEndpoints ownEndpoints{0, 0x02, 0x81, 0x83};
    // Of the two bulk endpoints towards the computer the first is taken, and 0 says that there is
    // no interrupt endpoint.
    const PtpUsbEndpoints imageEndpoints{1, 0x01, 0x81, 0, true};
    EXPECT_EQ(selectPtpInterface({own, image}, 0x04A9), imageEndpoints);
    EXPECT_EQ(selectPtpInterface({own, image}, 0x1234), imageEndpoints);
    EXPECT_EQ(selectPtpInterface({own}, 0x04A9), ownEndpoints);
    // The same interface is refused for a vendor that is not known to speak PTP over a class of
    // its own.
    EXPECT_EQ(selectPtpInterface({own}, 0x1234), std::nullopt);
    const UsbInterface printer{1, 7, {{0x02, 2}, {0x81, 2}}};
    EXPECT_EQ(selectPtpInterface({printer}, 0x04A9), std::nullopt);
    EXPECT_EQ(selectPtpInterface({own, printer}, 0x04A9), std::nullopt) << "it scans over the first one";
    EXPECT_EQ(selectPtpInterface({}, 0x04A9), std::nullopt);
}
