#pragma once

#include <QString>
#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>

// Who is connected, and since when without asking for anything. Cuts the lines of those who only keep a place.
class GuestList {
public:
    struct Guest {
        int door = 0;
        QString address;
    };
    using Clock = std::chrono::steady_clock;

    explicit GuestList(size_t places) : places_(places) {}

    // Makes room first, if all places are taken. False if as many are on their way out already.
    bool enter(int line, const Guest &guest);
    void leave(int line); // before the line is closed, since its number is given away again

    Guest ask(int line); // from now on it is being answered
    void wait(int line); // it has its answer

    void cutIdle(std::chrono::seconds patience);
    void cutAll(); // and returns when they have left

private:
    struct Entry {
        Guest guest;
        Clock::time_point since = Clock::now(); // it waits or is answered
        bool isAnswered = false;
        bool isCut = false;
    };
    static void cut(int line, Entry &entry);

    const size_t places_;
    std::mutex mutex_;
    std::condition_variable left_;
    std::map<int, Entry> entries_;
    size_t cuts_ = 0; // of those still in the list
};
