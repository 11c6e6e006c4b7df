#include "base/problem.h"
#include "platform/microphone/microphones.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QProcess>
#include <QRegularExpression>
#include <future>
#include <thread>

using namespace std::chrono_literals;

// The sound server may hang, and each of its own libraries then waits without a limit. So programs ask it, which can be
// killed: nobody here waits longer than a few seconds.
namespace {

// Gives the samples their time. They come late, by a different time each time, but never early: the earliest moment is
// the true one. A sound server that was held up gives out in pieces what it has heard meanwhile; only if they stay late
// is something missing.
class SampleClock {
public:
    Microphones::Clock::time_point begin(size_t samples) {
        const auto length = std::chrono::nanoseconds(1s) * qint64(samples) / Microphones::rate;
        const auto now = Microphones::Clock::now();
        const auto latest = now - length;
        lateSince_ = latest > next_ + 200ms ? std::min(lateSince_, now) : never;
        const bool hasGap = now - 500ms > lateSince_;
        if (latest < next_ || hasGap) next_ = latest;
        const auto begin = next_;
        next_ += length;
        return begin;
    }

private:
    static constexpr auto never = Microphones::Clock::time_point::max() - 1h;
    Microphones::Clock::time_point next_ = never, lateSince_ = never;
};

// Until it shall end or the recorder does.
void listenOnce(const std::stop_token &end, const QString &source, const Microphones::Hear &hear) {
    QProcess recorder;
    recorder.start("parec",
                   {"--device=" + source, "--raw", "--format=s16le", "--rate=" + QString::number(Microphones::rate),
                    "--channels=1", "--latency-msec=20"},
                   QProcess::ReadOnly);
    SampleClock clock;
    while (!end.stop_requested()) {
        constexpr int pause = 100;
        recorder.waitForReadyRead(pause);
        const QByteArray bytes = recorder.read(recorder.bytesAvailable() & ~1);
        if (bytes.isEmpty() && recorder.state() == QProcess::NotRunning) break;
        if (bytes.isEmpty()) continue;
        const auto *first = reinterpret_cast<const int16_t *>(bytes.constData());
        const std::vector<int16_t> samples(first, first + bytes.size() / 2);
        hear(samples, clock.begin(samples.size()));
    }
    recorder.kill();
    recorder.waitForFinished();
}

// Until it shall end: a sound server that starts anew, or a loose plug, costs a moment of what is said, and not the
// rest. `isHeard` is known with the first samples, or when none will come.
void record(const std::stop_token &end, const QString &source, const Microphones::Hear &hear,
            std::promise<bool> isHeard) {
    bool isFirst = true;
    const auto tell = [&](const std::vector<int16_t> &samples, Microphones::Clock::time_point begin) {
        if (std::exchange(isFirst, false)) isHeard.set_value(true);
        hear(samples, begin);
    };
    listenOnce(end, source, tell);
    if (isFirst) return isHeard.set_value(false);
    while (!end.stop_requested()) {
        std::this_thread::sleep_for(100ms);
        listenOnce(end, source, tell);
    }
}

class SystemMicrophones : public Microphones {
public:
    SystemMicrophones() {
        end_ = QObject::connect(qApp, &QCoreApplication::aboutToQuit, [this] { isEnding_ = true; });
    }
    ~SystemMicrophones() override { QObject::disconnect(end_); }

    std::vector<Device> devices() override {
        // Its JSON has "(null)" for each Chinese name. Monitors of a sink hear what this machine plays.
        static const QRegularExpression source(
            R"(^\tName: (.+)\n\tDescription: (.*)\n(?:\t.*\n)*?\tMonitor of Sink: n/a$)",
            QRegularExpression::MultilineOption);
        std::vector<Device> all;
        for (const auto &found : source.globalMatch(QString::fromUtf8(ask({"list", "sources"}))))
            all.push_back({found.captured(1), found.captured(2)});
        return all;
    }

    std::shared_ptr<void> listen(const QString &id, Hear hear) override {
        std::promise<bool> promise;
        std::future<bool> isHeard = promise.get_future();
        const auto listening = std::make_shared<std::jthread>(record, find(id), std::move(hear), std::move(promise));
        const auto isKnown = [&](auto time) { return isHeard.wait_for(time) == std::future_status::ready; };
        if (!comes(isKnown, 3s) || !isHeard.get()) throw Problem("无法打开所选麦克风，请关闭占用它的其他程序");
        return listening;
    }

private:
    // At the program's end nobody waits any more.
    template <class Wait>
    bool comes(Wait wait, std::chrono::milliseconds limit) const {
        for (const QDeadlineTimer end(limit); !end.hasExpired() && !isEnding_;)
            if (wait(50ms)) return true;
        return false;
    }

    QByteArray ask(const QStringList &question) const {
        QProcess asked;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("LC_ALL", "C.UTF-8"); // else its words are translated
        environment.remove("LANGUAGE");          // it would win
        asked.setProcessEnvironment(environment);
        asked.start("pactl", question, QProcess::ReadOnly);
        const auto hasEnded = [&asked](auto time) {
            return asked.waitForFinished(int(time.count())) || asked.state() == QProcess::NotRunning;
        };
        const bool isAnswered = comes(hasEnded, 2s);
        if (!isAnswered) {
            asked.kill();
            asked.waitForFinished();
        }
        const QByteArray answer = asked.readAllStandardOutput();
        if (!isAnswered || asked.exitCode() != 0 || answer.isEmpty())
            throw Problem("声音服务没有响应", {}, QString::fromUtf8(asked.readAllStandardError()).trimmed());
        return answer;
    }

    QString find(const QString &id) {
        const std::vector<Device> all = devices();
        const QString wanted = id.isEmpty() ? QString::fromUtf8(ask({"get-default-source"})).trimmed() : id;
        const auto found = std::ranges::find(all, wanted, &Device::id);
        if (found != all.end()) return found->id;
        if (!id.isEmpty() || all.empty()) failForNone();
        return all.front().id; // the system would record what this machine plays
    }

    std::atomic<bool> isEnding_ = false;
    QMetaObject::Connection end_;
};

} // namespace

void Microphones::failForNone() { throw Problem("未检测到可用麦克风，请连接录音设备或关闭录制声音"); }

std::unique_ptr<Microphones> systemMicrophones() { return std::make_unique<SystemMicrophones>(); }
