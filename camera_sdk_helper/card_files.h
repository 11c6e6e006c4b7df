#pragma once

#include "camera_sdk_helper/reference.h"

#include <chrono>
#include <map>
#include <string>
#include <vector>

// What lies on a camera's card, so that a photo that nobody announced is told from those of earlier guests.
class CardFiles {
public:
    // Looks only at what is new, where it can. False: there was no time for all, and the next call goes on from there.
    bool learn(EdsRef camera, std::chrono::milliseconds longest = std::chrono::hours(1));
    bool has(const EdsItemInfo &file) const;
    Reference newest_jpeg(EdsRef camera) const; // of those that came since; empty when there is none

private:
    struct Entry {
        std::string name;
        uint64_t size;
        uint32_t date_time;
        bool is_folder;
        bool operator==(const Entry &) const = default;
    };
    static Entry entry(const EdsItemInfo &info);
    // Finds what isn't known. False when files have gone or changed places.
    template <class Found>
    bool walk(EdsRef folder, const std::string &path, int depth, const Found &found) const;

    std::map<std::string, std::vector<Entry>> folders_; // by path, in the camera's order
};

bool is_jpeg(const EdsItemInfo &file);
bool is_plausible_size(uint64_t bytes); // of a photo that is complete
