#include "printing/cups_driver.h"

#include "base/json.h"
#include "base/worker.h"
#include "platform/cups_client/cups_client.h"
#include "printing/inside/strip_sheet.h"

using namespace std::chrono_literals;

namespace {

QString text(const std::string &text) { return QString::fromStdString(text); }

bool contains(const QString &text, std::initializer_list<const char *> words) {
    return std::any_of(words.begin(), words.end(), [&](const char *word) { return text.contains(word); });
}

// From what people and the driver call it. Makers of office printers and of labels are known by their photo printers.
PrinterType typeOf(const QString &names) {
    if (contains(names,
                 {"dye", "sublim", "dnp", "nippon", "selphy", "hiti", "mitsubishi", "sinfonia", "shinko", "kodak",
                  "fujifilm ask", "citizen cw", "citizen cx", "citizen cy", "citizen cz", "citizen op"}))
        return PrinterType::DyeSublimation;
    if (contains(names, {"thermal", "热敏"})) return PrinterType::Thermal;
    return contains(names, {"laser", "激光"}) ? PrinterType::Laser : PrinterType::Inkjet;
}

QString brandOf(const QString &uri) {
    static const struct {
        const char *word, *brand;
    } brands[] = {{"canon", "Canon"},     {"epson", "Epson"},     {"hp", "HP"},
                  {"dnp", "DNP"},         {"brother", "Brother"}, {"fujifilm", "Fujifilm"},
                  {"selphy", "Canon"},    {"hiti", "HiTi"},       {"samsung", "Samsung"},
                  {"xerox", "Xerox"},     {"kyocera", "Kyocera"}, {"ricoh", "Ricoh"},
                  {"lexmark", "Lexmark"}, {"apple", "AirPrint"},  {"airprint", "AirPrint"}};
    for (const auto &[word, brand] : brands)
        if (uri.contains(word)) return brand;
    if (uri.startsWith("usb")) return "USB";
    return uri.startsWith("ipp") || contains(uri, {"bonjour", ".local."}) ? "AirPrint" : "CUPS";
}

// A warning stops nothing.
bool tells(const std::string &reason, const char *word) {
    return reason.starts_with(word) && !reason.ends_with("-warning");
}

// What keeps a printer from printing.
Obstacle obstacleIn(const std::vector<std::string> &reasons) {
    static const struct {
        const char *reason;
        Obstacle obstacle;
    } known[] = {{"paused", Obstacle::Paused}, // more paper would not help
                 {"media-empty", Obstacle::NoPaper}, {"media-needed", Obstacle::NoPaper},
                 {"media-jam", Obstacle::Jam},       {"marker-supply-empty", Obstacle::NoInk},
                 {"cover-open", Obstacle::Open},     {"door-open", Obstacle::Open},
                 {"offline", Obstacle::NotReady},    {"connecting-to-device", Obstacle::NotReady}};
    for (const auto &[reason, obstacle] : known)
        for (const std::string &told : reasons)
            if (tells(told, reason)) return obstacle;
    return Obstacle::None;
}

PrinterStatus statusOf(const CupsQueue &queue) {
    // An idle printer's reasons are what its last job met; only the next one will show whether they still hold.
    const std::vector<std::string> reasons =
        queue.state == CupsQueue::Idle ? std::vector<std::string>() : queue.reasons;
    const auto has = [&](const char *word) {
        return std::any_of(reasons.begin(), reasons.end(),
                           [&](const std::string &reason) { return tells(reason, word); });
    };
    const bool isPaused = queue.state == CupsQueue::Stopped && has("paused"); // more paper would not help
    if (isPaused || has("offline") || has("connecting-to-device") || !queue.accepting) return PrinterStatus::Offline;
    if (has("media-empty") || has("media-needed")) return PrinterStatus::PaperOut;
    if (queue.state == CupsQueue::Stopped || obstacleIn(reasons) != Obstacle::None) return PrinterStatus::Error;
    return queue.state == CupsQueue::Processing ? PrinterStatus::Printing : PrinterStatus::Ready;
}

// Old profiles hold names as people write them, so a name with a blank is looked up.
std::string queueName(CupsClient &cups, const QString &printerId) {
    const QString name = systemName(printerId);
    if (name.contains(' '))
        for (const CupsQueue &queue : cups.queues())
            if (printerKey(text(queue.name)) == printerKey(name)) return queue.name;
    return name.toStdString();
}

CupsQueue askPrinter(CupsClient &cups, const QString &printerId) {
    const std::string queue = queueName(cups, printerId);
    return cups.queue(queue).value_or(CupsQueue{.name = queue}); // it may have gone
}

// Why a printer took nothing of a job that it was to print; None if it may have taken some of it. The photo printers'
// backend says so, and these are its words before the first byte of a sheet. After them it ends.
Obstacle refusalOf(const CupsJob &job) {
    if (job.message.starts_with("Printer open failure") || job.message.starts_with("Unable to attach to printer"))
        return Obstacle::NotReady;
    const bool isForSheet = job.message.starts_with("Printer not ready: ") ||
                            job.message.starts_with("User-Recoverable Printer Error: ") ||
                            job.message.starts_with("Fatal Printer ");
    if (!isForSheet || job.sheets > 1) return Obstacle::None; // the first sheet may be out
    static const struct {
        const char *words;
        Obstacle obstacle;
    } known[] = {{"Paper End", Obstacle::NoPaper},
                 {"Ribbon End", Obstacle::NoInk},
                 {"Cover Open", Obstacle::Open},
                 {"Paper Jam", Obstacle::Jam}};
    for (const auto &[words, obstacle] : known)
        if (job.message.find(words) != std::string::npos) return obstacle;
    return Obstacle::Paused;
}

// The server stops the queue of a printer without paper, and nobody at the booth could let it go on.
void cancelJob(CupsClient &cups, const std::string &queue, const CupsJob &job) {
    cups.cancel(queue, job.number);
    if (!job.hasStoppedQueue || job.begunAt == 0) return;
    try {
        cups.resume(queue);
    } catch (const CupsError &error) { // the booth's user may not: the printer shows as stopped
        qWarning().noquote() << "[PrinterService] 无法恢复系统打印队列" << text(queue) + ":" << error.what();
    }
}

DriverJobState notSent(Obstacle obstacle, const std::string &message) {
    return {.status = PrintJobStatus::Error,
            .message = "打印机未就绪，任务未发送" + (message.empty() ? QString() : "：" + text(message)),
            .obstacle = obstacle,
            .wasUnready = true,
            .hasOnlyWaited = true};
}

// The system's own USB backend waits for a printer that is off.
bool isUnplugged(const CupsQueue &printer) {
    return printer.message.starts_with("Waiting for printer to become available");
}

// Whether a printer has got nothing yet of the job that is its turn, since its backend still looks for it. Those for
// network printers drop the reason once they know the address.
bool isSought(const CupsQueue &printer) {
    return isUnplugged(printer) || std::ranges::count(printer.reasons, "connecting-to-device") > 0 ||
           contains(text(printer.message), {"Connecting to printer", "The printer may not exist",
                                            "The printer is unreachable", "The printer is in use"});
}

// How a job stands that goes on. Another printer should have it if its own one is off; one in the network is looked for
// each time, and may wake up.
DriverJobState openStateOf(CupsClient &cups, const CupsQueue &printer, const CupsJob &job,
                           std::chrono::seconds wakingUp) {
    const std::chrono::seconds tried(QDateTime::currentSecsSinceEpoch() - job.begunAt);
    if (job.state == CupsJob::Processing && (isUnplugged(printer) || (isSought(printer) && tried > wakingUp))) {
        cups.cancel(printer.name, job.number);
        return notSent(Obstacle::NotReady, printer.message);
    }
    DriverJobState state{.hasOnlyWaited = job.begunAt == 0};
    if (printer.state != CupsQueue::Idle) // or its reasons are those of its last job
        state.obstacle = isSought(printer) ? Obstacle::NotReady : obstacleIn(printer.reasons);
    return state;
}

// How a job stands that has ended, or doesn't go on by itself. That one would stay in the queue, and might print days
// later: it is taken out.
DriverJobState endOf(CupsClient &cups, const CupsQueue &printer, const CupsJob &job) {
    const QString reason = job.message.empty() ? QString() : "：" + text(job.message);
    switch (job.state) {
    case CupsJob::Completed:
        return {PrintJobStatus::Done, {}};
    case CupsJob::Cancelled:
        if (job.begunAt > 0 && cups.isFinishing(printer.name)) return {.status = PrintJobStatus::Printing};
        if (job.message.starts_with("Incorrect media") || job.message.starts_with("Loaded media does not match"))
            return {PrintJobStatus::Error, "打印机中的纸张与任务不符，请核对出纸" + reason}; // nobody cancelled it
        return {.status = PrintJobStatus::Cancelled,
                .message = job.begunAt == 0 ? "任务已在系统打印队列中取消" : "任务已取消，请核对出纸",
                .hasOnlyWaited = job.begunAt == 0};
    default: // it failed, or somebody holds it: the next try might be a second sheet
        cancelJob(cups, printer.name, job);
        if (const Obstacle refusal = refusalOf(job); refusal != Obstacle::None) return notSent(refusal, job.message);
        return {PrintJobStatus::Error, "系统无法处理打印任务，请核对出纸" + reason};
    }
}

// `printer` was asked before the job: what it says is of this one or an earlier one, never of the next.
DriverJobState stateOf(CupsClient &cups, const CupsQueue &printer, const CupsJob &job, std::chrono::seconds wakingUp) {
    // What was begun and waits would print as a whole once more: its cable slipped, or the server was started anew.
    const bool goesOn = job.state == CupsJob::Processing || (job.state == CupsJob::Pending && job.begunAt == 0);
    DriverJobState state = goesOn ? openStateOf(cups, printer, job, wakingUp) : endOf(cups, printer, job);
    state.takenAt = QDateTime::fromSecsSinceEpoch(job.createdAt);
    if (job.begunAt > 0) state.begunAt = QDateTime::fromSecsSinceEpoch(job.begunAt);
    return state;
}

// The number in a name such as "DS620-17".
int jobNumber(const QString &job) {
    const int number = job.mid(job.lastIndexOf('-') + 1).toInt();
    if (number <= 0 || job.startsWith("pj-")) throw Problem("该任务未获得系统编号");
    return number;
}

// Asks the print server in a worker; what it refuses is told in the operator's language.
template <class Question>
auto answered(Question ask) {
    const auto translated = [ask] {
        try {
            return ask();
        } catch (const CupsError &error) {
            throw Problem(error.kind == CupsError::Refused ? "系统打印服务拒绝了请求：" + text(error.what())
                                                           : "系统打印服务没有响应");
        }
    };
    return async::inWorker(translated);
}

QVariantMap submission(const PrintOrder &order) {
    const PrinterProfile &profile = order.profile;
    const auto &overrides = profile.ppdOverrides;
    QVariantMap arguments{{"printer", systemName(profile.printerId)},
                          {"path", order.file},
                          {"ticket", overrides.value(reserved_option::ticket)},
                          {"copies", order.copies},
                          {"jobRef", order.jobRef},
                          {"scale", profile.scalePercent},
                          {"offsetXmm", double(profile.offsetX)},
                          {"offsetYmm", double(profile.offsetY)},
                          {"autoRotate", order.autoRotate},
                          {"margins", QVariantMap{{"top", profile.marginTop},
                                                  {"bottom", profile.marginBottom},
                                                  {"left", profile.marginLeft},
                                                  {"right", profile.marginRight}}},
                          {"managedIcc", overrides.value(reserved_option::iccManaged) == "true"}};
    QVariantMap options;
    for (auto option = order.options.begin(); option != order.options.end(); ++option)
        options[option.key()] = option.value();
    if (!options.isEmpty()) arguments["options"] = options;
    if (overrides.contains(reserved_option::documentOptions))
        arguments["documentOptions"] = json::parseObject(overrides[reserved_option::documentOptions].toUtf8())
                                           .value_or(QJsonObject())
                                           .toVariantMap();
    return arguments;
}

} // namespace

PrinterInfo describeQueue(const CupsQueue &queue) {
    const QString name = queue.description.empty() ? text(queue.name) : text(queue.description);
    const PrinterStatus status = statusOf(queue);
    const bool canPrint = PrinterInfo{.status = status}.canPrint();
    return {.id = "mac_cups:" + text(queue.name),
            .name = name,
            .manufacturer = brandOf(text(queue.uri).toLower()),
            .location = text(queue.location),
            .type = typeOf((name + " " + text(queue.model)).toLower()),
            .status = status,
            .told = canPrint ? Obstacle::None : obstacleIn(queue.reasons)};
}

QCoro::Task<QList<PrinterInfo>> CupsDriver::listPrinters() {
    const auto list = [] {
        QList<PrinterInfo> printers;
        for (const CupsQueue &queue : CupsClient().queues())
            printers << describeQueue(queue);
        return printers;
    };
    co_return co_await answered(list);
}

QCoro::Task<QVariantMap> CupsDriver::askMachine(QString method, QVariantMap arguments) {
    try {
        const QVariant answer = co_await channel_.call(method, arguments);
        co_return answer.toMap();
    } catch (const ChannelError &error) { // its texts are written for the operator
        throw Problem(QString::fromUtf8(error.what()), error.code);
    }
}

QCoro::Task<PrinterProfile> CupsDriver::resolvePage(PrinterProfile profile) {
    if (profile.printMode == stripMode) {
        const QString none, ticket = profile.ppdOverrides.value(reserved_option::ticket);
        auto asking = offer(profile.printerId, ticket, none, none);
        const DriverOffer offered = co_await asking;
        co_return withStripSheet(profile, offered);
    }
    if (profile.printMode != "standard") co_return profile;
    const QVariantMap arguments{{"printer", systemName(profile.printerId)},
                                {"ticket", profile.ppdOverrides.value(reserved_option::ticket)}};
    const QString method = "getMacPrinterPage";
    const QVariantMap answer = co_await askMachine(method, arguments);
    const QJsonObject page = QJsonObject::fromVariantMap(answer);
    if (page.isEmpty()) throw Problem("系统未返回目标打印机纸张设置");

    const QString documentOptions = profile.ppdOverrides.value(reserved_option::documentOptions);
    profile.ppdOverrides = {{reserved_option::ticket, json::text(page, u"nativeTicket")},
                            {reserved_option::nativeSettings, "1"}};
    if (!documentOptions.isEmpty()) profile.ppdOverrides[reserved_option::documentOptions] = documentOptions;
    profile.driverPaper = DriverPaper::fromJson(page);
    profile.paperSize = nearestPaperName(*profile.driverPaper);
    co_return profile;
}

QCoro::Task<DriverOffer> CupsDriver::offer(QString printerId, QString ticket, QString option, QString choice) {
    const QVariantMap arguments{
        {"printer", systemName(printerId)}, {"ticket", ticket}, {"option", option}, {"choice", choice}};
    const QString method = "getPrinterOffer";
    const QVariantMap answer = co_await askMachine(method, arguments);
    const QVariantMap page = answer["page"].toMap();
    DriverOffer offer;
    offer.ticket = page["nativeTicket"].toString();
    if (offer.ticket.isEmpty()) throw Problem("系统未返回完整驱动设置，已保留原配置");
    offer.paper = DriverPaper::fromJson(QJsonObject::fromVariantMap(page));
    const auto lengths = [&](const char *paper) {
        const QVariantMap size = answer[paper].toMap();
        return QSizeF(size["widthMm"].toDouble(), size["heightMm"].toDouble());
    };
    offer.smallestPaperMm = lengths("smallestPaper");
    offer.largestPaperMm = lengths("largestPaper");
    const QVariantMap chosen = answer["options"].toMap();
    for (auto one = chosen.begin(); one != chosen.end(); ++one)
        offer.chosen[one.key()] = one->toString();
    for (const QVariant &offered : answer["offered"].toList()) {
        const QVariantMap one = offered.toMap();
        offer.options << DriverOption{one["name"].toString(), one["label"].toString(), one["group"].toString(),
                                      one["choices"].toStringList(), one["labels"].toStringList()};
    }
    co_return offer;
}

QCoro::Task<QString> CupsDriver::submit(PrintOrder order) {
    if (isPanoramaMode(order.profile.printMode) || isPanoramaPaper(order.profile.paperSize))
        throw Problem("连续全景需通过 DS620 专用 USB 流程提交，不能交给普通 CUPS 打印");
    const QVariantMap arguments = submission(order);
    const QString method = "submitMacPrint";
    QString job;
    try {
        const QVariantMap answer = co_await askMachine(method, arguments);
        job = answer.value("jobId").toString();
    } catch (const Problem &problem) {
        if (problem.code() == "submission_uncertain") throw UncertainPrintError(problem.text());
        if (problem.code() == "NO_ANSWER") throw UncertainPrintError("原生打印提交状态待核对");
        throw;
    }
    const QString queue = arguments["printer"].toString() + "-";
    if (!job.startsWith(queue) || job.mid(queue.size()).toInt() <= 0)
        throw UncertainPrintError("系统打印回执无效，请核对队列，任务不会自动重发");
    co_return job;
}

QCoro::Task<DriverJobState> CupsDriver::jobState(QString printerId, QString job) {
    const auto ask = [printerId, job, wakingUp = wakingUp_]() -> DriverJobState {
        CupsClient cups;
        const CupsQueue printer = askPrinter(cups, printerId);
        const auto known = cups.job(jobNumber(job));
        if (!known) return {PrintJobStatus::Error, "系统队列中已找不到此任务，请核对实际出纸", {}};
        return stateOf(cups, printer, *known, wakingUp);
    };
    co_return co_await answered(ask);
}

QCoro::Task<> CupsDriver::cancel(QString printerId, QString job) {
    const auto ask = [printerId, job] {
        CupsClient cups;
        const std::string queue = queueName(cups, printerId);
        if (!job.startsWith("pj-")) {
            const int number = jobNumber(job);
            return cancelJob(cups, queue, cups.job(number).value_or(CupsJob{.number = number}));
        }
        for (const CupsJob &sent : cups.jobsTitled(queue, job.toStdString()))
            cancelJob(cups, queue, sent);
    };
    co_await answered(ask);
}

QCoro::Task<DriverJobState> CupsDriver::stateOfOrder(QString printerId, QString jobRef) {
    const auto ask = [printerId, jobRef, wakingUp = wakingUp_]() -> DriverJobState {
        CupsClient cups;
        const CupsQueue printer = askPrinter(cups, printerId);
        DriverJobState state{PrintJobStatus::Queued, {}};
        for (const CupsJob &job : cups.jobsTitled(printer.name, jobRef.toStdString()))
            if (state.status != PrintJobStatus::Printing) state = stateOf(cups, printer, job, wakingUp);
        return state;
    };
    co_return co_await answered(ask);
}
