/*
 * Hands literal answers, readings and queue addresses to the functions that interpret them and
 * compares what comes back, with no device involved. The cases go from plain text and numbers,
 * over what a firmware can do, to the two decisions drawn from a set of readings: may a panorama
 * begin, and has it been cut.
 */
#include "dyesub_backend/panorama_tool.h"
#include "dyesub_backend/queue_lookup.h"

#include <gtest/gtest.h>

using namespace dyesub;

TEST(Ds620Answers, AreReadToTheirEndAndNeverGuessed) {
    EXPECT_EQ(without_end("0000\r  "), "0000");
    EXPECT_EQ(without_end("1000"), "1000") << "an open cover is not status 100";
    EXPECT_EQ(number_in("PQ000012", 4), 12);
    // Letters behind the digits, no digits at all, a minus sign and a number too large for int all
    // give nullopt, not the part that could be read.
    for (const auto &[answer, first] :
         {std::pair{"PQ0012AB", 4u}, {"PQ00", 4u}, {"", 4u}, {"-1", 0u}, {"99999999999", 0u}})
        EXPECT_EQ(number_in(answer, first), std::nullopt) << answer;
}

TEST(Ds620Answers, TellWhatThePrinterCanDo) {
    struct {
        const char *maker, *firmware;
        Abilities able;
    } cases[] = {
        {"Dai Nippon Printing", "DS620 1.31", {false, false}},
        {"Dai Nippon Printing", "DS620 01.32", {true, false}},
        {"Dai Nippon Printing", "DS620 2.00", {true, true}},
        {"Dai Nippon Printing", "DS620 RW 1.40", {false, false}},
        {"CITIZEN", "CX-02 1.01", {true, false}},
        {"Fuji", "ASK 9.99", {false, true}},
        {"Dai Nippon Printing", "", {false, false}},
        {"", "DS620 1.40", {false, false}},
    };
    for (const auto &[maker, firmware, able] : cases)
        EXPECT_EQ(abilities(maker, firmware), able) << maker << firmware;
    EXPECT_STREQ(status_text(1300), "Paper Jam");
    EXPECT_STREQ(status_text(4242), "Unknown Error");
    EXPECT_STREQ(status_text(5017), "Paper Jam: Supply Sensor On");
    EXPECT_STREQ(status_text(5999), "Unknown Duplexer Error");
}

TEST(Ds620Answers, DecideWhenAPanoramaMayBeginAndWhenItIsCut) {
    constexpr Readings rested{.lifetime = 100, .cuts = 50, .remaining = 5, .status = 0};
    // Takes a pointer to a member, so that a changed set differs from the rested one in exactly
    // one reading.
    const auto with = [&](int Readings::*value, int is) {
        Readings changed = rested;
        changed.*value = is;
        return changed;
    };
    EXPECT_EQ(readiness(rested, 3), Readiness::ready);
    EXPECT_EQ(readiness(with(&Readings::status, 900), 3), Readiness::ready) << "it wakes up by itself";
    for (const int warm : {1, 500, 510})
        EXPECT_EQ(readiness(with(&Readings::status, warm), 3), Readiness::soon);
    EXPECT_EQ(readiness(with(&Readings::pending, 1), 3), Readiness::soon);
    EXPECT_EQ(readiness(with(&Readings::panorama, 10000), 3), Readiness::soon);
    EXPECT_EQ(readiness(with(&Readings::status, 1100), 3), Readiness::no);
    // Three panels pass with 5 left and fail with 4, so two more than the panels have to be there.
    EXPECT_EQ(readiness(with(&Readings::remaining, 4), 3), Readiness::no) << "the last panel would be refused";

    struct {
        Readings now;
        Cut cut;
    } cases[] = {
        {{.lifetime = 104, .cuts = 51}, Cut::confirmed},
        {{.lifetime = 104, .cuts = 51, .status = 900}, Cut::confirmed},
        {{.lifetime = 104, .cuts = 50}, Cut::open},
        {{.lifetime = 102, .cuts = 51}, Cut::open},
        {{.lifetime = 104, .cuts = 51, .pending = 1}, Cut::open},
        {{.lifetime = 104, .cuts = 51, .status = 1}, Cut::open},
        {{.lifetime = 104, .cuts = 51, .status = 1300}, Cut::wrong},
        {{.lifetime = 105, .cuts = 51}, Cut::wrong},
        {{.lifetime = 104, .cuts = 52}, Cut::wrong},
        {{.lifetime = 99, .cuts = 50}, Cut::wrong},
    };
    // Two panels add 4 to lifetime and 1 to cuts, so 100 and 50 must become 104 and 51. Less than
    // that is open, as it may still come; more, or a counter that runs backwards, is wrong.
    for (const auto &[now, cut] : cases)
        EXPECT_EQ(cut_since(rested, now, 2), cut) << now.lifetime << " " << now.cuts << " " << now.status;
}

TEST(Ds620Queue, NamesItsPrinterBySerialNumber) {
    // An escaped %2f becomes a slash while a plus stays a plus. An escaped blank and a broken
    // escape spoil the whole number.
    const std::pair<const char *, const char *> cases[] = {
        {"usb://DNP/DS620?serial=AB12", "AB12"}, {"usb://DNP/DS620?foo=1&serial=A%2fB+1&x=y", "A/B+1"},
        {"ipp://DNP/DS620?serial=AB12", ""},     {"usb://DNP/DS620", ""},
        {"usb://DNP/DS620?serial=", ""},         {"usb://DNP/DS620?serial=A%20B", ""},
        {"usb://DNP/DS620?serial=A%2", ""},      {"usb://DNP/DS620?serial=A%2g", ""},
    };
    // value_or makes a missing number and an empty one the same here.
    for (const auto &[uri, serial] : cases)
        EXPECT_EQ(serial_from_uri(uri).value_or(""), serial) << uri;
    EXPECT_FALSE(serial_from_uri("usb://DNP/DS620?serial=" + std::string(256, 'A')));
}
