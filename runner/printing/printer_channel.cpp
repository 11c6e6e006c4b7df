/*
 * Translates calls on a method channel into calls of native_printer, and results and exceptions
 * into maps and error codes. The handler only chooses a queue: questions share one SerialQueue and
 * submissions have another, and the task itself gives the answer. Settings travel as a ticket
 * inside the page map, which the caller hands back with its next question. Pages and paper limits
 * are told in millimetres, while a single paper's dimensions stay in points.
 */
#include "runner/printing/printer_channel.h"

#include "runner/printing/native_printer.h"

namespace {

// A 288 point side gives 288 * 25.4 / 72 = 101.6 mm.
constexpr double mmPerPoint = 25.4 / 72;

// Tells the sheet that comes out, not the driver's page: 297.6 points with 148.8 beside leave
// 148.8, or about 52.5 mm. Width and height are not swapped for landscape; only the orientation
// tells it, with IPP's numbers 3 for portrait and 4 for landscape.
QVariantMap pageOf(const QString &queue, const PrintSettings &settings) {
    const PrintPaper &paper = settings.paper;
    return {{"name", paper.name},
            {"widthMm", paper.sheet().width() * mmPerPoint},
            {"heightMm", paper.sheet().height() * mmPerPoint},
            {"orientation", paper.landscape ? 4 : 3},
            {"nativeTicket", makePrintTicket(queue, settings)}};
}

QVariantMap lengths(const QSizeF &points) {
    return {{"widthMm", points.width() * mmPerPoint}, {"heightMm", points.height() * mmPerPoint}};
}

QVariantList listOf(const QStringList &texts) { return {texts.begin(), texts.end()}; }

QVariantMap offerOf(const QString &queue, const native_printer::Offer &offer) {
    QVariantList options;
    for (const native_printer::OfferedOption &option : offer.options)
        options << QVariantMap{{"name", option.name},
                               {"label", option.label},
                               {"group", option.group},
                               {"choices", listOf(option.choices)},
                               {"labels", listOf(option.labels)}};
    QVariantMap chosen;
    for (auto option = offer.settings.options.begin(); option != offer.settings.options.end(); ++option)
        chosen[option.key()] = option.value();
    return {{"page", pageOf(queue, offer.settings)},
            {"offered", options},
            {"options", chosen},
            {"smallestPaper", lengths(offer.smallestPaper)},
            {"largestPaper", lengths(offer.largestPaper)}};
}

// Answers a question about a queue's settings.
template <class Question>
void answerSettings(const QVariantMap &arguments, const ChannelAnswer &answer, Question question) {
    // The question runs inside the try, so whatever std::exception native_printer or the ticket
    // reader throws becomes an error answer.
    try {
        const QString queue = arguments.value("printer").toString();
        if (queue.isEmpty()) throw PrintError(PrintError::Invalid, "缺少打印机");
        answer.value(question(queue, arguments.value("ticket").toString()));
    } catch (const std::exception &error) {
        // The cast gives null for exceptions other than PrintError, and those count as invalid
        // settings.
        const auto *known = dynamic_cast<const PrintError *>(&error);
        const bool isOutdated = known && known->kind == PrintError::Outdated;
        answer.error(isOutdated ? "native_settings_outdated" : "native_settings_invalid",
                     "无法读取系统打印设置：" + QString::fromUtf8(error.what()));
    }
}

void answerPage(const QVariantMap &arguments, const ChannelAnswer &answer) {
    answerSettings(arguments, answer, [](const QString &queue, const QString &ticket) {
        return pageOf(queue, native_printer::settings(queue, ticket));
    });
}

void answerOffer(const QVariantMap &arguments, const ChannelAnswer &answer) {
    // Missing arguments become empty texts here. The lambda below may hold this by reference
    // because answerSettings calls it before returning.
    const native_printer::Choice changed{arguments.value("option").toString(), arguments.value("choice").toString()};
    answerSettings(arguments, answer, [&](const QString &queue, const QString &ticket) {
        return offerOf(queue, native_printer::offer(queue, ticket, changed));
    });
}

void answerPaper(const QStringList &arguments, const ChannelAnswer &answer) {
    try {
        if (arguments.size() < 2) throw PrintError(PrintError::Invalid, "找不到指定打印机");
        const QSizeF points = native_printer::paperSize(arguments[0], arguments[1]);
        // An empty size is answered with a null value, not an error; an exception from the lookup
        // ends as printer_missing.
        answer.value(points.isEmpty()
                         ? QVariant()
                         : QVariantMap{{"widthPoints", points.width()}, {"heightPoints", points.height()}});
    } catch (const std::exception &error) {
        answer.error("printer_missing", QString::fromUtf8(error.what()));
    }
}

// Nothing unless all of them are texts.
QStringList textsIn(const QVariant &arguments) {
    QStringList texts;
    for (const QVariant &argument : arguments.toList()) {
        // One wrong element empties the whole list, so the others can't move into its position:
        // "photo" and 4 give no texts, and answerPaper then finds fewer than two.
        if (argument.typeId() != QMetaType::QString) return {};
        texts << argument.toString();
    }
    return texts;
}

// The error code tells the application whether it may send the job again. Invalid and Outdated
// both mean that nothing prints and share a code. Any other exception is reported as uncertain,
// since it doesn't show whether the system already has the job.
void answerSubmission(const QVariantMap &arguments, const ChannelAnswer &answer) {
    try {
        answer.value(QVariantMap{{"jobId", native_printer::submit(native_printer::readRequest(arguments))}});
    } catch (const PrintError &error) {
        const QString message = QString::fromUtf8(error.what());
        if (error.kind == PrintError::Uncertain)
            answer.error("submission_uncertain", message);
        else
            answer.error("native_settings_invalid", "原生打印失败：invalid(\"" + message + "\")");
    } catch (const std::exception &error) {
        answer.error("submission_uncertain", QString::fromUtf8(error.what()));
    }
}

} // namespace

PrinterChannel::PrinterChannel(MethodChannel &channel) : channel_(channel) {
    channel_.setHandler([this](const QString &method, const QVariant &arguments, const ChannelAnswer &answer) {
        handle(method, arguments, answer);
    });
}

// The handler holds this object's address, so it has to leave the channel before the object is
// gone.
PrinterChannel::~PrinterChannel() { channel_.setHandler({}); }

void PrinterChannel::handle(const QString &method, const QVariant &arguments, const ChannelAnswer &answer) {
    // Only submissions check this. For questions toMap makes an empty map of anything else, and
    // answerSettings then refuses it for the missing printer.
    const bool isMap = arguments.typeId() == QMetaType::QVariantMap;
    if (method == "getMacPrinterPage") {
        // Arguments and answer are copied, because handle returns before the task runs.
        questions_.post([arguments, answer] { answerPage(arguments.toMap(), answer); });
    } else if (method == "getPrinterOffer") {
        questions_.post([arguments, answer] { answerOffer(arguments.toMap(), answer); });
    } else if (method == "getPrinterPaperDimensions") {
        questions_.post([arguments, answer] { answerPaper(textsIn(arguments), answer); });
    } else if (method == "submitMacPrint" && !isMap) {
        answer.error("native_settings_invalid", "缺少打印参数");
    } else if (method == "submitMacPrint") {
        submissions_.post([arguments, answer] { answerSubmission(arguments.toMap(), answer); });
    } else {
        answer.notImplemented();
    }
}
