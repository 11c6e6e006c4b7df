/*
 * Runs a web server on libmicrohttpd that accepts its connections in a thread of its own. letIn()
 * polls the doors, enters a new line in the guest list and hands it to the library, which calls
 * answer() as a request comes in. There the handler's WebAnswer, or that of an upload, becomes a
 * library response from memory, a stream or a file. answer(), answered() and connectionChanged()
 * tell the guest list when a line is busy, idle or gone. Shutting down depends on order: stop
 * accepting, empty the list, then stop the daemon.
 */
#include "platform/http_server/http_server.h"

#include "base/problem.h"
#include "platform/http_server/byte_range.h"
#include "platform/http_server/guest_list.h"

#include <QFile>
#include <arpa/inet.h>
#include <fcntl.h>
#include <microhttpd.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>
#include <zlib.h>

using namespace std::chrono_literals;

namespace {

constexpr auto idlePatience = 20s;
constexpr unsigned stalledPatience = 60; // seconds without a byte going out
constexpr int firstOwnHandle = 1024;     // below it the booth finds its own, however many strangers come
constexpr size_t pieceSize = 256 << 10;  // of a stream
constexpr size_t stackSize = 256 << 10;  // of a guest's thread: larger ones take much longer to start
constexpr int lower = 10;

// Each guest needs a socket and mostly a file, and the booth must never find that there are none left.
size_t placesFor(size_t mostGuests) {
    rlimit handles{};
    ::getrlimit(RLIMIT_NOFILE, &handles);
    // For 1800 guests that is 1024 + 5400 = 6424 handles. If the hard limit is 4096, (4096 - 1024)
    // / 3 leaves 1024 places; if it is 1024 nothing is left, and the floor of 50 holds, unless
    // fewer were asked for.
    const rlim_t wanted = firstOwnHandle + 3 * mostGuests;
    if (handles.rlim_cur < wanted) {
        handles.rlim_cur = std::min(handles.rlim_max, wanted);
        ::setrlimit(RLIMIT_NOFILE, &handles);
    }
    const rlim_t ours = handles.rlim_cur - std::min<rlim_t>(handles.rlim_cur, firstOwnHandle);
    return std::min(mostGuests, std::max<size_t>(ours / 3, 50));
}

// Gives a handle a new number from 1024 up and closes the old one; if that fails, the old number
// stays in use. A negative handle passes through without a system call, so errno still tells the
// caller what went wrong before.
int moveUp(int handle) {
    const int moved = handle < 0 ? -1 : ::fcntl(handle, F_DUPFD_CLOEXEC, firstOwnHandle);
    if (moved < 0) return handle;
    ::close(handle);
    return moved;
}

int openDoor(const HttpServer::Door &door) {
    // Accepting must not block: letIn() goes on taking guests until accept4 finds none.
    const int line = ::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    const int yes = 1;
    ::setsockopt(line, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes); // lines of the last run may still be closing
    sockaddr_in place{};
    place.sin_family = AF_INET;
    place.sin_port = htons(door.port);
    place.sin_addr.s_addr = htonl(door.isLocal ? INADDR_LOOPBACK : INADDR_ANY);
    if (::bind(line, reinterpret_cast<sockaddr *>(&place), sizeof place) == 0 && ::listen(line, 1024) == 0) return line;
    const QString reason = QString::fromLocal8Bit(::strerror(errno));
    ::close(line);
    throw Problem(QStringLiteral("端口 %1 无法使用").arg(door.port), HttpServer::notOpened, reason);
}

int lineOf(MHD_Connection *connection) {
    return MHD_get_connection_info(connection, MHD_CONNECTION_INFO_CONNECTION_FD)->connect_fd;
}

QByteArray headerOf(MHD_Connection *connection, const char *name) {
    return MHD_lookup_connection_value(connection, MHD_HEADER_KIND, name);
}

bool hasBody(MHD_Connection *connection) {
    const QByteArray length = headerOf(connection, "Content-Length");
    return (!length.isEmpty() && length != "0") || !headerOf(connection, "Transfer-Encoding").isEmpty();
}

qint64 bodySize(MHD_Connection *connection) {
    bool isNumber = false;
    const qint64 size = headerOf(connection, "Content-Length").toLongLong(&isNumber);
    return isNumber ? size : hasBody(connection) ? -1 : 0;
}

WebRequest requestOf(MHD_Connection *connection, const char *path, const char *method, const GuestList::Guest &guest) {
    WebRequest request{path, guest.address, guest.door, method};
    // Names and values come still encoded, since startDaemon() turns the library's decoding off.
    // Of a name that comes twice the later value stays.
    const auto add = [](void *query, MHD_ValueKind, const char *name, const char *value) {
        static_cast<QHash<QByteArray, QByteArray> *>(query)->insert(QByteArray::fromPercentEncoding(name),
                                                                    QByteArray::fromPercentEncoding(value));
        return MHD_YES;
    };
    MHD_get_connection_values(connection, MHD_GET_ARGUMENT_KIND, add, &request.query);
    request.token = headerOf(connection, "X-Photographer-Token");
    request.bodySize = bodySize(connection);
    return request;
}

// "br, gzip;q=0" is a refusal: the weight after "gzip;q=" must be above 0. Nothing but gzip by
// name counts, so "*" alone gets the unpacked body.
bool takesGzip(MHD_Connection *connection) {
    for (const QByteArray &form : headerOf(connection, "Accept-Encoding").toLower().replace(' ', "").split(','))
        if (form == "gzip" || (form.startsWith("gzip;q=") && form.mid(7).toDouble() > 0)) return true;
    return false;
}

MHD_Response *emptyResponse() { return MHD_create_response_from_buffer(0, nullptr, MHD_RESPMEM_PERSISTENT); }

// Copied, because the library sends the body after answer() has returned and its WebAnswer is
// gone.
MHD_Response *responseOf(const QByteArray &body) {
    return MHD_create_response_from_buffer(size_t(body.size()), const_cast<char *>(body.constData()),
                                           MHD_RESPMEM_MUST_COPY);
}

// The function is copied to the heap and lives until the response is released, which calls `end`.
// A read of 0 bytes counts as a failure too: to the library 0 means that nothing is there yet, and
// it would ask again.
MHD_Response *responseOf(const std::function<qint64(char *, qint64)> &stream, qint64 size) {
    const auto read = [](void *stream, uint64_t, char *place, size_t room) -> ssize_t {
        const qint64 bytes = (*static_cast<std::function<qint64(char *, qint64)> *>(stream))(place, qint64(room));
        return bytes > 0 ? ssize_t(bytes) : ssize_t(MHD_CONTENT_READER_END_WITH_ERROR);
    };
    const auto end = [](void *stream) { delete static_cast<std::function<qint64(char *, qint64)> *>(stream); };
    return MHD_create_response_from_callback(uint64_t(size), pieceSize, read,
                                             new std::function<qint64(char *, qint64)>(stream), end);
}

// The status changes with what is found and asked for.
MHD_Response *responseOf(const QString &path, MHD_Connection *connection, int &status) {
    struct stat facts {};
    const int file = openForGuest(path, facts);
    if (file < 0) {
        status = MHD_HTTP_NOT_FOUND;
        return emptyResponse();
    }
    // Phones go on with a long file after the line broke off, if it is still the same.
    const QByteArray state = "\"" + QByteArray::number(qint64(facts.st_size)) + "-" +
                             QByteArray::number(qint64(facts.st_mtim.tv_sec)) + "-" +
                             QByteArray::number(qint64(facts.st_mtim.tv_nsec)) + "\"";
    const QByteArray known = headerOf(connection, "If-Range");
    // If the file has changed since, the range is dropped and the whole file goes out, so that no
    // phone joins parts of two versions.
    const QByteArray wish = known.isEmpty() || known == state ? headerOf(connection, "Range") : QByteArray();
    const auto range = byteRange(wish, facts.st_size);
    // A range that covers the whole file, such as "bytes=0-9" of 10 bytes, counts as none and
    // leaves the status as it was.
    const bool isPart = range && range->size < facts.st_size;
    MHD_Response *const response =
        range && range->size > 0
            ? MHD_create_response_from_fd_at_offset64(uint64_t(range->size), file, uint64_t(range->from))
            : emptyResponse();
    // A response made from the handle owns and closes it. Where none was made, as for an empty
    // file or a range beyond the end, it must be closed here.
    if (!range || range->size == 0) ::close(file);
    MHD_add_response_header(response, "Accept-Ranges", "bytes");
    MHD_add_response_header(response, "ETag", state.constData());
    const QByteArray size = QByteArray::number(qint64(facts.st_size));
    if (!range) {
        status = MHD_HTTP_RANGE_NOT_SATISFIABLE;
        MHD_add_response_header(response, "Content-Range", ("bytes */" + size).constData());
    } else if (isPart) {
        status = MHD_HTTP_PARTIAL_CONTENT;
        const QByteArray part =
            QByteArray::number(range->from) + "-" + QByteArray::number(range->from + range->size - 1) + "/" + size;
        MHD_add_response_header(response, "Content-Range", ("bytes " + part).constData());
    }
    return response;
}

// Picks the first source that is set: file, then stream, then body. `Vary` goes out with either
// form of a packed body, so that a cache in between keeps the two apart.
MHD_Response *responseOf(const WebAnswer &answer, MHD_Connection *connection, int &status) {
    if (!answer.file.isEmpty()) return responseOf(answer.file, connection, status);
    if (answer.stream) return responseOf(answer.stream, answer.streamSize);
    if (answer.packed.isEmpty()) return responseOf(answer.body);
    const bool isPacked = takesGzip(connection);
    MHD_Response *const response = responseOf(isPacked ? answer.packed : answer.body);
    if (isPacked) MHD_add_response_header(response, "Content-Encoding", "gzip");
    MHD_add_response_header(response, "Vary", "Accept-Encoding");
    return response;
}

// While the body still comes in, which the library knows no answer to. What is on its way is read for a moment, or the
// phone would lose the answer with the line.
void answerAtOnce(int line, const WebAnswer &answer) {
    QByteArray text = "HTTP/1.1 " + QByteArray::number(answer.status) + " " +
                      MHD_get_reason_phrase_for(unsigned(answer.status)) +
                      "\r\nConnection: close\r\nContent-Length: " + QByteArray::number(answer.body.size()) + "\r\n";
    for (const auto &[name, value] : answer.headers)
        text += name + ": " + value + "\r\n";
    text += "\r\n" + answer.body;
    // The line doesn't block, so send() may take less than everything, and then the answer is
    // given up. MSG_NOSIGNAL makes a broken line an error instead of a SIGPIPE.
    if (::send(line, text.constData(), size_t(text.size()), MSG_NOSIGNAL) != text.size()) return;
    ::shutdown(line, SHUT_WR);
    // Closing a socket with unread bytes makes TCP reset the line, which can destroy an answer
    // still on its way. So the body is read and dropped for up to 2 seconds, less if the phone
    // closes or is silent for half a second.
    const auto end = std::chrono::steady_clock::now() + 2s;
    std::vector<char> rest(1 << 16);
    pollfd coming{line, POLLIN, 0};
    while (std::chrono::steady_clock::now() < end && ::poll(&coming, 1, 500) > 0)
        if (::recv(line, rest.data(), rest.size(), MSG_DONTWAIT) <= 0) break;
}

} // namespace

// Packs in one call: deflateBound() gives room for the worst case, so a single deflate() with
// Z_FINISH gets to the end, and the array is then cut to the bytes written. Adding 16 to the
// window bits makes zlib write a gzip head.
QByteArray gzip(const QByteArray &text) {
    z_stream packer{};
    constexpr int withGzipHead = 16 + MAX_WBITS;
    if (deflateInit2(&packer, Z_DEFAULT_COMPRESSION, Z_DEFLATED, withGzipHead, 8, Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::bad_alloc();
    QByteArray packed(qsizetype(deflateBound(&packer, uLong(text.size()))), Qt::Uninitialized);
    packer.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(text.constData()));
    packer.avail_in = uInt(text.size());
    packer.next_out = reinterpret_cast<Bytef *>(packed.data());
    packer.avail_out = uInt(packed.size());
    deflate(&packer, Z_FINISH);
    packed.truncate(qsizetype(packer.total_out));
    deflateEnd(&packer);
    return packed;
}

// The caller must close the handle it gets. O_NOFOLLOW refuses a link as the last part of the
// path, and O_NONBLOCK keeps a named pipe from holding the thread up in open(). Folders and pipes
// do open, and are sorted out by S_ISREG.
int openForGuest(const QString &path, struct stat &facts) {
    const int file =
        moveUp(::open(QFile::encodeName(path).constData(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
    if (file < 0 || (::fstat(file, &facts) == 0 && S_ISREG(facts.st_mode))) return file;
    ::close(file);
    return -1;
}

class HttpServer::Inside {
public:
    Inside(const QList<Door> &doors, Answering answer, Receiving receive, size_t mostGuests)
        : answer_(std::move(answer)), receive_(std::move(receive)), guests_(placesFor(mostGuests)) {
        try {
            for (const Door &door : doors)
                doors_.push_back(openDoor(door));
            startDaemon();
        } catch (...) {
            // The destructor doesn't run for an object whose constructor throws, so the doors
            // already open are closed here.
            closeDoors();
            throw;
        }
        wake_ = ::eventfd(0, EFD_CLOEXEC);
        // Started last, since the thread uses doors_, daemon_ and wake_ without a lock.
        letIn_ = std::thread([this] { letIn(); });
    }
    // With the accepting thread joined nobody new can enter, so cutAll() can wait for an empty
    // list. The daemon must still run then, because the guests are taken out of the list through
    // its calls to connectionChanged().
    ~Inside() {
        ::eventfd_write(wake_, 1);
        letIn_.join();
        ::close(wake_);
        closeDoors();
        guests_.cutAll(); // the library breaks down over a guest who sends nonsense while it stops
        MHD_stop_daemon(daemon_);
    }

    quint16 port(int door) const {
        sockaddr_in place{};
        socklen_t size = sizeof place;
        ::getsockname(doors_[size_t(door)], reinterpret_cast<sockaddr *>(&place), &size);
        return ntohs(place.sin_port);
    }

private:
    void closeDoors() {
        for (const int door : doors_)
            ::close(door);
    }

    // We let the guests in ourselves: the library would stop doing so when all places are taken, by whomever.
    void startDaemon() {
        // Gives back the length of the text without decoding it, so that a path keeps its "%2F"
        // apart from "/".
        const auto unchanged = [](void *, MHD_Connection *, char *path) { return ::strlen(path); };
        // The options are variadic arguments, which aren't converted to what the library reads:
        // the lambda needs its cast to a function pointer, limit and timeout must be unsigned, and
        // the stack size a size_t.
        daemon_ = MHD_start_daemon(
            MHD_USE_THREAD_PER_CONNECTION | MHD_USE_POLL_INTERNAL_THREAD | MHD_USE_NO_LISTEN_SOCKET | MHD_USE_ITC, 0,
            nullptr, nullptr, &Inside::answer, this, //
            MHD_OPTION_UNESCAPE_CALLBACK, static_cast<size_t (*)(void *, MHD_Connection *, char *)>(unchanged), nullptr,
            MHD_OPTION_NOTIFY_COMPLETED, &Inside::answered, this,              //
            MHD_OPTION_NOTIFY_CONNECTION, &Inside::connectionChanged, this,    //
            MHD_OPTION_CONNECTION_LIMIT, std::numeric_limits<unsigned>::max(), // at its own limit it locks itself up
            MHD_OPTION_CONNECTION_TIMEOUT, stalledPatience, MHD_OPTION_THREAD_STACK_SIZE, stackSize, MHD_OPTION_END);
        if (!daemon_) throw Problem("网页服务无法启动", notOpened);
    }

    void letIn() {
        std::ignore = ::nice(lower); // this thread and all that it starts: one for each guest
        std::vector<pollfd> lines{{wake_, POLLIN, 0}};
        for (const int door : doors_)
            lines.push_back({door, POLLIN, 0});
        auto lastLook = std::chrono::steady_clock::now();
        while (lines[0].revents == 0) {
            for (size_t door = 0; door < doors_.size(); ++door)
                while (lines[door + 1].revents != 0 && letInBy(int(door))) {
                }
            const auto now = std::chrono::steady_clock::now();
            if (now - lastLook > 1s) {
                guests_.cutIdle(idlePatience);
                lastLook = now;
            }
            ::poll(lines.data(), lines.size(), 1000);
        }
    }

    // False if nobody else stands there.
    bool letInBy(int door) {
        sockaddr_in place{};
        socklen_t size = sizeof place;
        const int line = moveUp(
            ::accept4(doors_[size_t(door)], reinterpret_cast<sockaddr *>(&place), &size, SOCK_NONBLOCK | SOCK_CLOEXEC));
        if (line < 0) {
            // poll() would report the door again at once, so without the pause this thread would
            // spin until a handle is free.
            if (errno == EMFILE || errno == ENFILE) std::this_thread::sleep_for(50ms); // they stay at the door
            return false;
        }
        char address[INET_ADDRSTRLEN] = "";
        ::inet_ntop(AF_INET, &place.sin_addr, address, sizeof address);
        // Entered before the library gets the line, because ask() or leave() may be called for it
        // right away.
        if (!guests_.enter(line, {door, address})) {
            ::close(line);
            return true;
        }
        if (MHD_add_connection(daemon_, line, reinterpret_cast<sockaddr *>(&place), size) != MHD_YES)
            guests_.leave(line);
        return true;
    }

    static void connectionChanged(void *self, MHD_Connection *connection, void **,
                                  MHD_ConnectionNotificationCode what) {
        if (what == MHD_CONNECTION_NOTIFY_CLOSED) static_cast<Inside *>(self)->guests_.leave(lineOf(connection));
    }

    // From a request's head to its answer.
    struct Visit {
        std::unique_ptr<WebUpload> upload;
    };

    // Runs when a request is over, whether answered or broken off, and so also frees an upload
    // that never got its last piece. From here the line counts as idle again.
    static void answered(void *self, MHD_Connection *connection, void **visit, MHD_RequestTerminationCode) {
        delete static_cast<Visit *>(*visit);
        static_cast<Inside *>(self)->guests_.wait(lineOf(connection));
    }

    // Called when the request's head is there, with each piece of a body that is received, and again when all of it is
    // there. Who answers the first call leaves the body unread, and the line is closed after the answer.
    static MHD_Result answer(void *self, MHD_Connection *connection, const char *path, const char *method, const char *,
                             const char *bytes, size_t *size, void **seen) {
        Inside &inside = *static_cast<Inside *>(self);
        // The library keeps one pointer per request, null at the first call. The Visit put there
        // carries the upload from call to call until answered() deletes it.
        const bool isFirst = !*seen;
        if (isFirst) *seen = new Visit;
        Visit &visit = *static_cast<Visit *>(*seen);
        // Without a body the answer waits for the second call: one queued at the first would close
        // the line, and the phone could not use it again.
        if (isFirst && !hasBody(connection)) return MHD_YES;
        // Setting *size to 0 tells the library that the whole piece was used. A refusal in the
        // middle of a body can't be queued as a response, so it is written to the line directly.
        if (visit.upload && *size > 0) {
            visit.upload->take(bytes, qint64(std::exchange(*size, 0)));
            if (!visit.upload->isRefused()) return MHD_YES;
            answerAtOnce(lineOf(connection), visit.upload->answer());
            return MHD_NO; // which ends the line
        }
        // Reached at the first call if there is a body, and at the last call otherwise or after an
        // upload. From ask() on cutIdle() spares the line, even while a long upload comes in.
        const WebRequest request = requestOf(connection, path, method, inside.guests_.ask(lineOf(connection)));
        if (isFirst && inside.receive_ && (visit.upload = inside.receive_(request))) return MHD_YES;
        const WebAnswer answer = visit.upload ? visit.upload->answer() : inside.answer_(request);
        int status = answer.status;
        MHD_Response *const response = responseOf(answer, connection, status);
        for (const auto &[name, value] : answer.headers)
            MHD_add_response_header(response, name.constData(), value.constData());
        const MHD_Result isQueued = MHD_queue_response(connection, unsigned(status), response);
        // Gives up this function's share; a queued response lives on until the library is done
        // with it.
        MHD_destroy_response(response);
        return isQueued;
    }

    const Answering answer_;
    const Receiving receive_;
    GuestList guests_;
    std::vector<int> doors_;
    MHD_Daemon *daemon_ = nullptr;
    int wake_ = -1;
    std::thread letIn_;
};

HttpServer::HttpServer(const QList<Door> &doors, Answering answer, Receiving receive, size_t mostGuests)
    : inside_(std::make_unique<Inside>(doors, std::move(answer), std::move(receive), mostGuests)) {}

HttpServer::~HttpServer() = default;

quint16 HttpServer::port(int door) const { return inside_->port(door); }
