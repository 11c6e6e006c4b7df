/*
 * Drives a Ds620Body through the bytes a host would send and checks its answers, its counters and
 * the pictures in its folder. The helpers build commands and bitmaps, and the fixture sends them
 * with a clock of its own, so minutes of printing pass at once. A sheet takes the settings first,
 * then for each panel its CONT_PANORAMA, three planes and START.
 */
#include "platform/fake_ds620/body/ds620_body.h"

#include <gtest/gtest.h>

namespace fs = std::filesystem;
using Bytes = Ds620Body::Bytes;
using Time = Ds620Body::Time;

namespace {

Bytes command(const std::string &word, const std::string &name, const Bytes &payload = {}) {
    char header[33];
    // Adding 100000000 and dropping the 1 pads with zeros: 8 bytes give "00000008". Without a
    // payload the field is left as eight blanks.
    const std::string length = payload.empty() ? "" : std::to_string(100'000'000 + payload.size()).substr(1);
    std::snprintf(header, sizeof header, "\x1BP%-6s%-16s%8s", word.c_str(), name.c_str(), length.c_str());
    Bytes bytes(header, header + 32);
    bytes.insert(bytes.end(), payload.begin(), payload.end());
    return bytes;
}

Bytes text(const std::string &value) { return {value.begin(), value.end()}; }

// An 8-bit BMP, with its fields in little-endian order. The palette ends at 54 + 4 * 256 = 1078,
// and the dots begin at 1088.
Bytes plane(const std::string &name, uint8_t grey) {
    Bytes bitmap(Ds620Panel::planeSize, grey);
    std::fill_n(bitmap.begin(), Ds620Panel::headerSize, uint8_t(0));
    const auto put = [&](size_t place, size_t value) {
        for (size_t i = 0; i < 4; ++i)
            bitmap[place + i] = uint8_t(value >> 8 * i);
    };
    bitmap[0] = 'B', bitmap[1] = 'M';
    put(2, Ds620Panel::planeSize), put(10, Ds620Panel::headerSize), put(14, 40), put(18, 1920), put(22, 2436);
    put(26, 1 | 8 << 16), put(38, 11808), put(42, 11808), put(46, 256);
    for (size_t grey = 0; grey < 256; ++grey)
        put(54 + 4 * grey, grey * 0x010101);
    return command("IMAGE", name, bitmap);
}

class Printer : public testing::Test {
protected:
    ~Printer() override { fs::remove_all(folder_); }

    // The whole answer, without its length.
    std::string ask(const std::string &word, const std::string &name) {
        // An answer comes in two parts, its length and its text; silence gives an empty string.
        const auto parts = printer_.receive(command(word, name), now_);
        return parts.size() == 2 ? std::string(parts[1].begin(), parts[1].end()) : "";
    }
    std::string status() { return ask("INFO", "STATUS"); }
    // These commands are answered with nothing, even when they are refused; only a later STATUS
    // tells.
    void send(const Bytes &bytes) { EXPECT_TRUE(printer_.receive(bytes, now_).empty()); }
    void sendSettings() {
        send(command("CNTRL", "QTY", text("0000001\r")));
        send(command("CNTRL", "OVERCOAT", text("00000000")));
    }
    void sendPanel(bool isLast) {
        // The fourth digit is 1 while another panel is to follow.
        send(command("CNTRL", "CONT_PANORAMA", text(isLast ? "00000200" : "00010200")));
        for (const char *name : {"YPLANE", "MPLANE", "CPLANE"})
            send(plane(name, 250));
        send(command("CNTRL", "START"));
    }
    void wait(double seconds) {
        // Small steps, so that the body lives through each stage instead of leaping to the end.
        for (const Time end = now_ + Time(seconds); now_ < end; now_ += Time(0.5))
            printer_.live(now_);
    }

    // Declared before printer_, which is given this folder when it is built. mkdtemp writes the
    // real name over the X's.
    const fs::path folder_ = [] {
        std::string name = fs::temp_directory_path() / "ds620-XXXXXX";
        return fs::path(mkdtemp(name.data()));
    }();
    Ds620Body printer_{{.serial = "A1"}, folder_};
    Time now_{};
};

} // namespace

// Two panels take two from MQTY, 200 to 198, but make one sheet, so COUNTER_P goes up by one from
// 500. The long wait at the end shows that idle time alone changes the status.
TEST_F(Printer, PrintsOneSheetFromPanelsAndCountsWhatItTook) {
    sendSettings();
    sendPanel(false);
    EXPECT_EQ(ask("INFO", "FREE_PBUFFER"), "FBP01\r");
    sendPanel(true);
    EXPECT_EQ(status(), "00001\r");
    EXPECT_EQ(ask("INFO", "PQTY"), "PQ000002\r");
    wait(30);
    EXPECT_EQ(status(), "00000\r");
    EXPECT_EQ(ask("INFO", "MQTY"), "MQ000198\r");
    EXPECT_EQ(ask("MNT_RD", "COUNTER_LIFE"), "CL0001004\r");
    EXPECT_EQ(ask("MNT_RD", "COUNTER_P"), "CP0000501\r");
    EXPECT_TRUE(fs::exists(folder_ / "sheet-1.png"));
    wait(1000);
    EXPECT_EQ(status(), "00900\r");
}

TEST_F(Printer, RefusesWhatIsNotExactlyRight) {
    const Bytes first = command("CNTRL", "CONT_PANORAMA", text("00010200"));
    Bytes shortPlane = plane("YPLANE", 9), nulPadded = command("CNTRL", "START");
    // Behind the 32 bytes of the header, byte 22 of the bitmap is the lowest of its height: 2436
    // is 0x984, and 0x900 is 2304.
    shortPlane[32 + 22] = 0;
    // Within the length field, which must be all blanks or all digits.
    nulPadded[30] = 0;
    const std::vector<std::vector<Bytes>> cases{
        {first, plane("MPLANE", 9)},                           // yellow comes first
        {first, shortPlane},                                   // its height isn't a panel's
        {first, command("CNTRL", "START")},                    // no planes
        {first, command("CNTRL", "QTY", text("0000001\r"))},   // settings inside a panel
        {command("CNTRL", "CONT_PANORAMA", text("00000200"))}, // the end of nothing
        {command("CNTRL", "QTY", text("0000002\r"))},          // twice
        {command("CNTRL", "QTY", text("00000001"))},           // no carriage return
        {command("CNTRL", "PRINTSPEED", text("00000010"))},    // it has no such thing
        {nulPadded},
        {text("garbage that is longer than a header would have been")},
    };
    for (size_t i = 0; i < cases.size(); ++i) {
        sendSettings();
        for (const Bytes &bytes : cases[i])
            send(bytes);
        EXPECT_EQ(status(), "01600\r") << "case " << i;
        // Clearing must bring the printer back to 00000, or the next case would pass on the
        // refusal of this one.
        printer_.clear(now_);
        EXPECT_EQ(status(), "00000\r") << "case " << i;
    }
    sendPanel(false); // without settings
    EXPECT_EQ(status(), "01600\r");
}

// The last three bytes never come, and within twenty seconds the body stops waiting for them. The
// half sheet becomes a picture only when clear() is called, and COUNTER_P doesn't count it.
TEST_F(Printer, GivesUpHalfACommandAndKeepsHalfASheetUntilSomebodyLooks) {
    sendSettings();
    sendPanel(false);
    const Bytes half = command("CNTRL", "CONT_PANORAMA", text("00000200"));
    send({half.begin(), half.end() - 3});
    wait(20);
    EXPECT_EQ(status(), "01600\r");
    EXPECT_FALSE(fs::exists(folder_ / "torn-1.png"));
    printer_.clear(now_);
    EXPECT_TRUE(fs::exists(folder_ / "torn-1.png"));
    EXPECT_EQ(ask("MNT_RD", "COUNTER_P"), "CP0000500\r");
}

TEST_F(Printer, GoesWrongWhereItsFaultsSay) {
    // The first STATUS passes, the second gets silence and the third is answered again; MQTY loses
    // its carriage return.
    printer_.add(readDs620Faults("STATUS skip 1 silent  # once\n\nMQTY bare\npanel 2 error 1300\nbyte 50 unplug 5"));
    EXPECT_EQ(status(), "00000\r");
    EXPECT_EQ(status(), "");
    EXPECT_EQ(status(), "00000\r");
    EXPECT_EQ(ask("INFO", "MQTY"), "MQ000200");
    sendSettings();
    EXPECT_EQ(printer_.pulledFor(), 5);
    printer_.plug(now_);
    // The cable came out while the settings were on their way, so they are sent anew.
    sendSettings();
    sendPanel(false);
    sendPanel(true);
    wait(30);
    EXPECT_EQ(status(), "01300\r");
    // Each of these lines is malformed in its own way and must throw rather than be passed over.
    for (const char *line : {"STATUS", "panel x error 3", "cut silent", "STATUS answer", "MQTY bare twice"})
        EXPECT_THROW(readDs620Faults(line), std::runtime_error) << line;
}
