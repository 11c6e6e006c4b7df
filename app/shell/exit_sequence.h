#pragma once

#include "core/app_log.h"
#include "core/window_trace.h"
#include "platform/window_control/window_control.h"

// The orderly end: what must last is saved, then the window goes, and with it the program. Nothing can hold it up.
class ExitSequence : public QObject {
    Q_OBJECT

public:
    using Save = std::function<QCoro::Task<>()>;

    ExitSequence(WindowControl &window, WindowTrace &trace, AppLog &log) : window_(window), trace_(trace), log_(log) {}

    // Rooms add what they must bring to the disk, or stop, before the window closes. All of it runs side by side and
    // has 3 s: a disk that hangs keeps nothing else from being saved.
    void add(Save save) { saves_.push_back(std::move(save)); }

    void ask() { emit asked(); } // somebody tapped an exit button: the window asks whether it is meant
    QCoro::Task<> run();         // once; later calls do nothing

signals:
    void asked();

private:
    static QCoro::Task<> attempt(Save save);
    QCoro::Task<> saveAll();

    WindowControl &window_;
    WindowTrace &trace_;
    AppLog &log_;
    std::vector<Save> saves_;
    bool exiting_ = false;
};
