#include "shell/exit_sequence.h"

#include <QCoreApplication>

using namespace std::chrono_literals;

QCoro::Task<> ExitSequence::run() {
    if (std::exchange(exiting_, true)) co_return;
    trace_.write("exit: app");
    try {
        auto saving = async::withTimeout(saveAll(), 3s);
        co_await saving;
    } catch (const std::exception &) {
        qWarning("[exit] 部分内容未能在 3 秒内保存");
    }

    // From here on until the window is gone; after that the machine's side has a limit of its own.
    auto *watchdog = new QTimer(&window_);
    QObject::connect(watchdog, &QTimer::timeout, [this] {
        trace_.write("exit: 看门狗超时 → 强制 exit(0)");
        std::_Exit(EXIT_SUCCESS);
    });
    QObject::connect(&window_, &WindowControl::closed, watchdog, &QTimer::stop);
    watchdog->start(1500ms);

    trace_.write("exit: destroy() 前最后一行");
    window_.destroy();
}

QCoro::Task<> ExitSequence::attempt(Save save) {
    try {
        co_await save();
    } catch (const std::exception &error) {
        qWarning().noquote() << "[exit] 保存失败（忽略）:" << error.what();
    }
}

QCoro::Task<> ExitSequence::saveAll() {
    std::vector<QFuture<void>> running;
    for (const Save &save : saves_)
        running.push_back(async::Shared<void>(attempt(save)).future());
    for (const QFuture<void> &saved : running)
        co_await saved;
    co_await log_.flush(); // a slow disk must not cost the cameras their release, so the limit holds for this as well
}
