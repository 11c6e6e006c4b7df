/*
 * Schedules downloads by what is wanted most. Each id has a line that counts its wishes and later
 * holds the bundle or the problem. A new wish queues startNext(), which picks lines while there is
 * room; run() fetches one, stores the outcome, wakes those waiting in get() and queues the next
 * round. Lines are never erased, so references to them last as long as the object.
 */
#include "templates/cloud_bundles.h"

#include "base/worker.h"

#include <QDir>
#include <QPointer>

namespace {

constexpr int atOnce = 2; // more of them would share the line until all were too late

} // namespace

CloudBundles::CloudBundles(QString folder, Fetch fetch)
    : folder_(new Folder{std::move(folder)}), fetch_(std::move(fetch)) {}

// The coroutines in run() may outlive this object; they are asked to stop and find out through
// their QPointer.
CloudBundles::~CloudBundles() {
    for (auto &[id, line] : lines_)
        line.stop.request_stop();
}

// Runs when the last holder lets go, be it the object or a fetch that is still ending, so no fetch
// loses its folder midway. The worker keeps the deletion off the calling thread.
CloudBundles::Folder::~Folder() {
    const auto remove = [path = path] { QDir(path).removeRecursively(); };
    async::detach(nullptr, async::inWorker(remove), {});
}

// The lowest index with a wish is the most urgent: {0, 0, 3} gives Seen, {1, 0, 3} gives Asked.
std::optional<CloudBundles::Urgency> CloudBundles::Line::urgency() const {
    const auto first = std::find_if(wishes.begin(), wishes.end(), [](int count) { return count > 0; });
    return first == wishes.end() ? std::nullopt : std::optional(Urgency(first - wishes.begin()));
}

CloudBundles::Line &CloudBundles::lineOf(const QString &id) {
    const auto [entry, isNew] = lines_.try_emplace(id);
    if (isNew) {
        entry->second.turn = int(lines_.size());
        entry->second.end.start();
    }
    return entry->second;
}

QCoro::Task<TemplateBundle> CloudBundles::get(QString id) {
    want(id, Asked);
    Line &line = lineOf(id); // stays where it is
    const QFuture<void> end = line.end.future();
    if (!line.isDone()) co_await end;
    leave(id, Asked);
    if (line.problem) throw Problem(*line.problem);
    // Hands out a copy, as the line keeps its bundle for find() and later callers.
    co_return TemplateBundle(*line.bundle);
}

void CloudBundles::want(const QString &id, Urgency urgency) {
    ++lineOf(id).wishes[urgency];
    startSoon();
}

// Must match an earlier want() with the same urgency. A line that hasn't started needs no stop:
// without wishes startNext() passes it over.
void CloudBundles::leave(const QString &id, Urgency urgency) {
    Line &line = lineOf(id);
    --line.wishes[urgency];
    if (line.isRunning && !line.urgency()) line.stop.request_stop();
}

const TemplateBundle *CloudBundles::find(const QString &id) const {
    const auto line = lines_.find(id);
    return line != lines_.end() && line->second.bundle ? &*line->second.bundle : nullptr;
}

QString CloudBundles::problem(const QString &id) const {
    const auto line = lines_.find(id);
    return line != lines_.end() && line->second.problem ? line->second.problem->text() : QString();
}

TemplatePreview CloudBundles::previewOf(const TemplateBundle &bundle) const {
    AssetSource assets;
    for (const TemplateAsset &asset : bundle.assets)
        assets.pictures[asset.id] = asset.picture;
    return {bundle.design, assets, pictures_};
}

// When all cards that have come into sight with this one have spoken.
void CloudBundles::startSoon() { QMetaObject::invokeMethod(this, &CloudBundles::startNext, Qt::QueuedConnection); }

void CloudBundles::startNext() {
    // Compares urgency first and the turn second, so equals go in the order in which they were
    // first wanted. It needs a line with a wish, which the loop checks beforehand.
    const auto place = [](const Line &line) { return std::pair(*line.urgency(), line.turn); };
    while (running_ < atOnce) {
        auto next = lines_.end();
        for (auto line = lines_.begin(); line != lines_.end(); ++line) {
            if (line->second.isRunning || line->second.isDone() || !line->second.urgency()) continue;
            if (next == lines_.end() || place(line->second) < place(next->second)) next = line;
        }
        if (next == lines_.end()) return;
        // A QCoro task runs at once up to its first wait, so run() has raised running_ by the time
        // the loop tests it again.
        async::detach(this, run(next->first), [](const Problem &) {});
    }
}

QCoro::Task<> CloudBundles::run(QString id) {
    const QPointer self = this;
    const auto folder = folder_; // stays until this has ended
    Line &line = lineOf(id);
    line.isRunning = true;
    ++running_;
    std::optional<TemplateBundle> bundle;
    std::optional<Problem> problem;
    auto fetching = fetch_(id, folder->path, line.stop.get_token());
    try {
        bundle = co_await fetching;
    } catch (const std::exception &error) {
        problem = Problem::of(error);
    }
    // Until this check nothing after the wait may touch a member or the line, as both may be gone.
    if (!self) co_return;
    --running_;
    line.isRunning = false;
    startSoon();
    // A fresh stop source and no result leave the line open for another fetch, and whoever waits
    // in get() goes on waiting. A bundle that arrived in spite of the stop is kept.
    if (line.stop.stop_requested() && !bundle) { // somebody may have come back meanwhile
        line.stop = {};
        co_return;
    }
    line.bundle = bundle;
    line.problem = problem;
    // Comes after both results are stored, because it wakes get(), which reads them.
    line.end.finish();
    emit changed(id);
}
