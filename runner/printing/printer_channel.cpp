#include "runner/printing/printer_channel.h"

#include "runner/printing/native_printer.h"

namespace {

constexpr double mmPerPoint = 25.4 / 72;

void answerPage(const QVariantMap &arguments, const ChannelAnswer &answer) {
    try {
        const QString queue = arguments.value("printer").toString();
        if (queue.isEmpty()) throw PrintError(PrintError::Invalid, "缺少打印机");
        const PrintSettings settings = native_printer::settings(queue, arguments.value("ticket").toString());
        const PrintPaper &paper = settings.paper;
        answer.value(QVariantMap{{"name", paper.name},
                                 {"widthMm", paper.size.width() * mmPerPoint},
                                 {"heightMm", paper.size.height() * mmPerPoint},
                                 {"orientation", paper.landscape ? 4 : 3},
                                 {"nativeTicket", makePrintTicket(queue, settings)}});
    } catch (const std::exception &error) {
        answer.error("native_settings_invalid", "无法读取系统打印设置：" + QString::fromUtf8(error.what()));
    }
}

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

PrinterChannel::~PrinterChannel() { channel_.setHandler({}); }

void PrinterChannel::handle(const QString &method, const QVariant &arguments, const ChannelAnswer &answer) {
    const bool isMap = arguments.typeId() == QMetaType::QVariantMap;
    if (method == "getMacPrinterPage") {
        questions_.post([arguments, answer] { answerPage(arguments.toMap(), answer); });
    } else if (method == "submitMacPrint" && !isMap) {
        answer.error("native_settings_invalid", "缺少打印参数");
    } else if (method == "submitMacPrint") {
        submissions_.post([arguments, answer] { answerSubmission(arguments.toMap(), answer); });
    } else {
        answer.notImplemented();
    }
}
