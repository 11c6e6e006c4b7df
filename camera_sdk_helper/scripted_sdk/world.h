#pragma once

#include "camera_sdk_helper/eds_api.h"
#include "camera_sdk_helper/scripted_sdk/pictures.h"

#include <deque>
#include <map>
#include <memory>

// What the scripted SDK knows: a camera, its card, and what the program holds of them.

struct EdsObject {
    virtual ~EdsObject() = default;
    int references = 0;                               // that the program holds
    std::vector<std::shared_ptr<EdsObject>> children; // of lists, cameras, volumes and folders
};

struct Stream : EdsObject {
    photo_jpeg::Bytes bytes;
};
struct EvfImage : EdsObject {
    Stream *stream = nullptr;
};
struct Folder : EdsObject {
    std::string name;
    uint32_t storage_type = 0; // of volumes
};
struct File : EdsObject {
    std::string name;
    int shot = 0;
    uint64_t size = 0;
    enum { Idle, Requested, Moving } transfer = Idle;
};

struct Camera : EdsObject {
    int plugging = 0;
    bool open = false, told_that_it_is_dead = false;
    bool has_room = false; // told how much the computer takes
    int counts_shots = 0;  // how often it still says 0
    int32_t button = eds::released;
    std::map<uint32_t, int32_t> properties{
        {eds::save_to, 1},    {eds::ae_mode, 3},  {0x402, 0x48}, {0x405, 0x28}, {0x406, 0x70},      {0x106, 0},
        {eds::evf_output, 0}, {eds::evf_mode, 0}, {0x53A, 0},    {0x419, 0},    {0x100, 0x0013FF0F}};
    std::map<uint32_t, std::pair<eds::ObjectHandler, void *>> handlers;
    struct News {
        int after; // calls of EdsGetEvent
        uint32_t event;
        std::shared_ptr<File> file;
    };
    std::deque<News> news;
    std::vector<std::shared_ptr<File>> for_computer; // without a card it shoots only when they are gone
    int frames = 0;

    bool shows_live_view() const { return properties.at(eds::evf_mode) == 1 && properties.at(eds::evf_output) & 2; }
};

struct World {
    Pictures pictures;
    std::shared_ptr<Folder> card = std::make_shared<Folder>(), photos = std::make_shared<Folder>();
    std::vector<std::shared_ptr<EdsObject>> cameras; // also those that were pulled out: the program may still ask them
    std::map<EdsObject *, std::shared_ptr<EdsObject>> held;
    int shots = 0;

    World() {
        const auto dcim = std::make_shared<Folder>();
        dcim->name = "DCIM";
        photos->name = "100CANON";
        dcim->children.push_back(photos);
        card->storage_type = 1;
        card->children.push_back(dcim);
        store(photos, "JPG"); // an earlier guest's
    }
    void fill_card(int files) {
        for (int file = 0; file < files; ++file) {
            const auto copy = std::make_shared<File>(static_cast<File &>(*photos->children.front()));
            copy->name = "OLD_" + std::to_string(file) + ".JPG";
            photos->children.push_back(copy);
        }
    }
    std::shared_ptr<File> store(const std::shared_ptr<Folder> &folder, const std::string &kind) {
        const auto file = std::make_shared<File>();
        file->shot = shots;
        file->size = pictures.photo(shots).size();
        const std::string number = std::to_string(shots % 10000);
        file->name = "IMG_" + std::string(4 - number.size(), '0') + number + "." + kind;
        if (folder) folder->children.push_back(file);
        return file;
    }
};
