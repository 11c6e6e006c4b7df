#include "print_screens/records/print_data_csv.h"

#include "printing/paper/paper_book.h"

namespace {

const QStringList heading{"记录类型", "活动ID",         "活动",           "拍摄总数",    "打印完成份数", "照片编号",
                          "照片ID",   "打印任务ID",     "补打来源",       "模板",        "打印机ID",     "打印机",
                          "份数",     "状态",           "提交时间",       "完成时间",    "实际完成份数", "打印模式",
                          "耗材单位", "已确认耗材消耗", "待核对耗材消耗", "设备结果说明"};

// Spreadsheets run what begins like a formula.
QString cell(QString text) {
    const QString content = text.trimmed();
    const bool isFormula = !content.isEmpty() && QString("=+@-").contains(content.front());
    if (isFormula || text.startsWith('\t') || text.startsWith('\r')) text.prepend('\'');
    return '"' + text.replace('"', "\"\"") + '"';
}

void add(QString &table, const QStringList &row) {
    for (int i = 0; i < row.size(); ++i)
        table += (i ? "," : "") + cell(row[i]);
    table += "\r\n";
}

QString timeText(const QDateTime &time) { return time.isValid() ? time.toString(Qt::ISODateWithMs) : QString(); }

QString printerNameOf(const PrintJob &job) {
    const QString name = job.submittedProfile ? job.submittedProfile->printerName : QString();
    return name.isEmpty() ? job.printerName : name;
}

QString printerKeyOf(const PrintJob &job) {
    const QString id = effectivePrinterId(job);
    return job.sourceMachineId.isEmpty() ? id : job.sourceMachineId + " · " + id;
}

QStringList rowOf(const PrintJob &job, const QString &event) {
    static const QStringList statuses{"queued", "printing", "done", "unprinted", "cancelled", "error"};
    const PrinterProfile *profile = job.submittedProfile.get();
    const QString mode = profile ? profile->printMode : "standard";
    const int panels = panelsPerPrint(mode);
    return {"打印明细",
            job.eventId,
            event,
            "",
            "",
            job.photoNumber.isEmpty() ? "编号生成中" : job.photoNumber,
            photoKey(job),
            recordKey(job),
            job.reprintOf,
            job.templateName,
            effectivePrinterId(job),
            printerNameOf(job),
            QString::number(job.copies),
            statuses[int(job.status)],
            timeText(job.createdAt),
            timeText(job.finishedAt),
            QString::number(completedCount(job)),
            mode,
            profile ? mediaOf(*profile) : "未知",
            QString::number(completedCount(job) * panels),
            QString::number(job.paperUncertainUnits),
            job.outputMessage};
}

} // namespace

std::tuple<bool, qint64, QDateTime> placeByNumber(const PrintJob &job) {
    bool isNumber = false;
    const qint64 number = job.photoNumber.toLongLong(&isNumber);
    return {!isNumber, number, job.createdAt};
}

std::vector<PrintJobRef> byPhotoNumber(std::vector<PrintJobRef> jobs) {
    std::stable_sort(jobs.begin(), jobs.end(), [](const PrintJobRef &one, const PrintJobRef &other) {
        return placeByNumber(*one) < placeByNumber(*other);
    });
    return jobs;
}

QList<PrinterTotal> printerTotals(const std::vector<PrintJobRef> &jobs) {
    QList<PrinterTotal> totals;
    for (const PrintJobRef &job : jobs) {
        const QString key = printerKeyOf(*job);
        auto total = std::find_if(totals.begin(), totals.end(), [&](const auto &one) { return one.key == key; });
        if (total == totals.end()) total = totals.insert(totals.end(), {key, printerNameOf(*job), 0});
        total->copies += completedCount(*job);
    }
    return totals;
}

QByteArray printDataCsv(const PrintHistory &history, const QStringList &eventIds, const QHash<QString, qint64> &shots) {
    QString table(QChar(0xFEFF)); // tells spreadsheets that it is UTF-8
    add(table, heading);
    for (const QString &id : eventIds) {
        const std::vector<PrintJobRef> jobs = byPhotoNumber(history.of(PrintHistory::Subject::Event, id));
        if (jobs.empty()) continue;
        const QString named = jobs.front()->eventName.trimmed(), event = named.isEmpty() ? "未分类活动" : named;
        const QList<PrinterTotal> printers = printerTotals(jobs);
        const int before = history.baseline(id).value_or(0);
        int done = before;
        for (const PrinterTotal &printer : printers)
            done += printer.copies;
        add(table,
            {"活动汇总", id, event, shots.contains(id) ? QString::number(shots[id]) : "", QString::number(done)});
        if (before > 0) add(table, {"无逐张明细的历史汇总", id, event, "", QString::number(before)});
        for (const PrinterTotal &printer : printers)
            add(table, {"打印机汇总", id, event, "", QString::number(printer.copies), "", "", "", "", "", printer.key});
        for (const PrintJobRef &job : jobs)
            add(table, rowOf(*job, event));
    }
    return table.toUtf8();
}
