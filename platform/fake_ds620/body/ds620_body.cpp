/*
 * Simulates the printer on a clock that its caller passes in; nothing moves between two calls.
 * receive() feeds stream_ and passes each whole command to query(), which answers, or to obey(),
 * which builds a panel in incoming_ and moves it to buffers_ at its start command. live() burns
 * the first buffer onto sheet_ with print(), and eject() saves the sheet after its last panel.
 * While error_ is set, questions are still answered but nothing is printed; while pulledFor_ is
 * set, it hears nothing.
 */
#include "platform/fake_ds620/body/ds620_body.h"

#include <algorithm>
#include <fstream>
#include <utility>

namespace {

constexpr size_t memory = 2;                    // panels
constexpr int hot = 12, tooWarmForPanorama = 8; // in panels without a pause
// In seconds; all but untilSleep are multiplied by the setup's pace. Each panel adds 1 to the
// heat, and 9 / 15 = 0.6 is lost while the next one burns. Without a pause the n-th panel leaves 1
// + 0.4 * (n - 1), so the 29th reaches 12.2 and the printer has to cool.
constexpr Ds620Body::Time perPanel(9), perPanelOfHeat(15), wakingUp(5), untilSleep(900);
enum Status {
    Idle,
    Printing,
    Cooling = 500,
    Asleep = 900,
    PaperEnd = 1100,
    RibbonEnd = 1200,
    WrongPaper = 1500,
    DataError = 1600
};

std::string padded(const std::string &name, int number, size_t digits) {
    const std::string text = std::to_string(number);
    return name + std::string(digits - std::min(digits, text.size()), '0') + text;
}

uint32_t fieldAt(const Ds620Body::Bytes &bytes, size_t place) {
    return uint32_t(bytes[place] | bytes[place + 1] << 8 | bytes[place + 2] << 16) | uint32_t(bytes[place + 3]) << 24;
}

void checkBitmap(const Ds620Command &plane) {
    const auto &bytes = plane.payload;
    // Has to come first: the reads below go up to byte 1077 without a check of their own.
    if (bytes.size() != Ds620Panel::planeSize) throw Ds620Refusal(plane.name + " isn't as long as a panel");
    const std::pair<size_t, uint32_t> fields[] = {{2, Ds620Panel::planeSize},
                                                  {6, 0},
                                                  {10, Ds620Panel::headerSize},
                                                  {14, 40},
                                                  {18, Ds620Panel::width},
                                                  {22, Ds620Panel::rows},
                                                  {26, 1 | 8 << 16},
                                                  {30, 0},
                                                  {38, 11808},
                                                  {42, 11808},
                                                  {46, 256},
                                                  {50, 0}};
    bool isRight = bytes[0] == 'B' && bytes[1] == 'M';
    for (const auto &[place, value] : fields)
        isRight = isRight && fieldAt(bytes, place) == value;
    for (uint32_t grey = 0; grey < 256; ++grey)
        isRight = isRight && fieldAt(bytes, 54 + 4 * grey) == grey * 0x010101;
    if (!isRight) throw Ds620Refusal(plane.name + " has a wrong bitmap header");
}

} // namespace

Ds620Body::Ds620Body(Setup setup, std::filesystem::path folder)
    : setup_(std::move(setup)), folder_(std::move(folder)), asleep_(setup_.asleep), ribbon_(setup_.remaining),
      paper_(size_t(ribbon_) * Ds620Panel::rows) {}

std::vector<Ds620Body::Bytes> Ds620Body::receive(std::span<const uint8_t> bytes, Time now) {
    // After an error it ignores a transfer that doesn't begin with ESC P, unless it is still
    // inside a command. Questions get through that way, so STATUS can tell the error.
    const bool isLost =
        error_ && !stream_.isInsideCommand() && !(bytes.size() > 1 && bytes[0] == 0x1B && bytes[1] == 'P');
    if (pulledFor_ || isLost) return {};
    lastByte_ = now;
    stream_.add(bytes);
    // takePanel() and stop() may set the count to 0 in the loop, so the old one is kept. With
    // 4999000 bytes before and 4096 now, the transfer covers 4999001 to 5003096, and a fault at
    // byte 5000000 strikes.
    const int before = std::exchange(bytesOfPrint_, bytesOfPrint_ + int(bytes.size()));
    std::vector<Bytes> answers;
    for (bool isMore = true; isMore;) {
        try {
            auto command = stream_.next();
            isMore = command.has_value();
            if (!isMore) continue;
            if (command->name.starts_with("INFO ") || command->name.starts_with("MNT_RD "))
                std::ranges::move(query(*command, now), std::back_inserter(answers));
            else
                obey(std::move(*command), now);
        } catch (const Ds620Refusal &refusal) {
            // isMore is still true here, so the rest of the transfer is read: obey() ignores its
            // commands, but questions in it are answered.
            stop(DataError, std::string("refused: ") + refusal.what());
        }
    }
    if (!answers.empty())
        bytesOfPrint_ = before; // questions are no part of a print
    else if (const Ds620Fault *fault = nextFault("byte", before + 1, before + int(bytes.size())))
        strike(*fault);
    return answers;
}

std::string Ds620Body::answer(const std::string &query, Time now) const {
    // Each panel takes a whole piece of ribbon but overlaps others on the paper, so the two run
    // out at different times; the scarcer one counts.
    const int remaining = std::min(ribbon_, int(paper_ / Ds620Panel::rows));
    if (query == "STATUS") return padded("", status(now), 5);
    if (query == "MQTY") return padded("MQ00", remaining, 4);
    if (query == "MQTY_DEFAULT") return padded("MQ00", setup_.media == 300 ? 400 : 200, 4);
    if (query == "PQTY") return padded("PQ00", int(buffers_.size()) + bool(incoming_), 4);
    if (query == "PANORAMA_PRINT") return heat(now) > tooWarmForPanorama ? "1000" : "0000";
    if (query == "FREE_PBUFFER") return padded("FBP", int(freeBuffers()), 2);
    if (query == "FVER") return "DS620 " + setup_.firmware;
    if (query == "SERIAL_NUMBER") return setup_.serial;
    if (query == "MEDIA") return padded("MD00", setup_.media, 3);
    if (query == "MEDIA_EXT_CODE") return padded("MD00000", setup_.stickers, 2);
    if (query == "COUNTER_LIFE") return padded("CL", lifeCounter_, 7);
    if (query == "COUNTER_P") return padded("CP", printCounter_, 7);
    return {};
}

std::vector<Ds620Body::Bytes> Ds620Body::query(const Ds620Command &command, Time now) {
    const size_t blank = command.name.find(' ');
    const std::string name = command.name.substr(blank + 1);
    // Stopping comes before answering, so a STATUS asked here already tells 1600.
    if (incoming_) stop(DataError, "a question in the middle of a panel");
    std::string text = answer(name, now);
    if (text.empty() || name.starts_with("COUNTER_") != command.name.starts_with("MNT_RD") || command.hasPayload)
        throw Ds620Refusal(command.name + " is no question");

    const Ds620Fault *fault = nextFault(name);
    const auto is = [fault](Ds620Fault::Action action) { return fault && fault->action == action; };
    // One empty transfer, not an empty list: with that, receive() would count the question as
    // bytes of a print.
    if (is(Ds620Fault::Silent)) return {Bytes()};
    if (is(Ds620Fault::Garbage)) std::ranges::fill(text, '#');
    // Replaces everything from the first digit on and keeps the length: MQ000200 with the value 7
    // becomes MQ000007.
    if (const size_t digits = text.find_first_of("0123456789"); is(Ds620Fault::Answer))
        text = padded(text.substr(0, digits), fault->value, text.size() - digits);
    if (!is(Ds620Fault::Bare)) text += '\r';
    // Counts the carriage return, and is made before a short answer is cut: an idle STATUS
    // announces 00000006, of which a short one sends 3 bytes.
    const std::string length = is(Ds620Fault::Huge) ? "99999999" : padded("", int(text.size()), 8);
    if (is(Ds620Fault::Short)) text.resize(text.size() / 2);
    return {Bytes(length.begin(), length.end()), Bytes(text.begin(), text.end())};
}

// Settings come first, then each panel: its panorama command, yellow, magenta, cyan, start.
void Ds620Body::obey(Ds620Command command, Time now) {
    if (error_) return;
    if (asleep_) {
        asleep_ = false;
        // lastHeat_ lies ahead for a while: live() begins no panel before it, and heat() counts no
        // cooling until then.
        heat_ = 0, lastHeat_ = now + wakingUp * setup_.pace; // until then it warms up
    }
    lastUse_ = now;
    if (command.name == "CNTRL CONT_PANORAMA") {
        const std::string_view value(reinterpret_cast<const char *>(command.payload.data()), command.payload.size());
        if (value != "00010200" && value != "00000200") throw Ds620Refusal("an unknown kind of panorama");
        if (incoming_) throw Ds620Refusal("a panel inside a panel");
        if (freeBuffers() == 0) throw Ds620Refusal("a panel without a free buffer");
        // 00010200 means that more panels follow, 00000200 that this is the last. Settings and
        // heat are checked for the first panel only, so a panorama once begun isn't refused
        // because the head got warm.
        if (!moreToCome_ && value == "00000200") throw Ds620Refusal("a last panel without a first one");
        if (!moreToCome_ && !(quantityKnown_ && finishKnown_)) throw Ds620Refusal("a panorama without its settings");
        if (!moreToCome_ && heat(now) > tooWarmForPanorama) throw Ds620Refusal("a panorama with a hot head");
        if (setup_.media != 310 || setup_.stickers) return stop(WrongPaper, "a panorama on other paper");
        if (photoDoneAt_) note("OVERLAP: a panorama in the middle of a photo");
        incoming_ = Ds620Panel{.overlap = 600, .isLast = value == "00000200"};
    } else if (command.name.starts_with("IMAGE ") && command.name.ends_with("PLANE")) {
        takePlane(std::move(command));
    } else if (command.name == "CNTRL START") {
        if (command.hasPayload) throw Ds620Refusal("a start with a payload");
        takePanel();
    } else {
        setUp(command);
    }
}

void Ds620Body::setUp(const Ds620Command &command) {
    if (incoming_) throw Ds620Refusal(command.name + " in the middle of a panel");
    const int value = command.number();
    // False means another name, so the chain below tries the next one; the right name with a wrong
    // value throws at once, as CNTRL QTY does with 2.
    const auto expect = [&](const char *name, int least, int most) {
        if (command.name != name) return false;
        if (value < least || value > most) throw Ds620Refusal(command.name + " can't be " + std::to_string(value));
        return true;
    };
    if (expect("CNTRL QTY", 1, 1)) // a panorama can't be repeated
        quantityKnown_ = true;
    else if (expect("CNTRL OVERCOAT", 0, 0))
        finishKnown_ = true;
    else if (!expect("IMAGE MULTICUT", 4, 4) && !expect("CNTRL BUFFCNTRL", 0, 1))
        throw Ds620Refusal(command.name + " is unknown");
}

void Ds620Body::takePlane(Ds620Command command) {
    static const std::string names[] = {"IMAGE YPLANE", "IMAGE MPLANE", "IMAGE CPLANE"};
    // The first empty plane is the one that is due, and its place picks the name: after yellow
    // only IMAGE MPLANE is taken. Once all three are filled, any further plane is refused.
    const auto next = incoming_ ? std::ranges::find_if(incoming_->planes, &Bytes::empty) : nullptr;
    if (!incoming_ || next == incoming_->planes.end() || command.name != names[next - incoming_->planes.begin()])
        throw Ds620Refusal(command.name + " out of turn");
    checkBitmap(command);
    command.payload.erase(command.payload.begin(), command.payload.begin() + Ds620Panel::headerSize);
    *next = std::move(command.payload);
}

void Ds620Body::takePanel() {
    if (!incoming_ || incoming_->planes.back().empty()) throw Ds620Refusal("a start without a whole panel");
    moreToCome_ = !incoming_->isLast;
    if (!moreToCome_) quantityKnown_ = finishKnown_ = false, bytesOfPrint_ = 0;
    buffers_.push_back(std::move(*incoming_));
    incoming_.reset();
}

// Finishes a panel, begins one or falls asleep, but does only one of these a call: the next panel
// begins with a later call than the one that finished the last.
void Ds620Body::live(Time now, bool isHeld) {
    // Without power everything stands still; without the cable alone it goes on with the panels it
    // holds.
    if (pulledFor_ && struck_.action == Ds620Fault::Off) return;
    const bool isInside = stream_.isInsideCommand(), isOwed = isInside || incoming_ || moreToCome_;
    isAbandoned_ = isOwed && (isAbandoned_ || !isHeld);
    if (isAbandoned_ && isInside && now - lastByte_ > setup_.patience) {
        stream_.clear();
        if (!error_) stop(DataError, "the rest of a command never came");
    }
    if (error_) return;
    // With a patience of 5 s this is 20 s since the latest command, panel or photo, and only when
    // no buffer is left to print.
    if (isAbandoned_ && (incoming_ || moreToCome_) && buffers_.empty() && now - lastUse_ > 4 * setup_.patience)
        return stop(DataError, "the rest of a panorama never came");

    if (doneAt_ && now >= *doneAt_) {
        doneAt_.reset();
        lastUse_ = now;
        // Off the queue, and with doneAt_ reset, before print() is called: that may call stop(),
        // which would otherwise burn half of this panel again.
        const Ds620Panel panel = std::move(buffers_.front());
        buffers_.pop_front();
        print(panel, now);
    } else if (!doneAt_ && !buffers_.empty() && heat(now) < hot && now >= lastHeat_) {
        doneAt_ = now + perPanel * setup_.pace;
    } else if (buffers_.empty() && !incoming_ && !moreToCome_ && now - lastUse_ > untilSleep) {
        asleep_ = true;
    }
}

void Ds620Body::print(const Ds620Panel &panel, Time now) {
    if (ribbon_ < 1) return stop(RibbonEnd, "no ribbon");
    if (paper_ < Ds620Panel::rows) return stop(PaperEnd, "no paper");
    ++panelsOnSheet_;
    const Ds620Fault *fault = nextFault("panel", panelsOnSheet_, panelsOnSheet_);
    // A pulled cable doesn't harm the panel; with an error or a loss of power only half of it
    // reaches the sheet.
    const bool isWhole = !fault || fault->action == Ds620Fault::Unplug;
    DyeSheet alone;
    alone.lay(panel, 0, Ds620Panel::rows);
    alone.save(folder_ / ("panel-" + std::to_string(++panels_) + ".png"));
    sheet_.lay(panel, nextRow_, isWhole ? Ds620Panel::rows : Ds620Panel::rows / 2);
    --ribbon_; // each panel takes a whole piece of it
    heat_ = heat(now) + 1, lastHeat_ = now;
    if (fault) strike(*fault);
    if (!isWhole) return;

    lifeCounter_ += 2;
    // With an overlap of 600 the next panel begins 636 rows before the end of this one.
    nextRow_ += Ds620Panel::rows - 36 - panel.overlap; // the white edges lie outside the picture
    if (!panel.isLast) return;
    // An error or a loss of power here leaves the whole sheet inside, until clear() or plug()
    // ejects it as torn.
    if (const Ds620Fault *atCut = nextFault("cut")) {
        strike(*atCut);
        if (atCut->action != Ds620Fault::Unplug) return;
    }
    ++printCounter_;
    eject("sheet-");
}

// The first call sets when the photo is done, and the first one from that time on returns true;
// yet another call begins a new photo. Photos add no heat.
bool Ds620Body::printPhoto(Time now) {
    if (error_ || pulledFor_) return false;
    if (!photoDoneAt_) {
        if (incoming_ || moreToCome_ || !buffers_.empty()) note("OVERLAP: a photo in the middle of a panorama");
        photoDoneAt_ = now + perPanel * setup_.pace;
        asleep_ = false;
    }
    lastUse_ = now;
    if (now < *photoDoneAt_) return false;
    photoDoneAt_.reset();
    --ribbon_, ++printCounter_, lifeCounter_ += 2;
    paper_ -= std::min(paper_, Ds620Panel::rows);
    note("a photo");
    return true;
}

void Ds620Body::eject(const std::string &name) {
    if (sheet_.rows()) {
        // Paper is taken off when the sheet leaves, not with each panel; min() keeps the unsigned
        // count from wrapping.
        paper_ -= std::min(paper_, sheet_.rows());
        sheet_.save(folder_ / (name + std::to_string(++sheets_) + ".png"));
        note(name + std::to_string(sheets_) + ": " + std::to_string(panelsOnSheet_) + " panels; left: " +
             std::to_string(ribbon_) + " of the ribbon, " + std::to_string(paper_) + " rows of paper");
    }
    sheet_ = {};
    nextRow_ = 0, panelsOnSheet_ = 0;
}

// Nothing moves from here on, and what it has not printed yet is forgotten.
void Ds620Body::stop(int error, const std::string &reason) {
    note(std::to_string(error) + " " + reason);
    error_ = error;
    // buffers_ has a first panel whenever doneAt_ is set. Half of it stays on sheet_, which waits
    // there for eject().
    if (doneAt_) { // it was just burning this one
        sheet_.lay(buffers_.front(), nextRow_, Ds620Panel::rows / 2);
        ++panelsOnSheet_, --ribbon_;
    }
    incoming_.reset();
    buffers_.clear();
    doneAt_.reset();
    moreToCome_ = quantityKnown_ = finishKnown_ = false;
    bytesOfPrint_ = 0;
}

void Ds620Body::clear(Time now) {
    if (error_ == RibbonEnd || error_ == PaperEnd) ribbon_ = 200, paper_ = 200 * Ds620Panel::rows;
    if (!error_) return;
    eject("torn-");
    error_ = 0;
    lastUse_ = now;
    note("cleared");
}

void Ds620Body::plug(Time now) {
    if (struck_.action == Ds620Fault::Off) {
        stream_.clear();
        // Idle is 0, so this removes an error_ along with the memory. It comes before eject() so
        // that a half-burnt panel is on the sheet that falls out.
        stop(Idle, "switched on again");
        eject("torn-"); // it pushes out what it finds inside
        lastUse_ = now, asleep_ = false;
    }
    pulledFor_.reset();
}

void Ds620Body::strike(const Ds620Fault &fault) {
    struck_ = fault;
    if (fault.action == Ds620Fault::Error) return stop(fault.value, "as its faults tell");
    note(fault.action == Ds620Fault::Off ? "no power" : "no cable");
    pulledFor_ = fault.value;
}

// The one that is due at this step; for bytes and panels, between these two.
const Ds620Fault *Ds620Body::nextFault(const std::string &step, int from, int to) {
    for (Ds620Fault &fault : faults_) {
        if (fault.step != step || fault.place < from || fault.place > to || fault.times == 0) continue;
        // With skip 3, three matching steps pass and the fourth is struck; there the count has
        // gone to -1 and is set back to 0. While a fault skips, later ones for the same step
        // aren't looked at.
        if (fault.skip-- > 0) return nullptr;
        fault.skip = 0;
        --fault.times;
        return &fault;
    }
    return nullptr;
}

int Ds620Body::status(Time now) const {
    if (error_) return error_;
    if (heat(now) >= hot) return Cooling;
    if (asleep_) return Asleep;
    return buffers_.empty() && !incoming_ && !moreToCome_ && !photoDoneAt_ ? Idle : Printing;
}

double Ds620Body::heat(Time now) const {
    // At pace 1 a heat of 3 is down to 1 after 30 s. max() keeps the time at 0 while lastHeat_
    // lies ahead.
    const double cooled = std::max(now - lastHeat_, Time(0)) / (perPanelOfHeat * setup_.pace);
    return std::max(0.0, heat_ - cooled);
}

// The incoming panel already has its buffer: with one waiting and one coming in, none is free.
size_t Ds620Body::freeBuffers() const { return memory - std::min(memory, buffers_.size() + bool(incoming_)); }

void Ds620Body::note(const std::string &line) const {
    std::ofstream(folder_ / "journal", std::ios::app) << line << "\n";
}
