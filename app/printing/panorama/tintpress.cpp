/*
 * Finds the program tintpress, compares it and its data with a manifest, and runs it as a process
 * of its own. Tintpress gives the paths and arguments; TintpressRun takes these and, once started,
 * passes on each full line of output through said and the end through ended. Any line of standard
 * output restarts a clock, and watch ends a run that stays silent too long.
 */
#include "printing/panorama/tintpress.h"

#include "base/json.h"
#include "base/problem.h"
#include "platform/file_digest/file_digest.h"
#include "printing/print_driver.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <unistd.h>

using namespace std::chrono_literals;

Tintpress Tintpress::installed(const QStringList &environment) {
    const QString folder = QCoreApplication::applicationDirPath();
    return {folder + "/tintpress", QDir::cleanPath(folder + "/../Resources/dnp_macos"), environment};
}

// Reads and hashes the program and every listed file in full, so it takes a while. The first
// mismatch throws.
void Tintpress::verify() const {
    if (!QFileInfo(program).isFile()) throw Problem("缺少 DS620 全景工作进程，请重新安装包含全景组件的版本");
    QFile list(data + "/manifest.json");
    if (!list.open(QIODevice::ReadOnly)) throw Problem("缺少 DNP 全景 SDK 数据");
    const auto manifest = json::parseObject(list.readAll());
    if (!manifest || json::text(*manifest, u"architecture") != "universal" ||
        json::text(*manifest, u"model") != "DS620")
        throw Problem("DNP SDK 架构或机型不匹配");
    const QJsonObject files = json::object(*manifest, u"files");
    if (files.size() < 3) throw Problem("DNP SDK 文件清单不完整");
    if (sha256OfFile(program) != json::text(*manifest, u"workerSha256")) throw Problem("Mac 全景打印组件校验失败");
    for (auto file = files.begin(); file != files.end(); ++file) {
        // Backslashes become slashes before the path is examined, so that ".." is found between
        // either kind.
        const QString name = QString(file.key()).replace('\\', '/'), path = data + "/" + name;
        const QJsonObject known = file->toObject();
        if (name.startsWith('/') || name.split('/').contains("..")) throw Problem("DNP SDK 文件清单路径无效");
        // A file without a listed size gets -1, which no real size equals. The size goes first, as
        // it costs far less than the hash.
        if (!QFileInfo(path).isFile() || QFileInfo(path).size() != json::integer(known, u"size", -1))
            throw Problem("DNP SDK 文件缺失或大小改变：" + name);
        if (sha256OfFile(path) != json::text(known, u"sha256")) throw Problem("DNP SDK 文件校验失败：" + name);
    }
}

QStringList Tintpress::arguments(const QString &operation, const QString &printerId) const {
    return {operation, "--printer", systemName(printerId), "--sdk-root", data};
}

TintpressRun::TintpressRun(const Tintpress &tintpress, const QStringList &arguments) {
    QProcessEnvironment variables = QProcessEnvironment::systemEnvironment();
    for (const QString &variable : tintpress.environment)
        variables.insert(variable.section('=', 0, 0), variable.section('=', 1));
    setProcessEnvironment(variables);
    setProgram(tintpress.program);
    setArguments(arguments);
    setStandardInputFile(nullDevice());
    setChildProcessModifier([] { ::setsid(); }); // what ends the booth's terminal or group leaves it alone
    connect(this, &QProcess::readyReadStandardOutput, this, &TintpressRun::hear);
    connect(this, &QProcess::readyReadStandardError, this, &TintpressRun::log);
    connect(this, &QProcess::finished, this, [this] {
        // Output may still wait in the buffers when the process finishes. It is read first, so
        // that whoever hears ended has had every full line and the last problem.
        hear();
        log();
        emit ended();
    });
    connect(this, &QProcess::errorOccurred, this, [this](ProcessError error) {
        // A program that fails to start never emits finished, so its end is told here. A crash
        // emits both signals, and would be told twice without this condition.
        if (error == FailedToStart) emit ended();
    });
    connect(&watch_, &QTimer::timeout, this, &TintpressRun::watch);
    // The clock runs from construction, so start() should follow soon.
    sinceLine_.start();
    watch_.start(5s);
}

TintpressRun::~TintpressRun() {
    // First, so that no listener hears from an object that is half gone.
    disconnect();
    setProcessState(NotRunning); // QProcess would kill it
}

void TintpressRun::hear() {
    while (canReadLine()) {
        const QByteArray line = readLine().trimmed();
        // An empty line is not passed on, but counts as a sign of life.
        sinceLine_.start();
        if (!line.isEmpty()) emit said(line);
    }
}

// The printer's own words.
void TintpressRun::log() {
    static const QString error = "ERROR: ";
    // Words on standard error do not restart the clock.
    for (const QByteArray &text : readAllStandardError().split('\n')) {
        const QString line = QString::fromUtf8(text).trimmed();
        if (line.startsWith(error)) problem_ = line.mid(error.size());
        if (!line.isEmpty()) qInfo().noquote() << "[tintpress]" << line;
    }
}

void TintpressRun::watch() {
    constexpr std::chrono::milliseconds patience = 180s, grace = 20s;
    if (!sinceLine_.hasExpired(patience.count())) return;
    wasSilent_ = true;
    // Checked every 5 seconds: past 180 seconds of silence each check asks it to terminate, past
    // 200 it is killed. A line in between restarts the clock, yet wasSilent_ stays set.
    sinceLine_.hasExpired((patience + grace).count()) ? kill() : terminate();
}
