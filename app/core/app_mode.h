#pragma once

#include <QObject>

// Who stands at the booth: guests, or the operator at the console.
enum class AppMode { admin, kiosk };

class AppModeHolder : public QObject {
    Q_OBJECT

public:
    AppMode mode() const { return mode_; }
    bool isKiosk() const { return mode_ == AppMode::kiosk; }
    void set(AppMode mode) {
        if (std::exchange(mode_, mode) != mode) emit changed();
    }

signals:
    void changed();

private:
    AppMode mode_ = AppMode::kiosk;
};
