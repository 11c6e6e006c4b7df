/*
 * Turns print requests into jobs of the system's CUPS queues and reads what a queue's driver
 * offers. Each public call that needs the server opens its own connection, and `askQueue` makes
 * sure that the queue exists before it asks for a setup. `submit` joins the parts: it settles the
 * options, looks for an earlier job with the same reference, makes a PDF page if the file isn't
 * one, and hands it over. What the threads remember of job titles spares them from reading whole
 * queues again. Errors of the CUPS client leave as `PrintError`.
 */
#include "runner/printing/native_printer.h"

#include "platform/cups_client/cups_client.h"

#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <cmath>

namespace {

const QString orientationOption = "orientation-requested"; // 3 upright, 4 across

PrintError invalid(const QString &message) { return {PrintError::Invalid, message}; }

// No value gives nullopt, which differs from an empty map. One entry that isn't text empties the
// whole result: {"a": "x", "b": 3} keeps 1 of 2 entries and so gives {}. As document options that
// empty map is then refused by `checkedDocumentOptions`, rather than printed in part.
std::optional<QMap<QString, QString>> textMap(const QVariant &value) {
    if (!value.isValid()) return {};
    QMap<QString, QString> texts;
    const QVariantMap map = value.toMap();
    for (auto entry = map.begin(); entry != map.end(); ++entry)
        if (entry->typeId() == QMetaType::QString) texts[entry.key()] = entry->toString();
    return texts.size() == map.size() ? texts : QMap<QString, QString>();
}

// A file that can't be opened counts as no PDF; `makePrintDocument` then reports it as unreadable.
bool isPdf(const QString &path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && file.read(5) == "%PDF-";
}

QString jobName(const QString &queue, int number) { return queue + "-" + QString::number(number); }

// The titles of a queue's jobs, as far as this thread has read them. A title never changes.
class KnownJobs {
public:
    std::vector<int> titled(CupsClient &cups, const QString &queue, const QString &title) {
        Queue &known = queues_[queue];
        // Only jobs from `next` on are asked for: after jobs 4 and 6 it is 7. If the question
        // throws, nothing has been noted yet, and the next call asks for the same jobs again.
        for (const CupsJob &job : cups.jobs(queue.toStdString(), known.next)) {
            known.byTitle[QString::fromStdString(job.title)].push_back(job.number);
            known.next = std::max(known.next, job.number + 1);
        }
        return known.byTitle[title];
    }
    // A server that has lost its jobs counts from the beginning again.
    void noticeNew(const QString &queue, int number) {
        // A new job normally has at least the number `next`, as all lower ones were read before it
        // was sent. With `next` at 18, job 18 changes nothing, but job 3 shows that counting began
        // anew: the old titles go, and the next question starts at 1.
        if (number < queues_[queue].next) queues_.erase(queue);
    }

private:
    struct Queue {
        int next = 1;
        std::map<QString, std::vector<int>> byTitle;
    };
    std::map<QString, Queue> queues_;
};
// One for each thread, so no lock is needed; each thread reads a queue from its beginning once.
thread_local KnownJobs knownJobs;

// Gives the job that already has this reference as its title, or an empty text. If the queue can't
// be read it throws, because without this check a second print of the same photo couldn't be ruled
// out.
QString earlierJob(CupsClient &cups, const QString &queue, const QString &jobRef) {
    std::vector<int> jobs;
    try {
        jobs = knownJobs.titled(cups, queue, jobRef);
    } catch (const CupsError &) {
        throw invalid("无法读取系统打印队列");
    }
    if (jobs.size() > 1) throw PrintError(PrintError::Uncertain, "发现同名系统任务，请人工核对，软件不会自动重发");
    return jobs.empty() ? QString() : jobName(queue, jobs.front());
}

CupsClient connect() {
    try {
        return CupsClient();
    } catch (const CupsError &) {
        throw invalid("系统打印服务没有响应");
    }
}

QString text(const std::string &text) { return QString::fromStdString(text); }

// Where a driver prints up to one edge of its page and ends far from the other, the printer cuts a smaller sheet off
// its roll. `most` is what an ordinary printer's margins differ by.
double besideSheet(double margin, double opposite, double most) {
    constexpr double edge = 1;
    // With `most` at 12, margins of 144 and 0 give 144, while 18 and 18 give 0: there the far side
    // doesn't print to its edge either. The limit itself still counts as an ordinary margin.
    return opposite < edge && margin > most ? margin : 0;
}

PrintPaper paperOf(const CupsSetup &setup) {
    // In points. A top margin of 40 beside a bottom one of 0 is thus ordinary, while a left one of
    // 40 beside a right one of 0 means a smaller sheet.
    constexpr double across = 12, along = 50; // many feeds can't print near a page's end
    const CupsPaper &paper = setup.paper;
    return {text(paper.name),
            {paper.width, paper.height},
            setup.landscape,
            {besideSheet(paper.left, paper.right, across), besideSheet(paper.top, paper.bottom, along),
             besideSheet(paper.right, paper.left, across), besideSheet(paper.bottom, paper.top, along)}};
}

PrintSettings settingsFrom(const CupsSetup &setup) {
    PrintSettings settings;
    for (const CupsSetup::Option &option : setup.options)
        if (!option.marked.empty()) settings.options[text(option.name)] = text(option.marked);
    // Options without a marked choice were left out above, but a paper without a size can't be
    // left out: the page is built from it.
    settings.paper = paperOf(setup);
    if (settings.paper.size.isEmpty()) throw invalid("无法读取目标打印机默认设置");
    return settings;
}

CupsOptions choicesOf(const PrintSettings &settings) {
    CupsOptions choices;
    for (auto option = settings.options.begin(); option != settings.options.end(); ++option)
        choices[option.key().toStdString()] = option.value().toStdString();
    // Written last, so the ticket's paper wins over a "PageSize" among its options.
    choices["PageSize"] = settings.paper.name.toStdString();
    return choices;
}

// The system ignores what a driver doesn't know, and prints on other paper.
void refuseUnknown(const CupsSetup &setup, const PrintSettings &settings) {
    // The paper is also among the choices checked below; it comes first to get a message of its
    // own.
    if (!setup.offers("PageSize", settings.paper.name.toStdString()))
        throw PrintError(PrintError::Outdated, "打印机驱动没有此纸张：" + settings.paper.name + "，请重新选择打印设置");
    for (const auto &[option, choice] : choicesOf(settings))
        if (!setup.offers(option, choice))
            throw PrintError(PrintError::Outdated,
                             "打印机驱动没有此选项：" + text(option) + "=" + text(choice) + "，请重新选择打印设置");
}

// What the print server says to a question about a queue.
template <class Question>
auto askQueue(CupsClient &cups, const QString &queue, Question question) {
    // Asks in two steps, so that a missing queue isn't mistaken for a broken driver. Only a
    // refusal passes on the server's own words. A `PrintError` thrown inside the question isn't
    // caught here and reaches the caller as it is.
    bool known = false;
    try {
        known = cups.queue(queue.toStdString()).has_value();
    } catch (const CupsError &) {
        throw invalid("无法读取系统打印队列");
    }
    if (!known) throw invalid("找不到系统打印机：" + queue);
    try {
        return question(queue.toStdString());
    } catch (const CupsError &error) {
        throw invalid(error.kind == CupsError::Refused ? text(error.what()) : "无法读取目标打印机默认设置");
    }
}

// The queue's own settings, and over them those of the ticket.
PrintSettings settingsOf(CupsClient &cups, const QString &queue, const QString &ticket) {
    const PrintSettings chosen = ticket.isEmpty() ? PrintSettings() : readPrintTicket(queue, ticket);
    CupsOptions paper;
    // The driver is asked about the ticket's paper, so that the size and margins in the answer
    // belong to that paper and not to the queue's default one.
    if (!ticket.isEmpty()) paper["PageSize"] = chosen.paper.name.toStdString();
    const CupsSetup setup = askQueue(cups, queue, [&](const std::string &name) { return cups.setup(name, paper); });
    PrintSettings settings = settingsFrom(setup);
    if (ticket.isEmpty()) return settings;
    // Must come before the ticket's options are laid over the queue's, or unknown ones would
    // travel on into the job.
    refuseUnknown(setup, chosen);
    settings.options.insert(chosen.options);
    settings.paper.landscape = chosen.paper.landscape;
    return settings;
}

} // namespace

PrintSettings native_printer::settings(const QString &queue, const QString &ticket) {
    CupsClient cups = connect();
    return settingsOf(cups, queue, ticket);
}

QSizeF native_printer::paperSize(const QString &queue, const QString &paper) {
    CupsClient cups = connect();
    const CupsOptions choice{{"PageSize", paper.toStdString()}};
    const CupsSetup setup = askQueue(cups, queue, [&](const std::string &name) { return cups.setup(name, choice); });
    // Without this check an unknown name could pass with the measures of some other paper.
    const bool isKnown = setup.offers("PageSize", paper.toStdString());
    return isKnown ? QSizeF(setup.paper.width, setup.paper.height) : QSizeF();
}

native_printer::Offer native_printer::offer(const QString &queue, const QString &ticket, const Choice &changed) {
    CupsClient cups = connect();
    const PrintSettings before = ticket.isEmpty() ? PrintSettings() : readPrintTicket(queue, ticket);
    const CupsOptions choices = ticket.isEmpty() ? CupsOptions() : choicesOf(before);
    // The orientation is kept in `paper.landscape` and isn't put to the driver, so a turn asks for
    // the ticket's setup unchanged.
    const bool isTurn = changed.option == orientationOption;
    const CupsSetup setup = askQueue(cups, queue, [&](const std::string &name) {
        if (changed.option.isEmpty() || isTurn) return cups.setup(name, choices);
        try {
            return cups.setupAfter(name, choices, changed.option.toStdString(), changed.value.toStdString());
        } catch (const CupsError &error) {
            // Only a refusal means a conflict of choices; `askQueue` translates the rest.
            if (error.kind != CupsError::Refused) throw;
            throw invalid("此选项与已选择的其他设置冲突，已保留原设置");
        }
    });
    Offer offer{settingsFrom(setup), {}, {}, {}};
    if (!ticket.isEmpty()) offer.settings.paper.landscape = before.paper.landscape;
    // Comes after the ticket's orientation and overrides it: "4" lies across, anything else stands
    // upright.
    if (isTurn) offer.settings.paper.landscape = changed.value == "4";
    for (const CupsSetup::Option &option : setup.options) {
        OfferedOption offered{text(option.name), text(option.label), text(option.group), {}, {}};
        for (const CupsSetup::Choice &choice : option.choices) {
            offered.choices << text(choice.name);
            offered.labels << text(choice.label);
        }
        offer.options << offered;
    }
    if (setup.customPapers) {
        offer.smallestPaper = {setup.customPapers->first.width, setup.customPapers->first.height};
        offer.largestPaper = {setup.customPapers->second.width, setup.customPapers->second.height};
    }
    return offer;
}

native_printer::Request native_printer::readRequest(const QVariantMap &arguments) {
    // A missing key, a text that is no number, NaN and infinity all give the fallback, so the
    // layout gets finite numbers only.
    const auto number = [](const QVariantMap &map, const QString &key, double fallback) {
        bool isNumber = false;
        const double value = map.value(key).toDouble(&isNumber);
        return isNumber && std::isfinite(value) ? value : fallback;
    };
    const QVariantMap margins = arguments.value("margins").toMap();
    // Missing texts become empty and missing copies 0, which `submit` refuses; the reading itself
    // doesn't fail.
    return {
        .queue = arguments.value("printer").toString(),
        .file = arguments.value("path").toString(),
        .jobRef = arguments.value("jobRef").toString(),
        .copies = arguments.value("copies").toInt(),
        .ticket = arguments.value("ticket").toString(),
        .colourManaged = arguments.value("managedIcc").toBool(),
        .layout = {.scalePercent = number(arguments, "scale", 100),
                   .offsetX = number(arguments, "offsetXmm", 0),
                   .offsetY = number(arguments, "offsetYmm", 0),
                   .marginLeft = number(margins, "left", 0),
                   .marginRight = number(margins, "right", 0),
                   .marginTop = number(margins, "top", 0),
                   .marginBottom = number(margins, "bottom", 0),
                   .autoRotate = arguments.value("autoRotate").toBool()},
        .documentOptions = textMap(arguments.value("documentOptions")),
        .options = textMap(arguments.value("options")).value_or(QMap<QString, QString>()),
    };
}

// Gives the options back unchanged or throws; a single bad entry stops the job. The list has to
// name the very paper that the page is made for, since the calibration holds for that paper.
QMap<QString, QString> native_printer::checkedDocumentOptions(const QMap<QString, QString> &options,
                                                              const QString &paper) {
    static const QStringList allowed{"PageSize",         "Resolution",    "MediaType",
                                     "ColorModel",       "Duplex",        "cupsBorderlessScalingFactor",
                                     "print-color-mode", "print-quality", "sides"};
    if (options.isEmpty() || options.size() > 64 || options.value("PageSize") != paper)
        throw invalid("打印纸型与已校准配置不一致，请重新校准或恢复系统方式");
    for (auto option = options.begin(); option != options.end(); ++option) {
        const QString &key = option.key(), &value = option.value();
        const bool known = allowed.contains(key) || key.startsWith("EPIJ_");
        const bool printable = std::none_of(value.begin(), value.end(), [](QChar character) {
            return character.category() == QChar::Other_Control || character.category() == QChar::Other_Format;
        });
        // Lengths count UTF-8 bytes, not characters: 100 Chinese characters make 300 bytes and are
        // refused.
        const qsizetype length = value.toUtf8().size();
        if (!known || key.toUtf8().size() > 128 || length == 0 || length > 256 || !printable)
            throw invalid("已校准打印参数无效，已停止本次任务");
    }
    return options;
}

QString native_printer::submit(const Request &request) {
    if (request.queue.isEmpty() || request.jobRef.isEmpty() || !QFileInfo(request.file).isFile() ||
        request.copies < 1 || request.copies > 999)
        throw invalid("打印参数不完整");
    CupsClient cups = connect();
    // The ticket is checked before the earlier job is looked up, so an outdated ticket throws even
    // if its job exists.
    const PrintSettings settings = settingsOf(cups, request.queue, request.ticket);
    const QString earlier = earlierJob(cups, request.queue, request.jobRef);
    if (!earlier.isEmpty()) return earlier;

    // Later lines win. A calibrated list replaces the driver's options and the ticket's
    // altogether, then the single options go over it. What is set after them can't be changed by a
    // request: "copies" among its options gives way to `request.copies`.
    QMap<QString, QString> options = settings.options;
    if (request.documentOptions) options = checkedDocumentOptions(*request.documentOptions, settings.paper.name);
    options["PageSize"] = settings.paper.name;
    options.insert(request.options);
    options["copies"] = QString::number(request.copies);
    options["print-scaling"] = "none"; // the document has its final size, and lies as the paper does
    // Always upright, even for paper that lies across: `makePrintDocument` has turned the picture
    // already, and "4" would turn it again.
    options[orientationOption] = "3";
    options["number-up"] = "1";
    options["job-cancel-after"] = "31536000"; // a job waits for paper longer than the server's three hours
    if (request.colourManaged) {
        options["cm-calibration"] = "true";
        options["AP_ColorMatchingMode"] = "AP_VendorColorMatching";
    }

    // Declared outside the block below because it deletes page.pdf when it is destroyed, and
    // `cups.print` still needs the file.
    const QTemporaryDir folder;
    QString document = request.file;
    if (!isPdf(document)) {
        document = folder.filePath("page.pdf");
        const QByteArray page = makePrintDocument(request.file, settings.paper, request.layout);
        QFile file(document);
        // A write may only fill the buffer; a full disk can show as late as in `flush`. A page
        // written in part must not be printed.
        if (!file.open(QIODevice::WriteOnly) || file.write(page) != page.size() || !file.flush())
            throw invalid("无法建立打印页面");
    }

    std::map<std::string, std::string> list;
    for (auto option = options.begin(); option != options.end(); ++option)
        list[option.key().toStdString()] = option.value().toStdString();
    try {
        // The reference becomes the job's title, which is what `earlierJob` looks for. Another
        // title here would let the same photo print twice.
        const int number = cups.print(request.queue.toStdString(), QFile::encodeName(document).toStdString(),
                                      request.jobRef.toStdString(), list);
        knownJobs.noticeNew(request.queue, number);
        return jobName(request.queue, number);
    } catch (const CupsError &error) {
        const QString reason = QString::fromStdString(error.what());
        // Only an unclear outcome stays `Uncertain`, since the job may be in the queue all the
        // same; every other error is reported as a refusal.
        if (error.kind != CupsError::Uncertain) throw invalid("系统拒绝了打印任务：" + reason);
        throw PrintError(PrintError::Uncertain, "打印任务提交结果不明（" + reason + "），请核对系统队列后补打");
    }
}
