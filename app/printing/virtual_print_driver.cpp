/*
 * Plays a printer by copying each order's file into a folder, under a name built from the order's
 * settings. submit() returns only when the file is written, which is why jobState() can answer
 * Done without looking anything up. The copying runs in a worker, and saves_ lets one copy finish
 * before the next begins.
 */
#include "printing/virtual_print_driver.h"

#include "base/files.h"
#include "base/worker.h"

#include <QDir>

using namespace std::chrono_literals;

// Two colour copies on 4x6 in High, duplex at 300 dpi, give
// "print_1700000000000_4x6x2_COLOR_High_DUPLEX_300dpi". A resolution of 0 or less is left out.
QString virtualPrintName(const PrintOrder &order, qint64 milliseconds) {
    const PrinterProfile &profile = order.profile;
    QStringList parts{"print", QString::number(milliseconds), profile.paperSize + "x" + QString::number(order.copies),
                      profile.colorPrint ? "COLOR" : "GRAY", profile.quality};
    if (profile.duplex) parts << "DUPLEX";
    if (profile.outputDpi > 0) parts << QString::number(profile.outputDpi) + "dpi";
    return parts.join('_');
}

QCoro::Task<QList<PrinterInfo>> VirtualPrintDriver::listPrinters() {
    const PrinterInfo printer{.id = "virtual:VirtualPrinter",
                              .name = "虚拟打印机（保存到文件）",
                              .manufacturer = "SnapKiosk",
                              .location = {}};
    co_return QList<PrinterInfo>{printer};
}

QCoro::Task<QString> VirtualPrintDriver::submit(PrintOrder order) {
    if (isPanoramaMode(order.profile.printMode) || isPanoramaPaper(order.profile.paperSize))
        throw Problem("虚拟打印机不能执行 DS620 连续全景打印");
    const QString name = folder_ + "/" + virtualPrintName(order, QDateTime::currentMSecsSinceEpoch());
    // Two copies take 800 ms. The name above already holds the time of submission, not of saving.
    co_await QCoro::sleepFor(400ms + order.copies * 200ms); // as a printer would
    // Copied so that the worker touches neither this object nor the order.
    const QString source = order.file, folder = folder_;
    const auto save = [source, folder, name] {
        QString path = name + ".png";
        // Looking for a free name and writing it must stay in one turn, or two orders of the same
        // millisecond could both choose the same path. The second becomes "_2.png".
        for (int copy = 2; QFile::exists(path); ++copy)
            path = name + "_" + QString::number(copy) + ".png";
        QFile document(source);
        if (!QDir().mkpath(folder) || !document.open(QIODevice::ReadOnly)) throw Problem("无法保存打印输出");
        // The bytes go over unchanged, as one file however many copies were ordered.
        replaceFile(path, document.readAll());
        return path;
    };
    const auto inTurn = [save] { return async::inWorker(save); };
    const QString path = co_await saves_.run(inTurn);
    qInfo().noquote() << "[VirtualPrintDriver] 打印输出已保存:" << path;
    co_return order.jobRef;
}

QCoro::Task<DriverJobState> VirtualPrintDriver::jobState(QString, QString) {
    co_return DriverJobState{PrintJobStatus::Done, {}};
}

QCoro::Task<> VirtualPrintDriver::cancel(QString, QString job) {
    qInfo().noquote() << "[VirtualPrintDriver] 取消任务" << job;
    co_return;
}

// What is in doubt was not saved.
QCoro::Task<DriverJobState> VirtualPrintDriver::stateOfOrder(QString, QString) {
    co_return DriverJobState{PrintJobStatus::Queued, {}};
}
