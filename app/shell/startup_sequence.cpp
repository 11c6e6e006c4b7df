/*
 * Goes through one table from top to bottom, whatever the order in which the steps were added. An
 * awaited step holds up the next one until it ends or its limit is over; a started one runs beside
 * the others. Both go through runStep, which takes the time, catches standard exceptions and logs
 * the outcome, so that the loop goes on after a failure.
 */
#include "shell/startup_sequence.h"

#include <QCoreApplication>
#include <QElapsedTimer>

using namespace std::chrono_literals;

namespace {

struct Row {
    StartupStep step;
    const char *name;
    // For Started rows the order in the table settles when they begin, not when they end.
    enum { Awaited, Started } way;
    std::chrono::seconds limit = 0s; // none: it may take as long as it needs
};

// The order of the rows is the order of the start. What the first pages need belongs above
// RootView and has to be Awaited, or it may still be under way when they are shown. A step without
// a row here would never run.
const Row rows[] = {
    {StartupStep::LogFile, "运行日志", Row::Awaited, 5s},
    {StartupStep::SessionMarker, "稳定性监测", Row::Started},
    {StartupStep::CameraDrivers, "相机驱动", Row::Started},
    {StartupStep::EventStore, "活动数据", Row::Started},
    {StartupStep::Language, "语言恢复", Row::Awaited, 5s},
    {StartupStep::Screensaver, "保护屏/欢迎屏配置", Row::Awaited, 5s},
    {StartupStep::Configuration, "全局应用配置", Row::Awaited, 5s},
    {StartupStep::ScreenLayout, "屏幕布局恢复", Row::Awaited, 5s},
    {StartupStep::PreviewDisplay, "预览显示恢复", Row::Awaited, 5s},
    {StartupStep::Account, "账户恢复", Row::Started},
    {StartupStep::CaptureSounds, "拍摄音效", Row::Awaited, 8s},
    {StartupStep::VoiceService, "语音服务", Row::Awaited, 8s},
    {StartupStep::MemoryLog, "内存记录", Row::Started},
    {StartupStep::UploadQueue, "云上传队列", Row::Started},
    {StartupStep::PhotographerJobs, "摄影师任务", Row::Started},
    {StartupStep::PhotographerInbox, "摄影师端文件夹监听", Row::Started, 5s},
    {StartupStep::MachineIdentity, "设备身份", Row::Started},
    {StartupStep::FilmLooks, "内置胶片滤镜", Row::Started, 5s}, // no page needs them before a photo is there
    {StartupStep::CustomLooks, "自定义滤镜", Row::Started, 5s},
    {StartupStep::Fonts, "字体目录", Row::Started},
    {StartupStep::Printers, "打印机配置", Row::Awaited, 5s},
    {StartupStep::BeautyPreview, "美颜预览预热", Row::Started},
    {StartupStep::RootView, "主界面", Row::Awaited, 5s},
    {StartupStep::ReleaseChecker, "版本检查", Row::Started},
    {StartupStep::PrintPath, "打印预热", Row::Started},
    {StartupStep::CloudAlbum, "云相册局域网服务", Row::Started, 10s},
};

// The action must outlive this: after the limit its work goes on.
QCoro::Task<> runStep(const Row &row, const StartupSequence::Action &action) {
    QElapsedTimer time;
    time.start();
    QString problem;
    try {
        auto work = row.limit > 0s ? async::withTimeout(action(), row.limit) : action();
        co_await work;
    } catch (const std::exception &error) {
        problem = error.what();
    }
    if (problem.isEmpty())
        qInfo().noquote() << QStringLiteral("[启动] %1 完成 %2ms").arg(row.name).arg(time.elapsed());
    else
        qWarning().noquote() << QStringLiteral(
                                    "[启动] ⚠️ %1 超时/失败（%2ms，已跳过，不阻塞启动）: %3")
                                    .arg(row.name)
                                    .arg(time.elapsed())
                                    .arg(problem);
}

} // namespace

QCoro::Task<> StartupSequence::run() {
    for (const Row &row : rows) {
        // A step that nobody added gets an empty list and is passed over. Actions that share an
        // awaited step run one after the other, each with the full limit: two that hang at
        // Language cost 10 seconds.
        for (const Action &action : actions_[row.step]) {
            if (row.way == Row::Started)
                async::detach(qApp, runStep(row, action), [](const Problem &) {});
            else
                co_await runStep(row, action);
        }
    }
}
