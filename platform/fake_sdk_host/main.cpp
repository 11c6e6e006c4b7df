// Plays the program that drives a Sony, Nikon or Fujifilm with its maker's library: a request on each line of standard
// input, an answer on each of standard output. It is strict, as such a library is: whoever asks in the wrong order is
// refused. BOOTH_CAMERA_PHOTOS, _COUNT, _LIGHT and _SCRIPT tell what it plays.
#include "platform/fake_sdk_host/fake_sdk_camera.h"
#include "platform/fake_sdk_host/fake_sdk_memory.h"
#include "platform/fake_sdk_host/fake_sdk_script.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFileInfo>
#include <QJsonDocument>
#include <QMap>
#include <QThread>
#include <algorithm>
#include <cstdio>
#include <iostream>
#include <optional>
#include <unistd.h>

namespace {

// Marked as not returning, so obey() may end with a call to it in place of a return.
[[noreturn]] void refuse(const char *why) { throw std::runtime_error(why); }

// Without a path the script is empty and nothing goes wrong; a path that can't be read is an
// error.
QString readScript(const QString &path) {
    QFile file(path);
    if (!path.isEmpty() && !file.open(QIODevice::ReadOnly)) refuse("can't read the camera script");
    return path.isEmpty() ? QString() : QString::fromUtf8(file.readAll());
}

// Takes one request at a time: looks up whether a fault is due, waits, plays the fault, and lets
// obey() do the work. What has to outlast a crash, such as counts and the time of plugging in, is
// in memory_; the flags at the end are lost with the process, so a new one must discover and open
// again.
class Host {
public:
    // The members are built in the order of their declaration, and later ones use earlier ones.
    // The memory is named after the path of the script, so another path starts with fresh counts.
    // With 3 photos remembered, the pictures go on at number 4.
    explicit Host(const QString &maker)
        : maker_(maker), script_(qEnvironmentVariable("BOOTH_CAMERA_SCRIPT")),
          memory_(maker + QString::number(qChecksum(script_.toUtf8()))),
          faults_(readFakeSdkScript(readScript(script_))),
          camera_(qEnvironmentVariable("BOOTH_CAMERA_PHOTOS"), int(memory_.value("photos")) + 1,
                  readFakeEosLight(qEnvironmentVariable("BOOTH_CAMERA_LIGHT", "0,5200"))) {}

    void serve(const QJsonObject &request) {
        const int id = request["id"].toInt();
        const QString command = request["cmd"].toString();
        const auto fault = nextFault(command);
        const auto is = [&](FakeSdkFault::Action action) { return fault && fault->action == action; };
        // A delay replaces the usual time and isn't added to it.
        QThread::msleep(ulong(is(FakeSdkFault::Delay) ? fault->value : usualTime(command)));
        // Blocks the whole process, so later requests stay unread as well until it is killed.
        if (is(FakeSdkFault::Silent))
            for (;;)
                ::pause();
        if (is(FakeSdkFault::Die)) ::abort();
        if (is(FakeSdkFault::Banner)) std::puts("Camera SDK ready");
        while (is(FakeSdkFault::Endless))
            std::fputs("and so on ", stdout);
        // Before obey(), so that the very command that pulls the cable already finds the camera
        // gone.
        if (is(FakeSdkFault::Unplug)) unplug(fault->value);
        if (is(FakeSdkFault::Old)) say({{"id", id - 1}, {"ok", true}, {"result", QJsonObject{{"jpeg", "/9j/"}}}});

        QJsonObject answer{{"id", id}, {"ok", true}};
        try {
            // Thrown inside the try, so it becomes an ordinary answer with "ok" false, and obey()
            // isn't reached.
            if (is(FakeSdkFault::Refuse)) refuse("the camera is busy");
            QJsonObject result = obey(command, request);
            if (is(FakeSdkFault::Half))
                result["jpeg"] = result["jpeg"].toString().chopped(result["jpeg"].toString().size() / 8 * 4);
            answer["result"] = result;
        } catch (const std::runtime_error &error) {
            answer = {{"id", id}, {"ok", false}, {"error", error.what()}};
        }
        say(answer);
    }

private:
    static int usualTime(const QString &command) {
        static const QMap<QString, int> times{{"discover", 50}, {"open", 100}, {"prepare", 100}, {"capture", 200}};
        // A command that isn't listed takes 0 ms.
        return times.value(command);
    }

    static void say(const QJsonObject &answer) {
        const QByteArray line = QJsonDocument(answer).toJson(QJsonDocument::Compact) + '\n';
        std::fwrite(line.constData(), 1, size_t(line.size()), stdout);
        // Output to a pipe is buffered in blocks; without the flush the answer would stay here
        // while the other side waits for it.
        std::fflush(stdout);
    }

    // Only commands that the script names are counted, and all faults of a command share its
    // count. The first one whose range fits wins.
    std::optional<FakeSdkFault> nextFault(const QString &command) {
        const auto isMeant = [&](const FakeSdkFault &fault) { return fault.step == command; };
        if (std::ranges::none_of(faults_, isMeant)) return {};
        const qint64 before = memory_.value(command);
        // Written before the fault acts, so a crash counts too. With "frame skip 30 die" the 31st
        // frame finds 30 and dies; after the restart the next finds 31 and goes well.
        memory_.set(command, before + 1);
        for (const FakeSdkFault &fault : faults_)
            if (isMeant(fault) && before >= fault.skip && before < fault.skip + fault.times) return fault;
        return {};
    }

    void unplug(int ms) {
        // Far beyond the present time in milliseconds, yet still exact as a double, which is how
        // value() reads it.
        constexpr qint64 never = 1LL << 50;
        memory_.set("unplugged until", ms ? QDateTime::currentMSecsSinceEpoch() + ms : never);
    }
    bool isPlugged() const { return QDateTime::currentMSecsSinceEpoch() >= memory_.value("unplugged until"); }

    QJsonObject obey(const QString &command, const QJsonObject &request) {
        if (command == "discover") return discover();
        if (!knowsCameras_) refuse("nobody has looked for cameras");
        // The first request while the cable is out closes the camera, so it must be opened again
        // once the cable is back.
        if (!isPlugged()) close();
        if (!isPlugged()) refuse("the camera is gone");
        if (command == "open") {
            if (open_) refuse("a camera is open already");
            // A missing device number reads as -1 and is refused like one that is too high.
            if (request["device"].toInt(-1) < 0 || request["device"].toInt() >= count()) refuse("no such camera");
            open_ = true;
            return {};
        }
        if (!open_) refuse("no camera is open");
        if (command == "close") return close();
        if (command == "prepare") return {};
        if (command == "capture") return capture();
        // Goes on to the next line: starting the preview already answers with a frame.
        if (command == "startPreview") previews_ = true;
        if (command == "startPreview" || command == "frame") return frame();
        if (command == "parameters") return {{"parameters", camera_.parameters()}};
        if (command == "setParameter")
            return camera_.setParameter(request["name"].toString(), request["value"].toInt());
        refuse("unknown command");
    }

    int count() const {
        return qEnvironmentVariableIsSet("BOOTH_CAMERA_COUNT") ? qEnvironmentVariableIntValue("BOOTH_CAMERA_COUNT") : 1;
    }

    QJsonObject discover() {
        static const QMap<QString, QString> models{{"sony", "ILCE-7M4"}, {"nikon", "Z 6_2"}, {"fujifilm", "X-T5"}};
        knowsCameras_ = true;
        QJsonArray devices;
        // While the cable is out the list is empty, but the search still counts as done.
        for (int number = 0; number < count() && isPlugged(); ++number)
            devices << QJsonObject{{"id", number}, {"model", models.value(maker_) + " 模拟"}, {"available", true}};
        return {{"devices", devices}};
    }

    QJsonObject close() {
        open_ = previews_ = false;
        return {};
    }

    QJsonObject capture() {
        // A photo ends live view; frames are refused until startPreview comes again.
        previews_ = false;
        memory_.set("photos", memory_.value("photos") + 1);
        return {{"jpeg", QString::fromLatin1(camera_.shoot().toBase64())}};
    }

    QJsonObject frame() {
        if (!previews_) refuse("live view is off");
        return {{"jpeg", QString::fromLatin1(camera_.liveFrame().toBase64())}};
    }

    const QString maker_, script_;
    FakeSdkMemory memory_;
    const QList<FakeSdkFault> faults_;
    FakeSdkCamera camera_;
    bool knowsCameras_ = false, open_ = false, previews_ = false;
};

} // namespace

int main(int argc, char **argv) try {
    const QCoreApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    if (arguments.value(1) != "--sdk" || !QFileInfo::exists(arguments.value(2))) refuse("--sdk FILE");
    // The maker is the second piece of the program's own name: "fake_sony_host" would give "sony".
    Host host(QFileInfo(arguments[0]).fileName().section('_', 1, 1));
    for (std::string line; std::getline(std::cin, line);)
        host.serve(QJsonDocument::fromJson(QByteArray::fromStdString(line)).object());
    return 0;
} catch (const std::exception &error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 2;
}
