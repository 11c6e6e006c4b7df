#include "runner/printing/native_printer.h"

#include "platform/cups_client/cups_client.h"

#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <cmath>

namespace {

PrintError invalid(const QString &message) { return {PrintError::Invalid, message}; }

std::optional<QMap<QString, QString>> textMap(const QVariant &value) {
    if (!value.isValid()) return {};
    QMap<QString, QString> texts;
    const QVariantMap map = value.toMap();
    for (auto entry = map.begin(); entry != map.end(); ++entry)
        if (entry->typeId() == QMetaType::QString) texts[entry.key()] = entry->toString();
    return texts.size() == map.size() ? texts : QMap<QString, QString>();
}

bool isPdf(const QString &path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && file.read(5) == "%PDF-";
}

QString jobName(const QString &queue, int number) { return queue + "-" + QString::number(number); }

QString earlierJob(CupsClient &cups, const QString &queue, const QString &jobRef) {
    std::vector<CupsJob> jobs;
    try {
        jobs = cups.jobsTitled(queue.toStdString(), jobRef.toStdString());
    } catch (const CupsError &) {
        throw invalid("无法读取系统打印队列");
    }
    if (jobs.size() > 1) throw PrintError(PrintError::Uncertain, "发现同名系统任务，请人工核对，软件不会自动重发");
    return jobs.empty() ? QString() : jobName(queue, jobs.front().number);
}

CupsClient connect() {
    try {
        return CupsClient();
    } catch (const CupsError &) {
        throw invalid("系统打印服务没有响应");
    }
}

PrintSettings queueSettings(CupsClient &cups, const QString &queue) {
    try {
        const CupsSetup setup = cups.setup(queue.toStdString());
        PrintSettings settings;
        for (const CupsSetup::Option &option : setup.options)
            settings.options[QString::fromStdString(option.name)] = QString::fromStdString(option.marked);
        const QString name = settings.options["PageSize"];
        for (const CupsPaper &paper : setup.papers)
            if (paper.name == name.toStdString()) settings.paper = {name, {paper.width, paper.height}, setup.landscape};
        if (!settings.paper.size.isEmpty()) return settings;
    } catch (const CupsError &) {
    }
    throw invalid("无法读取目标打印机默认设置");
}

PrintSettings settingsOf(CupsClient &cups, const QString &queue, const QString &ticket) {
    bool known = false;
    try {
        known = cups.hasQueue(queue.toStdString());
    } catch (const CupsError &) {
        throw invalid("无法读取系统打印队列");
    }
    if (!known) throw invalid("找不到系统打印机：" + queue);
    return ticket.isEmpty() ? queueSettings(cups, queue) : readPrintTicket(queue, ticket);
}

} // namespace

PrintSettings native_printer::settings(const QString &queue, const QString &ticket) {
    CupsClient cups = connect();
    return settingsOf(cups, queue, ticket);
}

native_printer::Request native_printer::readRequest(const QVariantMap &arguments) {
    const auto number = [](const QVariantMap &map, const QString &key, double fallback) {
        bool isNumber = false;
        const double value = map.value(key).toDouble(&isNumber);
        return isNumber && std::isfinite(value) ? value : fallback;
    };
    const QVariantMap margins = arguments.value("margins").toMap();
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

QMap<QString, QString> native_printer::checkedDocumentOptions(const QMap<QString, QString> &options,
                                                              const QString &paper) {
    static const QStringList allowed{"PageSize",   "Resolution", "MediaType",
                                     "ColorModel", "Duplex",     "cupsBorderlessScalingFactor"};
    if (options.isEmpty() || options.size() > 64 || options.value("PageSize") != paper)
        throw invalid("打印纸型与已校准配置不一致，请重新校准或恢复系统方式");
    for (auto option = options.begin(); option != options.end(); ++option) {
        const QString &key = option.key(), &value = option.value();
        const bool known = allowed.contains(key) || key.startsWith("EPIJ_");
        const bool printable = std::none_of(value.begin(), value.end(), [](QChar character) {
            return character.category() == QChar::Other_Control || character.category() == QChar::Other_Format;
        });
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
    const PrintSettings settings = settingsOf(cups, request.queue, request.ticket);
    const QString earlier = earlierJob(cups, request.queue, request.jobRef);
    if (!earlier.isEmpty()) return earlier;

    QMap<QString, QString> options = settings.options;
    if (request.documentOptions) options = checkedDocumentOptions(*request.documentOptions, settings.paper.name);
    options["PageSize"] = settings.paper.name;
    options.insert(request.options);
    options["copies"] = QString::number(request.copies);
    options["print-scaling"] = "none"; // the document has its final size, and lies as the paper does
    options["orientation-requested"] = "3";
    options["number-up"] = "1";
    if (request.colourManaged) {
        options["cm-calibration"] = "true";
        options["AP_ColorMatchingMode"] = "AP_VendorColorMatching";
    }

    const QTemporaryDir folder;
    QString document = request.file;
    if (!isPdf(document)) {
        document = folder.filePath("page.pdf");
        const QByteArray page = makePrintDocument(request.file, settings.paper, request.layout);
        QFile file(document);
        if (!file.open(QIODevice::WriteOnly) || file.write(page) != page.size() || !file.flush())
            throw invalid("无法建立打印页面");
    }

    std::map<std::string, std::string> list;
    for (auto option = options.begin(); option != options.end(); ++option)
        list[option.key().toStdString()] = option.value().toStdString();
    try {
        return jobName(request.queue, cups.print(request.queue.toStdString(), QFile::encodeName(document).toStdString(),
                                                 request.jobRef.toStdString(), list));
    } catch (const CupsError &error) {
        const QString reason = QString::fromStdString(error.what());
        if (error.kind != CupsError::Uncertain) throw invalid("系统拒绝了打印任务：" + reason);
        throw PrintError(PrintError::Uncertain, "打印任务提交结果不明（" + reason + "），请核对系统队列后补打");
    }
}
