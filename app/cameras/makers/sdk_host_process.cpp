/*
 * Runs the host as a child process and exchanges JSON with it, one object per line, over its
 * standard input and output. request() queues each command for the single thread of thread_, where
 * send() starts or reuses the Run, writes the line and waits for the answer with the same id. run_
 * and its QProcess are used in that thread only, which also keeps requests in order. A reset
 * raises session_ before it queues the end of the program, so requests that are waiting or running
 * give up early and let it through.
 */
#include "cameras/makers/sdk_host_process.h"

#include "base/json.h"

#include <QProcess>
#include <QtConcurrent>
#include <csignal>
#include <fcntl.h>
#include <sys/prctl.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

// This is 64 MiB of text, and Base64 makes a picture a third longer than its bytes.
constexpr qsizetype longestLine = 64 << 20;

Problem unreadable(const QByteArray &line) {
    return Problem("相机SDK响应格式无效", "SDK_UNREADABLE", QString::fromUtf8(line.left(100)));
}

// Qt's reader of Base64 decides letter by letter, which takes five times as long for a photo. Empty: it is none.
QByteArray fromBase64(const QByteArray &text) {
    // A letter stands for 6 bits, so no valid value has bit 31. It survives the ORs into all, and
    // one test at the end finds a wrong letter anywhere in the text.
    static constexpr uint32_t wrong = 1u << 31;
    static const auto values = [] {
        std::array<uint32_t, 256> values;
        values.fill(wrong);
        uint32_t next = 0;
        for (const char letter : std::string_view("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"))
            values[uint8_t(letter)] = next++;
        return values;
    }();
    if (text.isEmpty() || text.size() % 4 != 0) return {};
    const int padding = text.endsWith("==") ? 2 : text.endsWith('=') ? 1 : 0;
    // The last four letters are decoded apart, with 'A', whose value is 0, for the padding: "TQ=="
    // is read as "TQAA", which gives three bytes, and chopping two leaves "M".
    const QByteArray last = text.last(4).chopped(padding) + QByteArray(padding, 'A');
    QByteArray bytes(text.size() / 4 * 3, Qt::Uninitialized);
    char *out = bytes.data();
    uint32_t all = 0;
    const auto add = [&](const char *four) {
        const auto value = [four](int place) { return values[uint8_t(four[place])]; };
        all |= value(0) | value(1) | value(2) | value(3);
        const uint32_t three = value(0) << 18 | value(1) << 12 | value(2) << 6 | value(3);
        *out++ = char(three >> 16);
        *out++ = char(three >> 8);
        *out++ = char(three);
    };
    const char *const end = text.constData() + text.size() - 4;
    for (const char *four = text.constData(); four < end; four += 4)
        add(four);
    add(last.constData());
    bytes.chop(padding);
    return all & wrong ? QByteArray() : bytes;
}

// Only whole pictures are any good: a library that fails half-way delivers half of them.
QByteArray wholePicture(const QByteArray &base64) {
    QByteArray jpeg = fromBase64(base64);
    // A JPEG begins with the marker FF D8 and ends with FF D9, which is missing when the data
    // breaks off.
    const bool isWhole = jpeg.size() >= 6 && jpeg.startsWith("\xFF\xD8") && jpeg.endsWith("\xFF\xD9");
    return isWhole ? jpeg : QByteArray();
}

// A photo is nearly all of its line, and reading JSON copies each text several times: so it is cut out before. One that
// is written with escapes stays.
QByteArray cutOutPicture(QByteArray &line) {
    constexpr QByteArrayView key = "\"jpeg\"";
    qsizetype start = line.indexOf(key);
    if (start < 0) return {};
    start += key.size();
    while (start < line.size() && (line[start] == ':' || line[start] == ' '))
        ++start;
    // Searches from behind the opening quote. If the line ends after the key, nothing is found,
    // and line[start] isn't read beyond the end.
    const qsizetype end = line.indexOf('"', start + 1);
    if (end < 0 || line[start] != '"') return {};
    const qsizetype length = end - ++start;
    // This shares the memory of the line, so the picture must be decoded before remove() changes
    // it.
    const auto text = QByteArray::fromRawData(line.constData() + start, length);
    if (text.contains('\\')) return {};
    QByteArray picture = wholePicture(text);
    // Only the text between the quotes goes. The empty string that stays keeps the line valid
    // JSON.
    line.remove(start, length);
    return picture;
}

} // namespace

// The program, from its start to its end.
class SdkHostProcess::Run {
public:
    explicit Run(const SdkHostProgram &program) {
        process_.setProgram(program.path);
        process_.setArguments(program.arguments);
        process_.setWorkingDirectory(program.folder);
        process_.setStandardErrorFile(QProcess::nullDevice());
        // Runs in the child between fork and exec, where little more than plain system calls is
        // allowed. The booth's process number is therefore taken beforehand.
        process_.setChildProcessModifier([booth = ::getpid()] {
            ::prctl(PR_SET_PDEATHSIG, SIGKILL); // an orphan would keep the camera
            // If the booth ended before prctl() took effect, no signal would come any more. The
            // child then has another parent and ends itself.
            if (::getppid() != booth) ::_exit(EXIT_FAILURE);
            ::fcntl(STDOUT_FILENO, F_SETPIPE_SZ, 1 << 20); // a photo needs fewer turns
        });
        QObject::connect(&process_, &QProcess::readChannelFinished, [this] { isClosed_ = true; });
        process_.start();
        if (!process_.waitForStarted()) throw Problem("相机SDK无法启动", "SDK_NOT_STARTED", process_.errorString());
    }
    // Takes up to about 3 s for a program that doesn't react: 1 s after terminate(), 2 s after
    // kill().
    ~Run() {
        if (process_.state() == QProcess::NotRunning) return;
        process_.terminate();
        if (process_.waitForFinished(1000)) return;
        process_.kill();
        process_.waitForFinished(2000);
    }

    // Closes the program's input and gives it 1 s to end by itself. The callers reset run_ next,
    // and the destructor ends what is still running.
    void endGently() {
        process_.closeWriteChannel();
        process_.waitForFinished(1000);
    }

    // It may have ended since the last request, or said what is no answer.
    bool isWell() {
        try {
            // Without an event loop in this thread, QProcess notices new output and the program's
            // end only in such a call. Zero means that it doesn't wait.
            process_.waitForReadyRead(0);
            while (auto line = takeLine())
                readAnswer(std::move(*line));
        } catch (const Problem &) {
            return false;
        }
        return process_.state() == QProcess::Running && !isClosed_;
    }

    void write(const QByteArray &line) { process_.write(line); }

    struct Told {
        QJsonObject fields;
        QByteArray picture = {}; // cut out of them
    };
    // What it answers to this request, once it does. Nothing: it has not yet.
    std::optional<Told> answerTo(int id) {
        while (auto line = takeLine()) {
            Told told = readAnswer(std::move(*line));
            if (json::integer(told.fields, u"id") == id) return told; // the others were asked for too long ago
        }
        // Comes after the lines, so an answer that was written just before the program ended still
        // counts.
        if (isClosed_ || process_.state() != QProcess::Running) throwEnd();
        // Returns after 50 ms at the latest, so send() can look at the reset and the time limit in
        // between.
        process_.waitForReadyRead(50);
        return {};
    }

private:
    static Told readAnswer(QByteArray line) {
        QByteArray picture = cutOutPicture(line);
        const auto answer = json::parseObject(line);
        // A missing id reads as -1, so a line without one counts as unreadable.
        if (!answer || json::integer(*answer, u"id", -1) < 0) throw unreadable(line);
        return {*answer, std::move(picture)};
    }

    std::optional<QByteArray> takeLine() {
        for (;;) {
            qsizetype end = buffer_.indexOf('\n', searched_);
            while (end < 0 && process_.bytesAvailable() > 0) {
                searched_ = buffer_.size();
                buffer_ += process_.readAllStandardOutput();
                if (buffer_.size() > longestLine) throw Problem("相机SDK响应超出大小限制", "SDK_UNREADABLE");
                end = buffer_.indexOf('\n', searched_);
            }
            // After a line is taken, the rest moves to the front of the buffer and has yet to be
            // searched, hence 0. Otherwise the next search starts behind what is there, and a long
            // photo isn't scanned anew with each piece.
            searched_ = end < 0 ? buffer_.size() : 0;
            if (end < 0) return {};
            QByteArray line = std::exchange(buffer_, buffer_.mid(end + 1)); // a copy of the short rest only
            line.truncate(end);
            if (!line.isEmpty()) return line;
        }
    }

    [[noreturn]] void throwEnd() {
        process_.waitForFinished(100); // the pipe closes a little earlier
        if (process_.state() == QProcess::Running) throw Problem("相机SDK输出通道已关闭", "SDK_ENDED");
        throw Problem(QString("相机SDK进程退出：%1").arg(process_.exitCode()), "SDK_ENDED");
    }

    QProcess process_;
    bool isClosed_ = false;
    QByteArray buffer_;
    qsizetype searched_ = 0; // so much of it has no end of a line
};

const QByteArray &SdkHostProcess::Answer::picture() const {
    if (jpeg.isEmpty()) throw Problem("SDK未返回完整JPEG照片", "NO_PHOTO");
    return jpeg;
}

SdkHostProcess::SdkHostProcess(SdkHostProgram program) : program_(std::move(program)) {
    thread_.setMaxThreadCount(1);
    // The thread must not expire while idle: Linux sends the death signal set by prctl() when the
    // thread that started the child ends, even if the booth runs on.
    thread_.setExpiryTimeout(-1);
}

SdkHostProcess::~SdkHostProcess() {
    // Makes a running request give up. Otherwise waitForDone() could last until that request's
    // time limit.
    ++session_;
    thread_.start([this] {
        if (run_) run_->endGently();
        run_.reset();
    });
    thread_.waitForDone();
}

template <class Work>
QCoro::Task<std::invoke_result_t<Work>> SdkHostProcess::inThread(Work work) {
    const auto result = QtConcurrent::run(&thread_, std::move(work));
    try {
        co_return co_await result;
    } catch (const QUnhandledException &wrapped) {
        std::rethrow_exception(wrapped.exception());
    }
}

QCoro::Task<SdkHostProcess::Answer> SdkHostProcess::request(QString command, QJsonObject parameters,
                                                            std::chrono::milliseconds limit, Start start) {
    if (limit <= 0ms) throw Problem("SDK超时必须大于零", notSent);
    // send() writes these two fields itself, and a second one of the same name would make the line
    // ambiguous.
    if (parameters.contains("id") || parameters.contains("cmd"))
        throw Problem("相机请求参数不能覆盖命令或请求编号", notSent);
    auto answering =
        inThread([this, request = Request{command, parameters, limit, start, session_}] { return send(request); });
    co_return co_await answering;
}

QCoro::Task<> SdkHostProcess::resetSession() {
    ++session_;
    auto ending = inThread([this] {
        if (run_) run_->endGently();
        run_.reset();
    });
    co_await ending;
}

SdkHostProcess::Answer SdkHostProcess::send(const Request &request) {
    const auto isReset = [&] { return request.session != session_; };
    const QString reset = "相机会话已手动重置";
    // Nothing has been written yet, so notSent holds, and capture() can allow another shot. A
    // reset after the line is written gets another code for that reason.
    if (isReset()) throw Problem(reset, notSent);
    if (run_ && !run_->isWell()) run_.reset();
    if (!run_ && request.start == Never) throw Problem("相机刚刚重新连接，请再试一次", notSent);
    if (!run_) run_ = std::make_unique<Run>(program_);

    const int id = ++requests_;
    // Without its opening brace, {"device":3} becomes the end of {"id":1,"cmd":"open","device":3}.
    // Of no parameters only the closing brace is left, and the comma is omitted.
    const QByteArray parameters = json::compact(request.parameters).mid(1);
    run_->write("{\"id\":" + QByteArray::number(id) + ",\"cmd\":\"" + request.command.toUtf8() + '"' +
                (request.parameters.isEmpty() ? "" : ",") + parameters + '\n');
    std::optional<Run::Told> answer;
    try {
        const QDeadlineTimer deadline(request.limit);
        while (!(answer = run_->answerTo(id))) {
            if (isReset()) throw Problem(reset, "SDK_RESET");
            if (deadline.hasExpired())
                throw async::TimedOut("相机SDK操作超时：" + request.command + "；未重发拍摄命令");
        }
    } catch (const Problem &) {
        // The program is in an unknown state, so it is ended, and the next "discover" starts a new
        // one.
        if (!isReset()) run_.reset(); // a reset ends it more gently
        throw;
    }
    const QJsonObject &told = answer->fields;
    // Outside the try block, so a refusal leaves the program running.
    if (!json::flag(told, u"ok")) throw Problem(json::text(told, u"error", "相机SDK操作失败"), refused);
    Answer result{json::object(told, u"result"), answer->picture};
    // Empty when the picture was cut out before. Only one written with escapes still has its text
    // here, which JSON has resolved by now.
    const QString left = result.result.take("jpeg").toString();
    if (!left.isEmpty()) result.jpeg = wholePicture(left.toLatin1());
    return result;
}
