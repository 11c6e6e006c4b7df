/*
 * Writes the prints of the given events as one CSV table. Each event with jobs gets a summary
 * line, a line for its earlier baseline if there is one, a line per printer and then a line per
 * print, sorted by photo number. The columns table supplies both the headings and the cells, so
 * the two stay in step; add() fills a row from a Line, which describes either a sum or a single
 * print.
 */
#include "print_screens/records/print_data_csv.h"

#include "printing/paper/paper_book.h"

namespace {

// Spreadsheets run what begins like a formula.
QString cell(QString text) {
    const QString content = text.trimmed();
    // Looks past leading spaces, so " =1+2" is caught too and gets an apostrophe in front. Tabs
    // and carriage returns are tested on the untrimmed text, because trimming removes them.
    const bool isFormula = !content.isEmpty() && QString("=+@-").contains(content.front());
    if (isFormula || text.startsWith('\t') || text.startsWith('\r')) text.prepend('\'');
    // Every cell is quoted, so commas and line breaks inside stay part of it; a"b is written as
    // "a""b".
    return '"' + text.replace('"', "\"\"") + '"';
}

QString timeText(const QDateTime &time) { return time.isValid() ? time.toString(Qt::ISODateWithMs) : QString(); }

QString printerKeyOf(const PrintJob &job) {
    const QString id = effectivePrinterId(job);
    // The machine is part of the key, so printers with the same id on two machines are not added
    // together.
    return job.sourceMachineId.isEmpty() ? id : job.sourceMachineId + " · " + id;
}

// A job without a profile counts as "standard", which also decides how many panels its copies are
// reckoned to have used.
QString modeOf(const PrintJob &job) { return job.submittedProfile ? job.submittedProfile->printMode : "standard"; }

// What a line tells: of a print, or of many together.
struct Line {
    const char *kind;
    QString eventId, event, shots, done, printerKey, printer;
    const PrintJob *job = nullptr;
};

// Each column has exactly one of the two functions. One with text can be filled on any line; one
// with ofPrint stays empty on lines that have no job.
const struct {
    const char *heading;
    QString (*text)(const Line &line);
    QString (*ofPrint)(const PrintJob &job); // where there is no text
} columns[] = {
    {"记录类型", [](const Line &line) { return QString(line.kind); }, nullptr},
    {"活动ID", [](const Line &line) { return line.eventId; }, nullptr},
    {"活动", [](const Line &line) { return line.event; }, nullptr},
    {"拍摄总数", [](const Line &line) { return line.shots; }, nullptr},
    {"打印完成份数", [](const Line &line) { return line.done; }, nullptr},
    {"照片编号", nullptr,
     [](const PrintJob &job) { return job.photoNumber.isEmpty() ? "编号生成中" : job.photoNumber; }},
    {"照片ID", nullptr, photoKey},
    {"打印任务ID", nullptr, recordKey},
    {"补打来源", nullptr, [](const PrintJob &job) { return job.reprintOf; }},
    {"模板", nullptr, [](const PrintJob &job) { return job.templateName; }},
    {"打印机ID", [](const Line &line) { return line.printerKey; }, nullptr},
    {"打印机", [](const Line &line) { return line.printer; }, nullptr},
    {"份数", nullptr, [](const PrintJob &job) { return QString::number(job.copies); }},
    {"状态", nullptr,
     [](const PrintJob &job) {
         // Indexed by the number of the status, so this list must keep the order of that
         // enumeration and grow with it.
         static const char *const statuses[]{"queued", "printing", "done", "unprinted", "cancelled", "error"};
         return QString(statuses[int(job.status)]);
     }},
    {"提交时间", nullptr, [](const PrintJob &job) { return timeText(job.createdAt); }},
    {"完成时间", nullptr, [](const PrintJob &job) { return timeText(job.finishedAt); }},
    {"实际完成份数", nullptr, [](const PrintJob &job) { return QString::number(completedCount(job)); }},
    {"打印模式", nullptr, modeOf},
    {"耗材单位", nullptr,
     [](const PrintJob &job) { return job.submittedProfile ? mediaOf(*job.submittedProfile) : "未知"; }},
    {"已确认耗材消耗", nullptr,
     [](const PrintJob &job) { return QString::number(completedCount(job) * panelsPerPrint(modeOf(job))); }},
    {"待核对耗材消耗", nullptr, [](const PrintJob &job) { return QString::number(job.paperUncertainUnits); }},
    {"设备结果说明", nullptr, [](const PrintJob &job) { return job.outputMessage; }},
};

void add(QString &table, const Line &line) {
    QStringList cells;
    for (const auto &[heading, text, ofPrint] : columns)
        cells << cell(text ? text(line) : line.job ? ofPrint(*line.job) : QString());
    // Sums drop their empty cells at the end: an event's summary stops after 5 cells, a printer's
    // after 11. Empty cells in between stay, as they hold the columns in place, and the kind in
    // the first cell ends the loop. Lines of prints keep their full width.
    while (!line.job && cells.last() == cell({}))
        cells.removeLast();
    table += cells.join(',') + "\r\n";
}

} // namespace

// A sort key: false comes before true, so jobs with a numeric photo number go first, by value and
// not as text, and the others follow by creation time. "12", "9" and an empty number come out as
// 9, 12, empty.
std::tuple<bool, qint64, QDateTime> placeByNumber(const PrintJob &job) {
    bool isNumber = false;
    const qint64 number = job.photoNumber.toLongLong(&isNumber);
    return {!isNumber, number, job.createdAt};
}

std::vector<PrintJobRef> byPhotoNumber(std::vector<PrintJobRef> jobs) {
    // Stable, so jobs with the same number and time keep the order they came in.
    std::stable_sort(jobs.begin(), jobs.end(), [](const PrintJobRef &one, const PrintJobRef &other) {
        return placeByNumber(*one) < placeByNumber(*other);
    });
    return jobs;
}

// Adds up completed copies, not ordered ones. Printers stand in the order in which they first
// occur, named after their first job.
QList<PrinterTotal> printerTotals(const std::vector<PrintJobRef> &jobs, const QList<PrinterInfo> &printers) {
    QList<PrinterTotal> totals;
    for (const PrintJobRef &job : jobs) {
        const QString key = printerKeyOf(*job);
        auto total = std::find_if(totals.begin(), totals.end(), [&](const auto &one) { return one.key == key; });
        // The iterator is taken anew from insert(), since inserting may invalidate the old ones.
        if (total == totals.end()) total = totals.insert(totals.end(), {key, printerNameOf(*job, printers), 0});
        total->copies += completedCount(*job);
    }
    return totals;
}

QByteArray printDataCsv(const PrintHistory &history, const QList<PrinterInfo> &printers, const QStringList &eventIds,
                        const QHash<QString, qint64> &shots) {
    QStringList headings;
    for (const auto &column : columns)
        headings << cell(column.heading);
    QString table = QChar(0xFEFF) + headings.join(',') + "\r\n"; // the sign tells spreadsheets that it is UTF-8
    for (const QString &id : eventIds) {
        const std::vector<PrintJobRef> jobs = byPhotoNumber(history.of(PrintHistory::Subject::Event, id));
        if (jobs.empty()) continue;
        // The name on the job with the lowest photo number serves for all lines of the event, even
        // if other jobs carry a different one.
        const QString named = jobs.front()->eventName.trimmed(), event = named.isEmpty() ? "未分类活动" : named;
        const QList<PrinterTotal> totals = printerTotals(jobs, printers);
        // Copies counted before there were single records. With a baseline of 20 and printers at 5
        // and 3, the summary says 28, and the baseline also gets its own line below.
        const int before = history.baseline(id).value_or(0);
        int done = before;
        for (const PrinterTotal &printer : totals)
            done += printer.copies;
        Line sum{.kind = "活动汇总", .eventId = id, .event = event, .done = QString::number(done)};
        // An unknown number of shots leaves the cell empty, which keeps it apart from a known 0.
        if (shots.contains(id)) sum.shots = QString::number(shots[id]);
        add(table, sum);
        if (before > 0)
            add(table,
                {.kind = "无逐张明细的历史汇总", .eventId = id, .event = event, .done = QString::number(before)});
        for (const PrinterTotal &printer : totals)
            add(table, {.kind = "打印机汇总",
                        .eventId = id,
                        .event = event,
                        .done = QString::number(printer.copies),
                        .printerKey = printer.key});
        // These lines leave the shared total empty; their finished copies stand in a column of
        // their own. The bare job pointer is good for the call, as jobs keeps the record alive.
        for (const PrintJobRef &job : jobs)
            add(table, {.kind = "打印明细",
                        .eventId = job->eventId,
                        .event = event,
                        .printerKey = effectivePrinterId(*job),
                        .printer = printerNameOf(*job, printers),
                        .job = job.get()});
    }
    return table.toUtf8();
}
