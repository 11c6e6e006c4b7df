// Drives Canon cameras for the program that started it: a command a line on standard input, an answer a line on
// standard output, and behind some answers the bytes of a picture.
#include "camera_sdk_helper/shutterlink.h"

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <future>
#include <iostream>
#include <memory>
#include <string>
#include <thread>
#include <unistd.h>
#include <vector>

using namespace std::chrono_literals;

namespace {

using Words = std::vector<std::string>; // the command is the first
using Clock = std::chrono::steady_clock;

// An answer: the line, and behind it `size` bytes when `bytes` is set. The pointer owns the
// picture, and its deleter gives it back to the bridge when the last copy of the reply is gone.
struct Reply {
    std::string line;
    std::shared_ptr<const uint8_t> bytes = nullptr;
    int32_t size = 0;
};

Reply ok(const std::string &text = "") { return {text.empty() ? "OK" : "OK " + text}; }

// An answer is one line, so a line break inside the text would look like the start of the next
// answer. A text of "a", a line break and "b" goes out as "ERR a b".
Reply error(std::string text) {
    for (char &letter : text)
        if (letter == '\r' || letter == '\n') letter = ' ';
    return {"ERR " + text};
}
Reply last_error() { return error(bridge_get_last_error()); }
Reply result(int32_t status) { return status == 0 ? ok() : last_error(); }

// Takes the record over without copying its bytes: the deleter keeps the whole record, since
// `release` wants the struct and not the bare pointer. The count in the line tells the reader how
// many bytes follow, as in "IMAGE 5" before five bytes.
template <class Record>
Reply picture(const char *tag, Record record, void (*release)(Record *)) {
    return {std::string(tag) + " " + std::to_string(record.size),
            {record.data, [record, release](const uint8_t *) mutable { release(&record); }},
            record.size};
}

int32_t index_of(const Words &words) { return int32_t(std::strtol(words[1].c_str(), nullptr, 10)); }

// Tells on standard error how long something took.
class Timed {
public:
    explicit Timed(const char *what) : what_(what) {}
    ~Timed() {
        const auto time = std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - start_);
        std::fprintf(stderr, "[PERF] %s: %lld ms\n", what_, static_cast<long long>(time.count()));
    }

private:
    const char *const what_;
    const Clock::time_point start_ = Clock::now();
};

std::string json_text(const char *text) {
    std::string json = "\"";
    for (; text && *text; ++text) {
        // Unsigned, or the bytes of UTF-8 from 0x80 up could count as negative and be escaped as
        // control characters; this way they pass unchanged.
        const auto letter = static_cast<unsigned char>(*text);
        char escaped[8];
        if (letter == '\t')
            json += "\\t";
        else if (letter == '\n')
            json += "\\n";
        else if (letter == '\r')
            json += "\\r";
        else if (letter == '"' || letter == '\\')
            (json += '\\') += *text;
        else if (letter < 0x20)
            std::snprintf(escaped, sizeof escaped, "\\u%04x", letter), json += escaped;
        else
            json += *text;
    }
    return json + "\"";
}

std::string json_of(const CameraInfoFFI &camera) {
    return "{\"index\":" + std::to_string(camera.index) + ",\"portType\":" + std::to_string(camera.portType) +
           ",\"batteryLevel\":" + std::to_string(camera.batteryLevel) + ",\"model\":" + json_text(camera.model) +
           ",\"serial\":" + json_text(camera.serial) + ",\"firmware\":" + json_text(camera.firmware) +
           ",\"storageFreeMB\":" + std::to_string(camera.storageFreeMB) +
           ",\"storageTotalMB\":" + std::to_string(camera.storageTotalMB) + "}";
}

// Sets `json` whatever the status is; no cameras give "[]", which detect() takes for not found
// yet.
int32_t list_as_json(std::string &json) {
    CameraInfoFFI *cameras = nullptr;
    int32_t count = 0;
    const int32_t status = bridge_list_cameras(&cameras, &count);
    json = "[";
    for (int32_t i = 0; i < count; ++i)
        json += (i ? "," : "") + json_of(cameras[i]);
    json += "]";
    bridge_free_cameras(cameras, count);
    return status;
}

Reply list(const Words &) {
    std::string json;
    return list_as_json(json) == 0 ? ok(json) : last_error();
}

// A camera that was just plugged in, or that another program had, needs a moment. Ends all sessions.
Reply detect(const Words &) {
    const Timed timed("detect: total (including wait)");
    std::this_thread::sleep_for(800ms);
    // Only the first round, known by its 20ms, shuts the SDK down and initialises it; the others
    // wait and list again. A search that finds nothing waits 800 + 20 + 500 + 700 = 2020 ms plus
    // the calls themselves, which has to stay below the 10 s in the table.
    for (const auto wait : {20ms, 500ms, 700ms}) {
        if (wait == 20ms) bridge_edsdk_shutdown();
        std::this_thread::sleep_for(wait);
        if (wait == 20ms) {
            const int32_t status = bridge_edsdk_init();
            if (status != 0 && status != 2) {
                std::fprintf(stderr, "[PERF] detect: init failed r=%d\n", status);
                continue;
            }
        }
        std::string json;
        if (list_as_json(json) == 0 && json != "[]") return ok(json);
    }
    return error("detect 未找到相机（USB 可能处于不一致状态，请重新插拔）");
}

Reply open(const Words &words) {
    const Timed timed("open: bridge_open_session");
    return result(bridge_open_session(index_of(words)));
}

Reply start_live_view(const Words &words) {
    const Timed timed("lvstart: bridge_start_liveview");
    return result(bridge_start_liveview(index_of(words)));
}

// Looks for pieces of the error text, so a new wording in the bridge can change what is tried
// again. Both spellings of 0x80 are needed: "0x00000080" doesn't contain "0x80".
bool passes_by_itself(const std::string &problem) {
    for (const char *part : {"0x0000A102", "0x41218", "0x00000080", "0x80", "EvfImage", "Transfer", "DeviceBusy"})
        if (problem.find(part) != std::string::npos) return true;
    return false;
}

// Asks up to ten times with 5 ms after each try, so it waits 50 ms at most besides the calls. A
// problem that doesn't pass by itself ends this at once. Otherwise the tenth status decides: 0
// without data is an ordinary "OK NOFRAME", another number an error.
Reply frame(const Words &words) {
    int32_t status = 0;
    for (int attempt = 0; attempt < 10; ++attempt) {
        EvfFrame frame{};
        status = bridge_download_evf_frame(index_of(words), &frame);
        if (status == 0 && frame.data) return picture("FRAME", frame, bridge_free_evf_frame);
        if (status != 0 && !passes_by_itself(bridge_get_last_error())) return last_error();
        std::this_thread::sleep_for(5ms);
    }
    return status == 0 ? ok("NOFRAME") : last_error();
}

Reply capture(const Words &words) {
    CapturedImage image{};
    if (bridge_take_picture(index_of(words)) != 0) return last_error();
    if (bridge_download_image(index_of(words), &image) != 0) return last_error();
    return picture("IMAGE", image, bridge_free_image);
}

Reply set_property(const Words &words) {
    // Base 0 takes decimal and hexadecimal alike: "1026" and "0x402" name the same property. The
    // way over 64 and then 32 unsigned bits lets "-1" and "0xFFFFFFFF" both arrive as the value
    // -1.
    const auto number = [](const std::string &text) { return uint32_t(std::strtoll(text.c_str(), nullptr, 0)); };
    return result(bridge_set_property(index_of(words), number(words[2]), int32_t(number(words[3]))));
}

Reply status(const Words &words) {
    static constexpr std::pair<const char *, uint32_t> rows[] = {
        {"SaveTo", 0x0B},       {"CurrentStorage", 0x0C}, {"CurrentFolder", 0x0D},
        {"AEMode", 0x400},      {"DriveMode", 0x401},     {"AvailableShots", 0x40A},
        {"BatteryLevel", 0x08}, {"ImageQuality", 0x100},  {"BatteryQuality", 0x10}};
    std::string json;
    for (const auto &[key, property] : rows) {
        int32_t value = -999;
        const bool is_known = bridge_get_property(index_of(words), property, &value) == 0;
        json +=
            std::string(json.empty() ? "{" : ",") + "\"" + key + "\":" + (is_known ? std::to_string(value) : "null");
    }
    return ok(json + "}");
}

// `words` counts the command itself and is a minimum: "setprop 0 0x402 72" has the four that
// set_property() relies on, and further words are ignored. `too_late` spells out its limit by
// hand, so the two have to change together.
struct Command {
    const char *name;
    size_t words;
    Reply (*run)(const Words &);
    std::chrono::seconds limit = 30s;
    const char *too_late = "timeout: SDK 超过 30s 未响应";
};
// lasterr sends its text through error() to lose the line breaks, then drops the four characters
// "ERR " again.
constexpr Command commands[] = {
    {"detect", 1, detect, 10s, "detect_timeout: EDSDK init 超过 10s 未完成（请重新插拔相机 USB）"},
    {"init", 1, [](const Words &) { return result(bridge_edsdk_init()); }},
    {"list", 1, list},
    {"open", 2, open, 15s, "open_timeout: EdsOpenSession 超过 15s 未完成（USB 状态不一致，请重新插拔相机 USB）"},
    {"close", 2, [](const Words &words) { return bridge_close_session(index_of(words)), ok(); }, 3s,
     "close_timeout: EdsCloseSession 超过 3s 未完成（会话已坏）"},
    {"configure", 2, [](const Words &words) { return result(bridge_configure_capture(index_of(words), 3)); }, 15s,
     "configure_timeout: bridge_configure_capture 超过 15s 未完成"},
    {"lvstart", 2, start_live_view},
    {"lvstop", 2, [](const Words &words) { return bridge_stop_liveview(index_of(words)), ok(); }},
    {"frame", 2, frame},
    {"capture", 2, capture, 30s, "capture_timeout: 拍摄+下载超过 30s 未完成"},
    {"shoot", 2, [](const Words &words) { return result(bridge_take_picture(index_of(words))); }},
    {"setprop", 4, set_property},
    {"stat", 2, status},
    {"lasterr", 1, [](const Words &) { return ok(error(bridge_get_last_error()).line.substr(4)); }},
};

int controller; // standard output, which the SDK doesn't get

void send(const void *bytes, size_t size) {
    for (const char *next = static_cast<const char *>(bytes); size > 0;) {
        const ssize_t written = write(controller, next, size);
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) return; // nobody reads any more: standard input will end as well
        next += written;
        size -= size_t(written);
    }
}

// Called from the main thread only, as the threads that run() starts just fill a promise. So
// nothing can come between a line and its bytes.
void send(const Reply &reply) {
    const std::string line = reply.line + "\n";
    send(line.data(), line.size());
    if (reply.bytes) send(reply.bytes.get(), size_t(reply.size));
}

// A call of the SDK may never return, and may keep an ordinary exit from ending. Then the controller starts anew.
Reply run(const Command &command, const Words &words) {
    // Shared, because the thread may still be inside set_value() when this function has its reply
    // and returns. The thread has its own copies of the command and the words for the same reason.
    const auto answer = std::make_shared<std::promise<Reply>>();
    std::future<Reply> reply = answer->get_future();
    std::thread([=] { answer->set_value(command.run(words)); }).detach();
    if (reply.wait_for(command.limit) == std::future_status::ready) return reply.get();
    std::fprintf(stderr, "[PERF] %s 超时 %llds，进程退出让上层重建\n", command.name,
                 static_cast<long long>(command.limit.count()));
    send(error(command.too_late));
    _exit(2);
}

Words split(const std::string &line) {
    Words words;
    // In "open 0" the second word starts at 5 and has no blank behind it, so std::min puts its end
    // at the line's size, 6. Several blanks in a row count as one.
    for (size_t start = 0; (start = line.find_first_not_of(" \t", start)) != std::string::npos;) {
        const size_t end = std::min(line.find_first_of(" \t", start), line.size());
        words.push_back(line.substr(start, end - start));
        start = end;
    }
    return words;
}

} // namespace

int main() {
    // Otherwise a write to a controller that has gone would kill the process before the SDK is
    // shut down. Now write() fails and send() gives up.
    std::signal(SIGPIPE, SIG_IGN);
    // The order matters: the real standard output is kept under a new number first, then the old
    // number is pointed at standard error. What a library prints lands there and isn't mistaken
    // for an answer.
    controller = dup(STDOUT_FILENO);
    dup2(STDERR_FILENO, STDOUT_FILENO);
    send({"READY shutterhost"});

    bool told_to_quit = false;
    for (std::string line; !told_to_quit && std::getline(std::cin, line);) {
        if (line.ends_with('\r')) line.pop_back();
        const Words words = split(line);
        if (words.empty()) continue;
        told_to_quit = words[0] == "quit" || words[0] == "exit";
        if (told_to_quit) break;
        // A known command with too few words isn't found either: "open" alone gets "ERR unknown
        // command: open".
        const auto command = std::ranges::find_if(
            commands, [&words](const Command &known) { return known.name == words[0] && known.words <= words.size(); });
        send(command == std::end(commands) ? error("unknown command: " + words[0]) : run(*command, words));
    }
    bridge_edsdk_shutdown();
    if (told_to_quit) send({"BYE"});
    _exit(0);
}
