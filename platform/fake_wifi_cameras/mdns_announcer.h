#pragma once

#include <string>
#include <thread>

struct AvahiSimplePoll;

// Tells whoever asks on this machine alone that a PTP/IP camera is there.
class MdnsAnnouncer {
public:
    MdnsAnnouncer(const std::string &name, int port);
    ~MdnsAnnouncer();

private:
    AvahiSimplePoll *poll_;
    std::thread thread_;
};
