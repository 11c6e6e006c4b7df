/*
 * Checks the parsers for what a camera sends, with bytes made by hand and with random ones.
 */
#include "platform/ptp_usb/ptp_data.h"

#include "platform/ptp_usb/ptp_device_info.h"

#include <gtest/gtest.h>
#include <random>

TEST(PtpData, ReadsSettingsAsFarAsTheyAreTold) {
    // Bytes 7 and 8 hold the current value, 0x0190 = 400, and the last six hold the three choices.
    // Cut to 16 bytes, only the choice 400 is lost; cut to 4, there is no current value and
    // parsing throws.
    const PtpBytes iso{0x0F, 0x50, 4, 0, 1, 100, 0, 0x90, 1, 2, 3, 0, 100, 0, 200, 0, 0x90, 1};
    const auto first = [&](size_t size) { return PtpPropDesc::parse(PtpView(iso).first(size)); };
    EXPECT_EQ(PtpPropDesc::parse(iso), (PtpPropDesc{PtpType::Uint16, true, 400, {100, 200, 400}}));
    EXPECT_EQ(first(16), (PtpPropDesc{PtpType::Uint16, true, 400, {100, 200}}));
    EXPECT_EQ(first(9), (PtpPropDesc{PtpType::Uint16, true, 400}));
    EXPECT_THROW(first(4), PtpDataReader::TooShort);

    EXPECT_EQ(PtpType::encode(4, 0x1234), (PtpBytes{0x34, 0x12}));
    EXPECT_EQ(PtpType::encode(8, -2), (PtpBytes{0xFE, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}));
    EXPECT_EQ(PtpType::encode(0, 5), (PtpBytes{5, 0, 0, 0}));
}

TEST(PtpData, FindsAPhotoBehindItsMakersHeader) {
    PtpBytes bytes(5000);
    const auto place = [&](size_t offset) {
        PtpBytes with = bytes;
        with[offset] = 0xFF, with[offset + 1] = 0xD8, with[offset + 2] = 0xFF;
        return jpegIn(with).size();
    };
    EXPECT_EQ(place(0), 5000u);
    // What comes before the mark is cut off: 5000 - 16 = 4984.
    EXPECT_EQ(place(16), 4984u);
    EXPECT_EQ(place(4500), 0u);
    EXPECT_TRUE(jpegIn({}).empty());
}

// A camera, or what takes itself for one, may send anything.
TEST(PtpData, SurvivesNonsense) {
    std::mt19937 random(1);
    for (int round = 0; round < 20000; ++round) {
        PtpBytes bytes(random() % 120);
        // Three bytes in four are 0 to 5, so that small, plausible types and counts turn up often.
        for (uint8_t &byte : bytes)
            byte = uint8_t(random() % 4 ? random() % 6 : random());
        PtpDeviceInfo::parse(bytes);
        PtpObjectInfo::parse(bytes);
        try {
            // A count told by the bytes must not bring more values than there are bytes. Running
            // short may throw here, but not in the two calls above.
            EXPECT_LE(PtpPropDesc::parse(bytes).values.size(), bytes.size());
        } catch (const PtpDataReader::TooShort &) {
        }
    }
}
