/*
 * Runs HTTP calls in three lanes, each with a thread and connections of its own, so that a slow
 * transfer doesn't hold up short calls. The public methods differ in the lane they choose and in
 * what they do with the pieces of the body. Lane::run posts the request into its thread, where
 * start() makes the reply and an HttpExchange follows it to the end and settles the promise that
 * the caller awaits. Callbacks for progress and lines are posted back to the thread of the
 * HttpClient.
 */
#include "platform/http_client/http_client.h"

#include "base/files.h"
#include "base/worker.h"
#include "platform/http_client/http_exchange.h"

#include <QElapsedTimer>
#include <QFile>
#include <QNetworkAccessManager>
#include <QNetworkProxy>
#include <QSslConfiguration>
#include <QThread>
#include <unistd.h>

using namespace std::chrono_literals;

// A body that can be read only once. Qt sends a request anew when the connection breaks before the answer, but not
// that.
class ReadOnceBody : public QIODevice {
public:
    // Unbuffered, because bytesAvailable() counts rest_ alone and would miss bytes that QIODevice
    // had already taken into a buffer of its own.
    explicit ReadOnceBody(const QByteArray &bytes) : rest_(bytes) { open(ReadOnly | Unbuffered); }
    bool isSequential() const override { return true; }
    // Qt rewinds a body before it sends it again; the refusal makes that second attempt fail.
    bool reset() override { return false; }
    qint64 bytesAvailable() const override { return rest_.size(); }

protected:
    qint64 readData(char *to, qint64 most) override {
        const qsizetype count = std::min<qsizetype>(most, rest_.size());
        std::copy_n(rest_.begin(), count, to);
        rest_.remove(0, count);
        // For a sequential device 0 means that nothing is there yet, so the end must be -1.
        return count > 0 ? count : -1;
    }
    qint64 writeData(const char *, qint64) override { return -1; }

private:
    QByteArray rest_;
};

// Connections to each server, and the thread in which they are used.
class HttpClient::Lane {
public:
    Lane(QString authorities, Way way) : authorities_(std::move(authorities)), way_(way) {
        // What is invoked on inside_ now runs in thread_, which is where the managers and replies
        // are made and used.
        inside_.moveToThread(&thread_);
        thread_.start();
    }
    ~Lane() {
        // The thread must stand still before the members go: inside_ is destroyed from another
        // thread, and the managers with it as its children.
        thread_.quit();
        thread_.wait();
    }

    struct Upload {
        QString path; // empty: the request has its body
        HttpExchange::Hear progress;
    };
    QCoro::Task<HttpAnswer> run(HttpRequest request, std::stop_token closing, HttpExchange::Take take,
                                Upload upload = {}) {
        // A QPromise can't be copied. Shared, it can be captured by a lambda that isn't mutable
        // and still be moved into the exchange.
        auto promise = std::make_shared<QPromise<HttpAnswer>>();
        promise->start();
        QFuture<HttpAnswer> answer = promise->future();
        QMetaObject::invokeMethod(&inside_, [this, request, closing, take, upload, promise] {
            auto file = upload.path.isEmpty() ? nullptr : std::make_unique<QFile>(upload.path);
            // The failure travels through the promise, so the caller meets it at its co_await like
            // one of the network.
            if (file && !file->open(QIODevice::ReadOnly)) {
                const QString text = QStringLiteral("无法读取 %1：%2").arg(upload.path, file->errorString());
                promise->setException(std::make_exception_ptr(Problem(text, "disk")));
                return promise->finish();
            }
            QNetworkReply *const reply = start(request, file.get());
            // Qt reads the file while it sends, so the file must live as long as the reply.
            if (file) file.release()->setParent(reply);
            new HttpExchange(reply, request, closing, take, std::move(*promise), upload.progress);
        });
        co_return co_await answer;
    }

private:
    QNetworkReply *start(const HttpRequest &request, QFile *file) {
        if (!request.alone) return start(connections(), request, file);
        // Called for its side effect: it fills encryption_, which start() below puts into the
        // request. Without it, a first call with `alone` would go out with an empty configuration.
        connections(); // for what they all need
        QNetworkAccessManager *const own = newManager();
        QNetworkReply *const reply = start(*own, request, file);
        // The manager has to outlive its reply, and deleteLater keeps it from being deleted in the
        // middle of the reply's destruction.
        QObject::connect(reply, &QObject::destroyed, own, &QObject::deleteLater);
        return reply;
    }

    QNetworkAccessManager *newManager() {
        auto *manager = new QNetworkAccessManager(&inside_);
        if (way_ == Direct) manager->setProxy(QNetworkProxy::NoProxy);
        return manager;
    }

    QNetworkAccessManager &connections() {
        if (!manager_) {
            manager_ = newManager();
            encryption_ = QSslConfiguration::defaultConfiguration();
            // Replaces the system's list rather than adding to it.
            if (!authorities_.isEmpty()) encryption_.setCaCertificates(QSslCertificate::fromPath(authorities_));
        }
        return *manager_;
    }

    QNetworkReply *start(QNetworkAccessManager &manager, const HttpRequest &request, QFile *file) {
        QNetworkRequest outgoing(request.address);
        outgoing.setSslConfiguration(encryption_);
        outgoing.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
        outgoing.setAttribute(QNetworkRequest::Http2AllowedAttribute, false); // one way that is tried everywhere
        // Cookies of an answer aren't stored, so later requests through the same manager don't
        // carry them.
        outgoing.setAttribute(QNetworkRequest::CookieSaveControlAttribute, QNetworkRequest::Manual);
        for (const auto &[name, value] : request.headers)
            outgoing.setRawHeader(name, value);
        // A GET goes out without a body, even if the request or the caller gave one.
        if (request.method == "GET") return manager.get(outgoing);
        if (file) return manager.sendCustomRequest(outgoing, request.method, file);
        // Qt keeps these bytes and may send them a second time after a broken connection.
        if (!request.once) return manager.sendCustomRequest(outgoing, request.method, request.body);
        // Otherwise Qt would first read a sequential body into memory and could repeat it from
        // there. Without that buffer it can't know the length, so the header must tell it.
        outgoing.setAttribute(QNetworkRequest::DoNotBufferUploadDataAttribute, true);
        outgoing.setHeader(QNetworkRequest::ContentLengthHeader, request.body.size());
        auto *body = new ReadOnceBody(request.body);
        QNetworkReply *reply = manager.sendCustomRequest(outgoing, request.method, body);
        body->setParent(reply);
        return reply;
    }

    const QString authorities_;
    const Way way_;
    QThread thread_;
    QObject inside_;
    QNetworkAccessManager *manager_ = nullptr; // made in the thread, as is what encryption needs
    QSslConfiguration encryption_;
};

// The first header of that name, in any case. A missing one and an empty one both give an empty
// value.
QByteArray HttpAnswer::header(const QByteArray &name) const {
    for (const auto &[key, value] : headers)
        if (key.compare(name, Qt::CaseInsensitive) == 0) return value;
    return {};
}

HttpClient::HttpClient(const QString &authorities, Way way)
    : calls_(std::make_unique<Lane>(authorities, way)), streams_(std::make_unique<Lane>(authorities, way)),
      uploads_(std::make_unique<Lane>(authorities, way)) {}

// Stands here because unique_ptr needs the whole of Lane to delete it, and the header only
// declares it.
HttpClient::~HttpClient() = default;

QCoro::Task<HttpAnswer> HttpClient::send(HttpRequest request) { return calls_->run(request, closing_.get_token(), {}); }

QCoro::Task<HttpAnswer> HttpClient::download(HttpRequest request, QString path, std::function<void(qint64)> progress) {
    const auto file = std::make_shared<QFile>(path);
    const auto require = [path](bool isDone) {
        if (!isDone) throw Problem(QStringLiteral("无法保存 %1：%2").arg(path, fileProblem(errno)), "disk");
    };
    // Runs in the lane's thread for each piece of a good answer. The file is opened at the first
    // piece, so a refusal or an empty body creates none. What `require` throws is caught by
    // HttpExchange::read, which then breaks off the transfer.
    const auto write = [this, file, require, progress, told = QElapsedTimer()](const QByteArray &piece) mutable {
        require(file->isOpen() || file->open(QIODevice::WriteOnly | QIODevice::Unbuffered));
        require(file->write(piece) == piece.size());
        // The first piece is reported at once, later ones at least 50 ms apart, so the last size
        // told may be less than the whole.
        if (!progress || (told.isValid() && !told.hasExpired(50))) return;
        told.start();
        QMetaObject::invokeMethod(
            this, [progress, size = file->pos()] { progress(size); }, Qt::QueuedConnection);
    };
    auto receiving = streams_->run(request, closing_.get_token(), write);
    try {
        const HttpAnswer answer = co_await receiving;
        // The exchange has handed over its last piece by now, so nothing writes to the file any
        // more. fsync may take long, hence the worker.
        const auto sync = [file, require] {
            require(!file->isOpen() || ::fsync(file->handle()) == 0);
            file->close();
        };
        auto syncing = async::inWorker(sync);
        co_await syncing;
        co_return answer;
    } catch (...) {
        file->remove();
        throw;
    }
}

QCoro::Task<HttpAnswer> HttpClient::upload(HttpRequest request, QString path, std::function<void(qint64)> progress) {
    const auto tell = [this, progress](qint64 bytes) {
        if (progress)
            QMetaObject::invokeMethod(
                this, [progress, bytes] { progress(bytes); }, Qt::QueuedConnection);
    };
    return uploads_->run(request, closing_.get_token(), {}, {path, tell});
}

QCoro::Task<HttpAnswer> HttpClient::listen(HttpRequest request, std::function<void(QByteArray)> heard) {
    // A stream may grow without end, so the exchange gets no real bound, and the caller's bound is
    // applied to the unfinished line instead.
    const qint64 longest = std::exchange(request.mostBytes, std::numeric_limits<qint64>::max());
    const auto split = [this, heard, longest, rest = QByteArray()](const QByteArray &piece) mutable {
        // Pieces break anywhere: after "data: 1\nda" the line "data: 1" is told and "da" waits for
        // the next piece. An end without a newline isn't told.
        rest += piece;
        for (qsizetype end; (end = rest.indexOf('\n')) >= 0; rest.remove(0, end + 1))
            QMetaObject::invokeMethod(
                this, [heard, line = rest.first(end)] { heard(line); }, Qt::QueuedConnection);
        if (rest.size() > longest) throw Problem("服务器的回应过大", tooLarge);
    };
    return streams_->run(request, closing_.get_token(), split);
}
