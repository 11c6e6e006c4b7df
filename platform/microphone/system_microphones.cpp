#include "base/problem.h"
#include "platform/microphone/microphones.h"

#include <QAudioSource>
#include <QIODevice>
#include <QMediaDevices>
#include <QThread>

using namespace std::chrono_literals;

namespace {

QAudioFormat format() {
    QAudioFormat format;
    format.setSampleRate(Microphones::rate);
    format.setChannelCount(1);
    format.setSampleFormat(QAudioFormat::Int16);
    return format;
}

// Takes what the sound server delivers.
class Listener : public QIODevice {
public:
    Listener(const QAudioDevice &device, Microphones::Hear hear) : hear_(std::move(hear)), source_(device, format()) {
        open(WriteOnly);
        source_.start(this);
    }
    bool isOpen() const { return source_.error() == QAudio::NoError; }

private:
    qint64 readData(char *, qint64) override { return -1; }
    qint64 writeData(const char *bytes, qint64 size) override {
        const auto *first = reinterpret_cast<const int16_t *>(bytes);
        const std::vector<int16_t> samples(first, first + size / 2);
        const auto length = std::chrono::nanoseconds(1s) * qint64(samples.size()) / Microphones::rate;
        // Samples come late, by a different time each time, but never early: the earliest moment is the true one.
        const auto latest = Microphones::Clock::now() - length;
        const bool hasGap = latest > next_ + 200ms;
        if (latest < next_ || hasGap) next_ = latest;
        hear_(samples, next_);
        next_ += length;
        return size;
    }

    const Microphones::Hear hear_;
    Microphones::Clock::time_point next_ = Microphones::Clock::time_point::max() - 1h;
    QAudioSource source_;
};

// Qt's sound classes need a thread with an event loop, which no page keeps waiting.
class SystemMicrophones : public Microphones {
public:
    SystemMicrophones() {
        inThread_.moveToThread(&thread_);
        thread_.start();
    }
    ~SystemMicrophones() override {
        thread_.quit();
        thread_.wait();
    }

    std::vector<Device> devices() override {
        std::vector<Device> all;
        run([&all] {
            for (const QAudioDevice &device : QMediaDevices::audioInputs())
                all.push_back({QString::fromUtf8(device.id()), device.description()});
        });
        return all;
    }

    std::shared_ptr<void> listen(const QString &id, Hear hear) override {
        std::shared_ptr<Listener> listener;
        run([&] {
            const QAudioDevice device = find(id);
            if (device.isNull()) return;
            const auto end = [this](Listener *ended) { run([ended] { delete ended; }); };
            listener = {new Listener(device, std::move(hear)), end};
        });
        if (!listener) failForNone();
        if (!listener->isOpen()) throw Problem("无法打开所选麦克风，请关闭占用它的其他程序");
        return listener;
    }

private:
    static QAudioDevice find(const QString &id) {
        if (id.isEmpty()) return QMediaDevices::defaultAudioInput();
        for (const QAudioDevice &device : QMediaDevices::audioInputs())
            if (device.id() == id.toUtf8()) return device;
        return {};
    }
    template <class Work>
    void run(Work work) {
        QMetaObject::invokeMethod(&inThread_, work, Qt::BlockingQueuedConnection);
    }

    QThread thread_;
    QObject inThread_;
};

} // namespace

void Microphones::failForNone() { throw Problem("未检测到可用麦克风，请连接录音设备或关闭录制声音"); }

std::unique_ptr<Microphones> systemMicrophones() { return std::make_unique<SystemMicrophones>(); }
