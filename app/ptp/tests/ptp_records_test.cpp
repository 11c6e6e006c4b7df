/*
 * Checks the code that turns raw PTP data into properties, model numbers and labels, without a
 * camera or a session. Sony property lists are parsed from well-formed bytes, Canon model names
 * and shutter speeds are compared with fixed examples, and at the end both makers' parsers are fed
 * random bytes.
 */
#include "ptp/makers/canon_ptp_session.h"
#include "ptp/makers/sony_ptp_session.h"
#include "ptp/ptp_settings.h"

#include <gtest/gtest.h>
#include <random>

TEST(SonyProperties, HaveOneListOrTwo) {
    const PtpBytes head{2, 0, 0, 0, 0, 0, 0, 0};
    const PtpBytes iso{0x1E, 0xD2, 4, 0, 1, 1, 100, 0, 200, 0, 2, 2, 0, 100, 0, 200, 0};
    // Has the form of the list that ends `iso`: a count, here 1, and then the values. Where it
    // follows, its values replace those of the first list.
    const PtpBytes settable{1, 0, 200, 0};
    const PtpBytes waiting{0x15, 0xD2, 4, 0, 0, 2, 0, 0, 1, 0x80, 0};
    const auto join = [](std::initializer_list<PtpBytes> parts) {
        PtpBytes all;
        for (const PtpBytes &part : parts)
            all.insert(all.end(), part.begin(), part.end());
        return all;
    };
    auto told = SonyPtpSession::parse(join({head, iso, waiting}));
    EXPECT_EQ(told[0xD21E], (PtpPropDesc{PtpType::Uint16, true, 200, {100, 200}}));
    EXPECT_EQ(told[0xD215].current, 0x8001u);
    told = SonyPtpSession::parse(join({head, iso, settable, waiting}));
    EXPECT_EQ(told[0xD21E].values, std::vector<uint64_t>{200});
    // The record behind the second list has to be found too: a parser that took that list for the
    // next record would lose its place here.
    EXPECT_EQ(told[0xD215].current, 0x8001u);
}

TEST(CanonModels, WantNumbersOfTheirFamily) {
    EXPECT_EQ(CanonModelProfile::of("Canon PowerShot SX740 HS").remoteMode(), 21u);
    EXPECT_EQ(CanonModelProfile::of("Canon EOS M50").liveOutput(), 8u);
    EXPECT_EQ(CanonModelProfile::of("canon eos r6").liveOutput(), 3u);
    EXPECT_EQ(CanonModelProfile::of("Canon EOS 90D").liveOutput(), 2u);
}

TEST(PtpSettings, NameTheSpeedsThatPhotographersSet) {
    // The raw value counts tenths of a millisecond in whole numbers, so its exact reciprocal is
    // rarely a usual speed: 3 is 1/3333 s and has to read 1/3200, 166 is 1/60.2 s and has to read
    // 1/60.
    const PtpSetting speed{"tv", 0x500D};
    const std::pair<int, const char *> speeds[] = {{1, "1/8000"}, {3, "1/3200"}, {12, "1/800"}, {13, "1/750"},
                                                   {15, "1/640"}, {62, "1/160"}, {80, "1/125"}, {166, "1/60"},
                                                   {91, "1/110"}, {2500, "1/4"}, {10000, "1 s"}};
    for (const auto &[tenths, label] : speeds)
        EXPECT_EQ(speed.labelOf(tenths).toStdString(), label);
}

TEST(PtpRecords, SurviveNonsense) {
    // The fixed seed feeds the same bytes in each run, so a failure can be repeated.
    std::mt19937 random(3);
    for (int round = 0; round < 20000; ++round) {
        PtpBytes bytes(random() % 150);
        // About three bytes in four stay below 12, since small numbers pass for types and counts
        // and lead the parsers deeper than even noise would.
        for (uint8_t &byte : bytes)
            byte = uint8_t(random() % 4 ? random() % 12 : random());
        EXPECT_LE(SonyPtpSession::parse(bytes).size(), bytes.size());
        for (const CanonRecord &record : CanonRecord::split(bytes))
            CanonPtpSession::Notice::in(record);
    }
}
