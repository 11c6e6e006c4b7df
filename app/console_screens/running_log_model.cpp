/*
 * Keeps a list model in step with the log by reading only what has come since the last look. Lines
 * have running numbers: newRows() moves the marks oldest_ and next_, then update() drops the rows
 * that the log no longer holds and appends the new ones. A new filter sets next_ back to zero and
 * builds the rows afresh.
 */
#include "console_screens/running_log_model.h"

#include "base/single_flight.h"
#include "platform/system_open/system_open.h"

#include <QClipboard>
#include <QGuiApplication>

using namespace std::chrono_literals;

// The groups are tried in order, so a line with both "重试" and "失败" is a Failure. A sign may stand
// anywhere in the line, in capitals or not.
RunningLogModel::Tone toneOf(const QString &line) {
    static const QList<std::pair<RunningLogModel::Tone, QStringList>> words{
        {RunningLogModel::Failure, {"error", "exception", "失败", "错误", "❌", "fatal"}},
        {RunningLogModel::Warning, {"warning", "warn", "⚠️", "重试", "超时"}},
        {RunningLogModel::Success, {"成功", "完成", "✅", "ready", "connected"}}};
    for (const auto &[tone, signs] : words)
        for (const QString &sign : signs)
            if (line.contains(sign, Qt::CaseInsensitive)) return tone;
    return RunningLogModel::Normal;
}

RunningLogModel::RunningLogModel(AppLog &log, const LocaleService &locale, NoticeService &notices, Navigator &navigator)
    : log_(log), locale_(locale), notices_(notices), navigator_(navigator) {
    pause_.setSingleShot(true);
    pause_.setInterval(100ms);
    connect(&pause_, &QTimer::timeout, this, &RunningLogModel::update);
    connect(&log_, &AppLog::changed, this, [this] {
        // A running timer isn't started again, else steady news would put the update off for ever.
        if (!pause_.isActive()) pause_.start();
    });
    rows_ = newRows();
}

QVariant RunningLogModel::data(const QModelIndex &index, int role) const {
    const Row &row = rows_[index.row()];
    return role == LineRole ? QVariant(row.line) : QVariant(row.tone);
}

QHash<int, QByteArray> RunningLogModel::roleNames() const { return {{LineRole, "line"}, {ToneRole, "tone"}}; }

QList<RunningLogModel::Row> RunningLogModel::newRows() {
    const auto [entries, total] = log_.latest();
    oldest_ = total - entries.size();
    QList<Row> rows;
    // With a total of 1000 and 200 entries, oldest_ is 800. If next_ was 790, ten lines went
    // before they were read, and reading goes on at 800.
    for (qint64 number = std::max(next_, oldest_); number < total; ++number) {
        const AppLog::Entry &entry = entries[number - oldest_];
        if (entry.text.contains(filter_.trimmed(), Qt::CaseInsensitive))
            rows << Row{number, AppLog::formatLine(entry), toneOf(entry.text)};
    }
    next_ = total;
    return rows;
}

void RunningLogModel::update() {
    // Must come first: it moves oldest_, by which the old rows are judged next.
    const QList<Row> rows = newRows();
    const auto kept =
        std::find_if(rows_.begin(), rows_.end(), [this](const Row &row) { return row.number >= oldest_; });
    if (const int gone = int(kept - rows_.begin()); gone > 0) {
        beginRemoveRows({}, 0, gone - 1);
        rows_.remove(0, gone);
        endRemoveRows();
    }
    if (!rows.isEmpty()) {
        beginInsertRows({}, count(), count() + int(rows.size()) - 1);
        rows_ += rows;
        endInsertRows();
    }
    emit changed();
}

void RunningLogModel::setFilter(const QString &filter) {
    if (filter == filter_) return;
    filter_ = filter;
    // Hidden lines were never kept as rows, so everything the log still holds is read again.
    next_ = 0;
    beginResetModel();
    rows_ = newRows();
    endResetModel();
    emit filterChanged();
    emit changed();
}

void RunningLogModel::copyAll() const {
    QStringList lines;
    for (const AppLog::Entry &entry : log_.entries())
        lines << AppLog::formatLine(entry);
    QGuiApplication::clipboard()->setText(lines.join('\n'));
    notices_.show(locale_.text("log_copied"), NoticeService::Success, 2s);
}

void RunningLogModel::showFile() {
    if (log_.filePath().isEmpty()) return notices_.show(locale_.text("log_no_file"), NoticeService::Info, 2s);
    async::detach(&log_, discarded(system_open::revealFile(log_.filePath())), [](const Problem &) {});
}

void RunningLogModel::clear() {
    async::detach(&log_, log_.clear(), [](const Problem &) {});
}
