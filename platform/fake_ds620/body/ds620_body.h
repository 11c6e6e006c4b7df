#pragma once

#include "platform/fake_ds620/body/ds620_fault.h"
#include "platform/fake_ds620/body/ds620_stream.h"
#include "platform/fake_ds620/body/dye_sheet.h"

#include <chrono>
#include <deque>
#include <functional>

// A DS620 without its cable: it takes commands byte by byte, prints panorama panels onto one length of paper, and cuts.
// It refuses what is not exactly right, counts ribbon, paper and cuts, and its head gets hot. Time comes from outside.
// In its folder: panel-N.png as each panel burnt it, sheet-N.png as it fell into the tray (torn-N.png: unfinished),
// and a journal of all of it.
class Ds620Body {
public:
    using Bytes = std::vector<uint8_t>;
    using Time = std::chrono::duration<double>; // since it was switched on

    struct Setup {
        std::string serial;
        std::string firmware = "1.52";
        int media = 310; // 6×8; 300 is 6×4
        bool stickers = false;
        int remaining = 200;
        bool asleep = false;
        double pace = 1;         // tests shorten what printing takes
        Time patience = Time(5); // with a command that was broken off; four times as long with a panorama
    };

    Ds620Body(Setup setup, std::filesystem::path folder);

    // What it answers, one transfer after the other.
    std::vector<Bytes> receive(std::span<const uint8_t> bytes, Time now);
    // To be called again and again. While the program that prints holds the printer, nothing is late: on a busy machine
    // the rest takes its time.
    void live(Time now, bool isHeld = false);

    // An ordinary photo, whose bytes don't matter here. To be called again and again until it is printed. The journal
    // has a line OVERLAP for each that meets a panorama.
    bool printPhoto(Time now);

    void add(const std::vector<Ds620Fault> &faults) { faults_.insert(faults_.end(), faults.begin(), faults.end()); }
    void clear(Time now); // somebody opens it, takes out what is stuck, loads what is missing, and closes it

    // The cable or the mains were pulled, for so many ms (0: for good). It hears nothing until it is plugged in.
    std::optional<int> pulledFor() const { return pulledFor_; }
    void plug(Time now);

private:
    int status(Time now) const;
    double heat(Time now) const;
    std::string answer(const std::string &query, Time now) const;
    std::vector<Bytes> query(const Ds620Command &command, Time now);
    void obey(Ds620Command command, Time now);
    void setUp(const Ds620Command &command);
    void takePlane(Ds620Command command);
    void takePanel();
    void print(const Ds620Panel &panel, Time now);
    void eject(const std::string &name);
    void stop(int error, const std::string &reason);
    void strike(const Ds620Fault &fault);
    const Ds620Fault *nextFault(const std::string &step, int from = 0, int to = 0);
    size_t freeBuffers() const;
    void note(const std::string &line) const;

    const Setup setup_;
    const std::filesystem::path folder_;
    std::vector<Ds620Fault> faults_;
    Ds620Fault struck_;
    std::optional<int> pulledFor_;

    Ds620Stream stream_;
    int bytesOfPrint_ = 0;
    Time lastByte_{}, lastUse_{};
    bool quantityKnown_ = false, finishKnown_ = false; // told before a sheet's first panel

    std::optional<Ds620Panel> incoming_; // from its panorama command to its start command
    std::deque<Ds620Panel> buffers_;     // the first one is printed while `doneAt_` is set
    std::optional<Time> doneAt_, photoDoneAt_;
    bool moreToCome_ = false;  // the last panel taken isn't the sheet's last
    bool isAbandoned_ = false; // whoever sent what lacks its rest has let go

    DyeSheet sheet_;
    size_t nextRow_ = 0;
    int panelsOnSheet_ = 0;

    int error_ = 0;
    bool asleep_;
    double heat_ = 0; // of the head, in panels; since `lastHeat_` it has cooled
    Time lastHeat_{};
    int lifeCounter_ = 1000, printCounter_ = 500, ribbon_, panels_ = 0, sheets_ = 0;
    size_t paper_; // in rows
};
