#pragma once

#include <cstdint>
#include <string>

// Ends the program with a sentence: it used the SDK in a way that its maker forbids.
[[noreturn, gnu::format(printf, 1, 2)]] void complain(const char *format, ...);

// Stands at the start of each function of the SDK. Watches that one thread alone makes one call after the other, and
// plays what the script has for this function.
class Call {
public:
    explicit Call(const char *function);
    ~Call();
    Call(const Call &) = delete;

    uint32_t code = 0; // to answer at once, if it isn't 0
};

// Of the running program; the SDK's thread is the one that initialises it.
void begin_judging();
void end_judging();

// What else than answers a script changes, until the next one.
struct Scene {
    int late = 0;           // how often the program must ask for events before it hears of a photo
    bool announces = true;  // photos
    bool stores = true;     // photos, where they are wanted
    bool raw_first = false; // a raw file comes before each JPEG
    bool has_card = true;   // for cameras that are listed from now on
    int old_photos = 0;     // that were on it
    bool focuses = true;
};
Scene scene();

// Lines such as
//     EdsOpenSession code 0x80              is answered with busy, once
//     EdsDownloadEvfImage skip 3 times 2 code 0xA102
//     EdsCloseSession hang                  never returns, and holds up the program's end; `EdsCloseSession crash`
//     photo late 200                        is announced when events have been asked for so often
//     photo silent, photo lost, photo raw   nobody hears of it; it never comes; a raw file comes first
//     card holds 5000                       photos of earlier guests
//     no card, no focus, unplug, plug       the cable, with the camera at its end
// with ; or line breaks between them. "" brings all back to normal, and calls that hang return.
extern "C" void scripted_sdk_play(const char *script);
extern "C" int scripted_sdk_items_described(); // how often the program has asked what a file or folder is

int plugging(); // counts how often the cable was pulled or put in; it is in when this is even
