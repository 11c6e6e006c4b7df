/*
 * Keeps a session file beside the log that says "running" until markClean() writes "clean".
 * start() first looks at what the last run left and saves a report if that run has no clean end;
 * then it writes its own marker and starts the timers. Each tick logs the memory and renews the
 * marker, and all marker writes pass through one chain. Once closed_ is set, neither a tick nor a
 * waiting "running" marker is written.
 */
#include "core/stability_monitor.h"

#include "base/files.h"
#include "base/worker.h"
#include "core/crash_file.h"
#include "core/log_report.h"
#include "core/process_status.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>

using namespace std::chrono_literals;

namespace {

constexpr qint64 megabyte = 1024 * 1024;

QString now() { return QDateTime::currentDateTime().toString(Qt::ISODateWithMs); }

QString crashReport(const QString &marker, const QString &logFile) {
    return QStringList{"晴岚映像 Snap Kiosk — 异常退出报告",
                       "检测时间: " + now(),
                       "上次会话记录: " + marker,
                       "说明: 上次会话没有正常退出标记，可能为强制退出、断电或崩溃；需结合系统报告判断。",
                       "",
                       "—— app.log 末尾 ——",
                       logTail(logFile),
                       "",
                       "下一步: 运行 coredumpctl list snapkiosk_app 查看同一时间的系统报告。",
                       "没有系统报告时，不能单凭会话标记认定崩溃。"}
        .join('\n');
}

} // namespace

// The minutes are what is left after whole hours: 93780 seconds give "26h3m".
QString uptimeText(qint64 seconds) { return QStringLiteral("%1h%2m").arg(seconds / 3600).arg(seconds / 60 % 60); }

QString logTail(const QString &logFile) {
    constexpr qint64 wanted = 6000;
    if (!QFile::exists(logFile)) return "（无）";
    QByteArray tail = lastBytes(logFile, wanted);
    // With 1000 bytes in the log, up to 5000 from the end of the older file go in front, which
    // keeps the text in order of time.
    if (tail.size() < wanted) tail.prepend(lastBytes(logFile + ".old", wanted - tail.size()));
    return QString::fromUtf8(tail);
}

StabilityMonitor::~StabilityMonitor() { crash_file::close(); }

StabilityMonitor::StabilityMonitor(AppLog &log, QueuedFileWriter &writer) : log_(log), writer_(writer) {
    firstTick_.setSingleShot(true);
    // Gives a first reading after 20 seconds instead of a full minute.
    firstTick_.setInterval(20s);
    ticks_.setInterval(60s);
    connect(&firstTick_, &QTimer::timeout, this, &StabilityMonitor::tick);
    connect(&ticks_, &QTimer::timeout, this, &StabilityMonitor::tick);
}

QCoro::Task<> StabilityMonitor::start() {
    // folder_ stays empty then, which tells markClean() to write nothing either.
    if (log_.filePath().isEmpty()) co_return;
    folder_ = QFileInfo(log_.filePath()).path();
    startedAt_ = QDateTime::currentDateTime();
    crash_file::open(folder_ + "/core_crash.log");
    // A report that can't be made is only logged, because the marker and the timers have to start
    // anyway.
    try {
        co_await reportLastSession();
    } catch (const std::exception &error) {
        log_.append(QStringLiteral("[Stability] 异常退出检测失败（忽略）: ") + error.what());
    }
    // Written earlier, it would replace the marker that the report is about.
    co_await writeMarker(Running);
    firstTick_.start();
    ticks_.start();
}

QCoro::Task<> StabilityMonitor::reportLastSession() {
    const auto reading = async::inWorker([file = sessionFile()] { return readFile(file); });
    // An empty text counts as a bad end only if the file is there; a first start has no session
    // file and gets no report.
    const QString marker = QString::fromUtf8(co_await reading).trimmed();
    // An empty marker is what a power cut can leave.
    if (!marker.contains("running") && !(marker.isEmpty() && QFile::exists(sessionFile()))) co_return;
    // Makes the time fit for a file name: 08:30:00.125 becomes 08-30-00-125.
    const QString time = now().replace(':', '-').replace('.', '-');
    const QString file = folder_ + "/crash_report_" + time + ".txt";
    // The worker gets copies of the marker and both file names, so it doesn't touch this object
    // from another thread.
    const auto writing =
        async::inWorker([=, log = log_.filePath()] { replaceFile(file, crashReport(marker, log).toUtf8()); });
    co_await writing;
    log_.append("[Stability] ⚠️ 上次会话缺少正常退出标记（原因待核实），已生成 " + file);
}

QCoro::Task<> StabilityMonitor::markClean() {
    // Set before the wait, so that a "running" marker still in the chain is dropped when its turn
    // comes.
    closed_ = true;
    firstTick_.stop();
    ticks_.stop();
    if (!folder_.isEmpty()) co_await writeMarker(Clean);
}

QCoro::Task<> StabilityMonitor::writeMarker(State state) {
    // The call is handed over, not made here, so closed_, the time and the memory are read when
    // the write begins.
    return markers_.run([this, state] { return writeMarkerNow(state); });
}

QCoro::Task<> StabilityMonitor::writeMarkerNow(State state) {
    if (closed_ && state == Running) co_return; // a late tick must not undo the clean end
    // lastAlive is the time of writing, so after a bad end it shows to about a minute when the
    // booth last ran. The first marker has rss=0, as no tick has measured yet.
    const QString marker =
        QStringLiteral("pid=%1 state=%2 since=%3 lastAlive=%4 rss=%5MB\n")
            .arg(QCoreApplication::applicationPid())
            .arg(state == Running ? "running" : "clean", startedAt_.toString(Qt::ISODateWithMs), now())
            .arg(residentMb_);
    auto writing = writer_.write(sessionFile(), marker.toUtf8());
    try {
        co_await writing;
    } catch (const std::exception &) {
        // A full disk is told by those who keep more important things; the booth goes on.
    }
}

void StabilityMonitor::tick() {
    // A Problem in one tick is dropped, and the timer simply tries again.
    async::detach(this, healthTick(), [](const Problem &) {});
}

QCoro::Task<> StabilityMonitor::healthTick() {
    // Without a reading there is neither a log line nor a new marker.
    const auto memory = readProcessMemory();
    if (closed_ || !memory) co_return;
    residentMb_ = memory->resident / megabyte;
    const Pictures pictures = pictures_();
    log_.append(QStringLiteral("[Health] rss=%1MB peak=%2MB img=%3MB/%4张 uptime=%5")
                    .arg(residentMb_)
                    .arg(memory->peak / megabyte)
                    .arg(pictures.bytes / megabyte)
                    .arg(pictures.count)
                    .arg(uptimeText(startedAt_.secsTo(QDateTime::currentDateTime()))));
    // Whole megabytes are compared: 1300000000 bytes count as 1239 and warn, while exactly 1200
    // does not. The warning comes back with each tick above the limit.
    if (residentMb_ > 1200) log_.append(QStringLiteral("[Health] ⚠️ 内存 %1MB 超过 1200MB").arg(residentMb_));
    co_await writeMarker(Running);
}

// The same line goes to the log and to the crash file that start() opens; only the second gets its
// time and line end here.
void StabilityMonitor::recordCrash(const QString &kind, const QString &message, const QString &stack) {
    const QString line = "[Crash][" + kind + "] " + message + (stack.isEmpty() ? "" : "\n" + stack);
    log_.append(line);
    crash_file::append("[" + now() + "] " + line + "\n");
}
