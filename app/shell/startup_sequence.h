#pragma once

#include "base/async.h"

#include <map>

// What the booth does between the start of the program and the moment when everything runs, in this order. The table in
// startup_sequence.cpp says how each step is called in the log, and whether the next one waits for it and how long.
enum class StartupStep {
    LogFile,
    SessionMarker,
    CameraDrivers,
    EventStore,
    Language,
    Screensaver,
    Configuration,
    ScreenLayout,
    PreviewDisplay,
    Account,
    CaptureSounds,
    VoiceService,
    MemoryLog,
    UploadQueue,
    PhotographerJobs,
    PhotographerInbox,
    MachineIdentity,
    FilmLooks,
    CustomLooks,
    Fonts,
    Printers,
    BeautyPreview,
    RootView, // from here on people see pages
    ReleaseChecker,
    PrintPath,
    CloudAlbum,
};

// Each room adds the steps whose service it makes; a step without a service doesn't exist, and several rooms may share
// one. None can hold up the start: one that fails or takes too long is logged and left behind, and may still end later.
class StartupSequence {
public:
    using Action = std::function<QCoro::Task<>()>;

    // The action returns a task, or nothing if it is done at once.
    template <class Function>
    void add(StartupStep step, Function action) {
        if constexpr (std::is_void_v<std::invoke_result_t<Function>>)
            actions_[step].push_back([action]() -> QCoro::Task<> {
                action();
                co_return;
            });
        else
            actions_[step].push_back(std::move(action));
    }

    QCoro::Task<> run();

private:
    std::map<StartupStep, std::vector<Action>> actions_; // all are added before it runs
};
