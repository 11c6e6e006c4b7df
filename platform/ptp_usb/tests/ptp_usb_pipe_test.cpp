/*
 * Runs `PtpUsbPipe`, mostly through `ptpTransact`, against a played camera. A test sets what the
 * camera does with a command in `received`, queues bytes with `send`, switches its state with
 * `set`, and reads from `trace` what the pipe did to it since the last look.
 */
#include "platform/played_usb/played_usb_device.h"

#include "platform/ptp_usb/ptp_usb_pipe.h"

#include <future>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// Tells why claiming failed, or "none". A pipe that did open is gone again on return, so the
// camera is free for the next try.
std::string problemOfClaiming(const PlayedUsbDevice &camera) {
    try {
        PtpUsbPipe pipe(camera.bus, camera.address);
        return "none";
    } catch (const std::runtime_error &error) {
        return error.what();
    }
}

// A response is laid out like a command; only the container type in byte 4 differs.
PtpBytes response(uint32_t transactionId) {
    PtpBytes bytes = ptpCommand(PtpCode::Ok, transactionId);
    bytes[4] = PtpContainer::Response;
    return bytes;
}

PtpBytes dataOf(uint32_t transactionId, size_t size) {
    PtpBytes data = ptpDataHeader(0x1001, transactionId, size);
    data.resize(data.size() + size, 0x5A);
    return data;
}

} // namespace

TEST(PtpUsbPipe, HasTheCameraUntilItEnds) {
    PlayedUsbCamera camera;
    {
        const PtpUsbPipe pipe(camera.bus, camera.address);
        EXPECT_EQ(pipe.endpoints(), (PtpUsbEndpoints{0, 0x02, 0x81, 0x83, true}));
        // 129 is 0x81, the bulk endpoint towards the computer. Both halts are cleared once the
        // claim is made, not before.
        EXPECT_EQ(camera.trace(), "claim 0; clear 2; clear 129; ");
    }
    EXPECT_EQ(camera.trace(), "release 0; ");
    camera.set(&PlayedUsbDevice::heldByAnother);
    EXPECT_EQ(problemOfClaiming(camera), "相机正被其他程序占用");
    // A claim that failed must not be followed by a release.
    EXPECT_EQ(camera.trace(), "");
}

// A data phase may fill its last packet, and then an empty one ends it, or nothing does.
TEST(PtpUsbPipe, CarriesWholeTransactions) {
    PlayedUsbCamera camera;
    PtpUsbPipe pipe(camera.bus, camera.address);
    uint32_t transaction = 0;
    // With the header of 12 bytes, sizes such as 500, 0x4000 - 12 and 0x100000 - 12 fill their
    // last packet of 512 exactly, while the others end in a short one.
    for (const size_t size : {1u, 500u, 5000u, 0x4000u - 12, 0x5000u, 0x100000u - 12, 0x100000u, 0x280000u})
        for (const bool endsWithEmptyPacket : {true, false}) {
            camera.received = [&](uint8_t, const PtpBytes &command) {
                const uint32_t id = PtpContainer::parse(command).transactionId;
                camera.send(camera.pictures, dataOf(id, size), endsWithEmptyPacket);
                camera.send(camera.pictures, response(id));
            };
            const PtpAnswer answer = ptpTransact(pipe, 0x1001, ++transaction, {}, {}, 1s);
            ASSERT_TRUE(answer.completed) << size << ' ' << endsWithEmptyPacket;
            EXPECT_EQ(answer.data, PtpBytes(size, 0x5A));
        }
}

TEST(PtpUsbPipe, WaitsForACameraThatIsBusyAndDropsWhatHangs) {
    PlayedUsbCamera camera;
    PtpUsbPipe pipe(camera.bus, camera.address);
    camera.received = [&](uint8_t, const PtpBytes &command) {
        camera.send(camera.pictures, response(PtpContainer::parse(command).transactionId));
    };
    camera.set(&PlayedUsbDevice::busy);
    int patience = 3;
    const auto keepWaiting = [&] {
        // The first two calls leave the camera busy and the third frees it, so the transaction has
        // to outlive several limits of 20 ms.
        if (--patience == 0) camera.set(&PlayedUsbDevice::busy, false);
        return true;
    };
    EXPECT_TRUE(ptpTransact(pipe, 0x9116, 1, {}, {}, 20ms, keepWaiting).completed);

    // Half an answer, then silence.
    camera.received = [&](uint8_t, const PtpBytes &command) {
        PtpBytes half = dataOf(PtpContainer::parse(command).transactionId, 5000);
        // The header announces 5000 bytes but 1024 come, which is two full packets: no short
        // packet tells the pipe that the transfer is over.
        half.resize(1024);
        camera.send(camera.pictures, half, false);
    };
    EXPECT_FALSE(ptpTransact(pipe, 0x9153, 2, {}, {}, 20ms).completed);
    // Empties the trace, so that the check below sees only what the cancelling did.
    camera.trace();
    camera.send(camera.pictures, PtpBytes(700, 0x55)); // still on its way
    pipe.cancelTransaction(2);
    // 100 is the cancel request 0x64 and 103 the status request 0x67, asked once because the
    // camera does not answer busy.
    EXPECT_EQ(camera.trace(), "request 100; request 103; clear 2; clear 129; ");
    camera.received = [&](uint8_t, const PtpBytes &command) {
        camera.send(camera.pictures, response(PtpContainer::parse(command).transactionId));
    };
    EXPECT_TRUE(ptpTransact(pipe, 0x9116, 3, {}, {}, 1s).completed);
}

TEST(PtpUsbPipe, TellsEventsWhileATransactionWaits) {
    PlayedUsbCamera camera;
    PtpUsbPipe pipe(camera.bus, camera.address);
    EXPECT_TRUE(pipe.readEvent(1ms).empty());
    PtpBytes event = ptpCommand(0x4002, 7, std::vector<uint32_t>{0x30001});
    event[4] = PtpContainer::Event;
    // Nothing answers the command yet, so this thread stays in its read until the response is sent
    // below, after the event was told.
    auto transaction = std::async(std::launch::async, [&] { return ptpTransact(pipe, 0x9116, 1, {}, {}, 20s); });
    camera.send(camera.events, event);
    PtpBytes told;
    while (told.empty())
        told = pipe.readEvent(100ms);
    EXPECT_EQ(told, event);
    camera.send(camera.pictures, response(1));
    EXPECT_TRUE(transaction.get().completed);
}

TEST(PtpUsbPipe, FailsAtOnceWhenHaltedOrUnplugged) {
    PlayedUsbCamera camera;
    PtpUsbPipe pipe(camera.bus, camera.address);
    // With an hour's limit and `keepWaiting` always true, only a reported error can end the
    // transaction in time, not silence.
    const auto fails = [&] { return !ptpTransact(pipe, 0x9116, 1, {}, {}, 1h, [] { return true; }).completed; };
    camera.set(&PlayedUsbDevice::halted);
    EXPECT_TRUE(fails());
    pipe.cancelTransaction(1);
    camera.received = [&](uint8_t, const PtpBytes &) { camera.send(camera.pictures, response(1)); };
    EXPECT_FALSE(fails());
    camera.set(&PlayedUsbDevice::unplugged);
    EXPECT_TRUE(fails());
    // Without a camera every request in it fails, and it must still return without throwing.
    pipe.cancelTransaction(1);
}
