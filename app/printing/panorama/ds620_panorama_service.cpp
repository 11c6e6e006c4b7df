/*
 * Prints panoramas through a separate tintpress process and judges them by the lines it writes.
 * submit stores picture, request and first status in a job folder, then lets start check the
 * program and launch it. While it runs, hear takes over its reports; when it has ended, conclude
 * decides what the print came to. keep writes each change into the folder, from which jobState can
 * still answer after a restart. readPaper uses a short process of its own, without a job.
 */
#include "printing/panorama/ds620_panorama_service.h"

#include "base/files.h"
#include "base/json.h"
#include "base/worker.h"

#include <QCoreApplication>

using namespace std::chrono_literals;

namespace {

constexpr qint64 largestPicture = 256 << 20;

QByteArray readPicture(const QString &file) {
    // The size is looked at first, so that a huge file isn't read into memory. The limit is
    // 268435456 bytes.
    if (QFileInfo(file).size() > largestPicture) throw Problem("全景图像为空或超过 256MiB");
    const QByteArray picture = readFile(file);
    if (picture.isEmpty()) throw Problem("全景图像为空或超过 256MiB");
    if (picture.startsWith("%PDF-")) throw Problem("全景打印需要完整原始图像，不能使用普通打印 PDF");
    return picture;
}

// A device error wins over the question of fitness. Codes above 1000 without a case of their own
// count as Paused, 1400 for example; lower ones leave the answer to isFitForPanoramas.
Obstacle obstacleIn(int status, bool isFitForPanoramas) {
    switch (status) {
    case 1000:
    case 1010: // its box for cuttings
        return Obstacle::Open;
    case 1100:
        return Obstacle::NoPaper;
    case 1200:
        return Obstacle::NoInk;
    case 1300:
        return Obstacle::Jam;
    default:
        if (status > 1000) return Obstacle::Paused;
        return isFitForPanoramas ? Obstacle::None : Obstacle::NotReady; // in warm or humid air
    }
}

void logProblem(const Problem &problem) { qWarning().noquote() << "[Ds620Panorama]" << problem.logged(); }

} // namespace

Ds620PanoramaService::Ds620PanoramaService(QString folder, Tintpress tintpress)
    : folder_(std::move(folder)), tintpress_(std::move(tintpress)) {}

// Nothing else of a profile reaches a panorama.
QCoro::Task<PrinterProfile> Ds620PanoramaService::resolvePage(PrinterProfile profile) {
    checkPanorama(profile);
    co_return panoramaProfile(profile);
}

// Answers with the job's id once the folder is written, before anything prints; what follows shows
// in jobState. If the picture is refused or can't be stored, this throws with no job known and no
// process started.
QCoro::Task<QString> Ds620PanoramaService::submit(PrintOrder order) {
    const int panels = panelsPerPrint(order.profile.printMode), copies = order.copies;
    if (copies < 1 || copies > 100) throw Problem("全景打印份数必须为 1–100");
    if (order.jobRef.isEmpty() || order.jobRef.size() > 160) throw Problem("全景打印机或任务编号无效");

    const QString id = PanoramaFolder::newJobId();
    const auto job = std::make_shared<Job>(Job{PanoramaFolder(folder_, id), panels, copies, {}, {}, nullptr});
    job->status.message = "原始全景图已保存，准备检查 DS620";
    const QJsonObject request{
        {"printerId", order.profile.printerId}, {"panels", panels}, {"copies", copies}, {"jobRef", order.jobRef}};
    // Takes copies of all it needs, because it runs in a worker.
    const auto create = [folder = job->folder, file = order.file, request, status = job->status] {
        folder.create(readPicture(file), request);
        folder.write(status);
    };
    co_await async::inWorker(create);
    jobs_[id] = job;
    QStringList arguments = tintpress_.arguments("print", order.profile.printerId);
    arguments << "--source" << job->folder.picture() << "--panels" << QString::number(panels) << "--copies"
              << QString::number(copies) << "--job-ref" << order.jobRef << "--cancel-file" << job->folder.cancelFile();
    // Not awaited: the check of the program and the launch go on after the answer.
    async::detach(this, start(job, arguments), logProblem);
    co_return id;
}

QCoro::Task<> Ds620PanoramaService::start(JobRef job, QStringList arguments) {
    const auto check = [tintpress = tintpress_, folder = job->folder] {
        tintpress.verify();
        // Asked after the verification, as late as possible: a cancel that came in meanwhile ends
        // the job with nothing sent. Once the process runs, it has the cancel file's path among
        // its arguments.
        return folder.isCancelled();
    };
    try {
        const bool isCancelled = co_await async::inWorker(check);
        if (isCancelled) {
            job->status.state = PanoramaStatus::Cancelled;
            job->status.message = "已在发送前取消";
            keep(*job);
            co_return;
        }
    } catch (const std::exception &error) {
        // No process was started here, so conclude won't be called and the end has to be recorded
        // now.
        job->status = job->status.brokenOff("DS620 全景打印中断：" + Problem::of(error).text());
        keep(*job);
        co_return;
    }
    job->run = std::make_unique<TintpressRun>(tintpress_, arguments);
    // Both signals are connected before the run starts, so that no line and no early end is
    // missed. The slots hold a bare pointer, since the job owns the run and a JobRef in them would
    // make the two hold each other; jobs_ keeps the job.
    connect(job->run.get(), &TintpressRun::said, this,
            [this, job = job.get()](const QByteArray &line) { hear(*job, line); });
    connect(job->run.get(), &TintpressRun::ended, this, [this, job = job.get()] { conclude(*job); });
    job->run->start();
}

// A line that makes no sense ends no print: the last one decides.
void Ds620PanoramaService::hear(Job &job, const QByteArray &line) {
    const auto object = json::parseObject(line);
    try {
        job.told = PanoramaStatus::fromJson(object.value_or(QJsonObject()));
    } catch (const Problem &) {
        qWarning().noquote() << "[Ds620Panorama] 无法识别的状态:" << line.left(200);
        return;
    }
    // A reported end stays in told and doesn't show in the status yet. Only conclude may accept
    // it, once the exit code is known. The line itself is noted in the folder all the same.
    if (!job.told.isOver()) job.status = job.told;
    keep(job, *object);
}

// Weighs the last report against how the process ended. Completed counts only with a verified cut,
// full numbers and exit code 0: two copies of three panels need 2 completed copies and 6 submitted
// panels. Other reported ends are taken as they are. Everything else becomes a broken-off job with
// the exit code and the silence noted as facts.
void Ds620PanoramaService::conclude(Job &job) {
    const TintpressRun &run = *job.run;
    // A crash becomes -1, so it can't pass for an exit code of 0.
    const int exitCode = run.exitStatus() == QProcess::NormalExit ? run.exitCode() : -1;
    const QJsonObject facts{{"workerExitCode", exitCode}, {"workerTimedOut", run.wasSilent()}};
    const PanoramaStatus &told = job.told;
    const bool isCut = told.evidence["cutVerified"] == true && told.completedCopies == job.copies &&
                       told.submittedPanels == job.panels * job.copies;
    if (told.isOver() && (told.state != PanoramaStatus::Completed || (isCut && exitCode == 0)))
        job.status = told;
    else if (told.state == PanoramaStatus::Completed && !isCut)
        job.status = job.status.brokenOff("DS620 全景打印中断：全景任务缺少完整份数、分段或设备切纸确认", facts);
    else if (run.wasSilent())
        job.status = job.status.brokenOff("DS620 工作进程长时间无响应；请核对设备和出纸后处理", facts);
    else
        job.status = job.status.brokenOff(QString("DS620 工作进程退出，未获得完整切纸确认（退出码 %1）").arg(exitCode) +
                                              (run.problem().isEmpty() ? "" : "：" + run.problem()),
                                          facts);
    keep(job);
    job.run.release()->deleteLater(); // it is calling
}

void Ds620PanoramaService::keep(const Job &job, const QJsonObject &event) {
    // Copies the status as it is now; the job may have changed by the time the worker writes.
    const auto write = [folder = job.folder, status = job.status, event] {
        if (!event.isEmpty()) folder.note(event);
        folder.write(status);
    };
    const auto inTurn = [write] { return async::inWorker(write); };
    // One write after another, so that an older status can't land on top of a newer one.
    async::detach(this, writes_.run(inTurn), logProblem);
}

// A job of this run is answered from memory, any other from its folder, in a worker. There a
// missing status is an error, and one that hadn't ended is broken off with outputMayHaveStarted
// set, and written back.
QCoro::Task<DriverJobState> Ds620PanoramaService::jobState(QString, QString jobId) {
    if (const auto known = jobs_.find(jobId); known != jobs_.end()) {
        const JobRef job = known->second;
        co_return jobStateOf(job->status, job->panels, job->copies);
    }
    // From an earlier life of the booth. What had not ended then is in doubt for ever.
    const PanoramaFolder folder(folder_, jobId);
    const auto read = [folder]() -> DriverJobState {
        auto status = folder.status();
        if (!status) return {PrintJobStatus::Error, "DS620 任务记录不存在"};
        if (!status->isOver()) {
            status->outputMayHaveStarted = true;
            status = status->brokenOff("上次运行未留下完整切纸确认，请先核对 DS620 出纸；不会自动重打",
                                       {{"recoveredAfterRestart", true}});
            folder.write(*status);
        }
        // The numbers of panels and copies come from the stored request, as no Job holds them any
        // more.
        const QJsonObject request = folder.request();
        return jobStateOf(*status, int(json::integer(request, u"panels")), int(json::integer(request, u"copies")));
    };
    co_return co_await async::inWorker(read);
}

// Only leaves the cancel file. The status changes later, when start finds the file or the process
// reports. A job that is over is left alone, and one that isn't from this run is refused.
QCoro::Task<> Ds620PanoramaService::cancel(QString, QString jobId) {
    const auto job = jobs_.find(jobId);
    if (job == jobs_.end()) throw Problem("DS620 任务记录不存在");
    if (job->second->status.isOver()) co_return;
    const auto write = [folder = job->second->folder] { folder.cancel(); };
    co_await async::inWorker(write);
}

// An order without an answer is one that was never taken: a folder is made first, and tintpress started last.
QCoro::Task<DriverJobState> Ds620PanoramaService::stateOfOrder(QString, QString) {
    co_return DriverJobState{PrintJobStatus::Queued, {}};
}

QCoro::Task<PaperReading> Ds620PanoramaService::readPaper(QString printerId) {
    const auto check = [tintpress = tintpress_] { tintpress.verify(); };
    co_await async::inWorker(check);

    TintpressRun run(tintpress_, tintpress_.arguments("status", printerId));
    QByteArray last;
    // Turns the end of the process into something that can be awaited. The slots refer to local
    // variables, which live on while the coroutine waits.
    QPromise<void> end;
    end.start();
    connect(&run, &TintpressRun::said, &run, [&last](const QByteArray &line) { last = line; });
    connect(&run, &TintpressRun::ended, &run, [&end] { end.finish(); });
    // Quitting the application or 20 seconds without an end kills the process. Its exit then isn't
    // a normal one, so the reading throws even if a line had arrived.
    connect(qApp, &QCoreApplication::aboutToQuit, &run, &QProcess::kill);
    QTimer::singleShot(20s, &run, &QProcess::kill);
    run.start();
    const QFuture<void> ended = end.future();
    co_await ended;

    if (last.isEmpty()) throw Problem("DS620 状态读取无响应：" + run.problem());
    const QJsonObject answer = json::parseObject(last).value_or(QJsonObject());
    const QString message = json::text(answer, u"message");
    if (run.exitStatus() != QProcess::NormalExit || run.exitCode() != 0 || json::text(answer, u"state") != "status")
        throw Problem(message.isEmpty() ? "DS620 状态读取失败" : message);
    const QJsonObject evidence = json::object(answer, u"evidence");
    // A missing count becomes -1 and stays apart from 0, which is a valid reading of an empty
    // printer.
    const qint64 remaining = json::integer(evidence, u"mediaRemaining", -1);
    PaperReading reading{.media = json::text(evidence, u"mediaUnit"), .message = message};
    // A count is worth something only with a known unit. With any other media it stays unset, and
    // readPaperOfDs620 reports that as a failure.
    if (remaining >= 0 && (reading.media == "4x6" || reading.media == "6x8")) reading.remaining = int(remaining);
    // Idle needs all three: a known count, this exact device status and no pending prints. A
    // missing pendingQuantity reads as -1 and so counts as not idle.
    reading.isIdle = reading.remaining && json::integer(evidence, u"deviceStatus") == 65537 &&
                     json::integer(evidence, u"pendingQuantity", -1) == 0;
    reading.mostPanels = int(json::integer(evidence, u"mostPanels"));
    reading.obstacle =
        obstacleIn(int(json::integer(evidence, u"status")), json::integer(evidence, u"panoramaStatus") == 0);
    co_return reading;
}
