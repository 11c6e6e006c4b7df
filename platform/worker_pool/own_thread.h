#pragma once

// While it lives, this thread does its ranges alone. For background work that takes long: others would have to wait for
// their turn in the pool.
class OnOwnThread {
public:
    OnOwnThread();
    ~OnOwnThread();
    OnOwnThread(const OnOwnThread &) = delete;

private:
    const bool before_;
};
