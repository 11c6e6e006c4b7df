#pragma once

#include <csignal>
#include <sys/resource.h>

// While it lives, no file can grow beyond some bytes, as on a full disk.
class FullDisk {
public:
    explicit FullDisk(rlim_t bytes = 0) {
        std::signal(SIGXFSZ, SIG_IGN); // the write fails instead
        ::getrlimit(RLIMIT_FSIZE, &before_);
        const rlimit room{bytes, before_.rlim_max};
        ::setrlimit(RLIMIT_FSIZE, &room);
    }
    ~FullDisk() { ::setrlimit(RLIMIT_FSIZE, &before_); }
    FullDisk(const FullDisk &) = delete;

private:
    rlimit before_;
};
