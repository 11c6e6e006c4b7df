/*
 * Runs plug_watch as a child process and turns the JSON lines it prints into signals. start()
 * launches it, readLine() keeps present_ up to date and emits happened(), and onExit() starts it
 * again through a timer until it has ended too often, when gaveUp() is emitted. All of this
 * happens in slots, so the object needs a running event loop.
 */
#include "ptp/usb_watcher_client.h"

#include "base/json.h"

#include <QCoreApplication>
#include <QDebug>
#include <QFileInfo>

static void note(const QString &line) { qInfo().noquote() << "[UsbWatcherClient]" << line; }

UsbWatcherClient::UsbWatcherClient(QString program, std::chrono::milliseconds restartAfter)
    : program_(std::move(program)) {
    restart_.setSingleShot(true);
    restart_.setInterval(restartAfter);
    connect(&restart_, &QTimer::timeout, this, [this] {
        note("自动重启 plug_watch");
        start();
    });
    connect(&process_, &QProcess::readyReadStandardOutput, this, [this] {
        // canReadLine() leaves a half-written line in the buffer until the rest has come, so JSON
        // isn't parsed in pieces.
        while (process_.canReadLine())
            readLine(process_.readLine().trimmed());
    });
    connect(&process_, &QProcess::readyReadStandardError, this, [this] {
        for (const QByteArray &line : process_.readAllStandardError().trimmed().split('\n'))
            qInfo().noquote() << "[plug_watch/err]" << QString::fromUtf8(line);
    });
    connect(&process_, &QProcess::started, this,
            [this] { note("启动 plug_watch pid=" + QString::number(process_.processId())); });
    connect(&process_, &QProcess::finished, this, &UsbWatcherClient::onExit);
    // QProcess sends no finished() when the start itself fails, so onExit() wouldn't run and
    // gaveUp() has to be emitted here.
    connect(&process_, &QProcess::errorOccurred, this, [this](QProcess::ProcessError error) {
        if (error != QProcess::FailedToStart) return; // its end is told as well
        note("启动 plug_watch 失败: " + process_.errorString());
        emit gaveUp();
    });
}

UsbWatcherClient::~UsbWatcherClient() {
    // Otherwise kill() would lead through finished() to onExit(), which would restart the program
    // or emit gaveUp() from an object on its way out.
    process_.disconnect(this);
    process_.kill();
    process_.waitForFinished(1000);
}

QString UsbWatcherClient::besideThisProgram() { return QCoreApplication::applicationDirPath() + "/plug_watch"; }

bool UsbWatcherClient::start() {
    // A call while the program starts or runs changes nothing and counts as success.
    if (process_.state() != QProcess::NotRunning) return true;
    if (!QFileInfo(program_).isExecutable()) {
        note("未找到 plug_watch: " + program_);
        return false;
    }
    // The start goes on in the background: true means that it was tried, and a failure comes later
    // as gaveUp().
    process_.start(program_, QStringList());
    return true;
}

void UsbWatcherClient::readLine(const QByteArray &line) {
    if (line.isEmpty()) return;
    const auto message = json::parseObject(line);
    if (!message) return note("JSON 解析失败: " + QString::fromUtf8(line.left(200)));
    const QString event = json::text(*message, u"event");
    if (event == "init") {
        present_ = json::flag(*message, u"present");
        note(QString("初始状态 present=") + (*present_ ? "true" : "false"));
        // No camera at the start sets present_ but emits nothing. A restarted program says init
        // again, so initialPresent can come more than once.
        if (*present_) emit happened(UsbEvent::initialPresent);
    } else if (event == "attached") {
        present_ = true;
        note("🔌 相机 USB 设备插入");
        emit happened(UsbEvent::attached);
    } else if (event == "detached") {
        present_ = false;
        note("🔌 相机 USB 设备拔出");
        emit happened(UsbEvent::detached);
    }
}

void UsbWatcherClient::onExit() {
    note("plug_watch 进程退出 code=" + QString::number(process_.exitCode()));
    // The first four ends start the timer; at the fifth 5 < 5 is false and the client gives up.
    // The exit code is only logged, so an end with code 0 counts as well.
    if (++exits_ < 5) return restart_.start();
    note(QString("⚠️ plug_watch 连续崩溃 %1 次，停止自动重启").arg(exits_));
    emit gaveUp();
}
