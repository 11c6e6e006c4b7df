/*
 * Puts a scripted camera on the network, as PTP over TCP. Each socket gets a thread, and its first
 * packet decides whether it carries commands or events; an older body has one connection for both.
 * Requests are unpacked, given to the camera's handle(), and the answers packed again. guests_
 * numbers the command connections, so that a new one takes the camera over and the event loop of
 * the one before ends.
 */
#include "platform/scripted_cameras/scripted_network_plug.h"

#include <QTcpSocket>
#include <QtEndian>
#include <sys/socket.h>
#include <thread>

namespace {

template <class Number>
QByteArray bytesOf(Number value) {
    QByteArray bytes(sizeof value, 0);
    qToLittleEndian(value, bytes.data());
    return bytes;
}

// Gives 0 when the bytes don't reach that far, so a cut header reads as type 0, which ends the
// loops.
template <class Number>
Number numberAt(const QByteArray &bytes, qsizetype place) {
    return place + qsizetype(sizeof(Number)) <= bytes.size() ? qFromLittleEndian<Number>(bytes.constData() + place) : 0;
}

QByteArray inUtf16(const QString &text) {
    QByteArray bytes;
    for (const QChar letter : text + QChar(0))
        bytes += bytesOf(letter.unicode());
    return bytes;
}

} // namespace

class ScriptedNetworkPlug::Connection {
public:
    Connection(ScriptedNetworkPlug &server, qintptr socket) : server_(server) { socket_.setSocketDescriptor(socket); }

    void serve() {
        const Packet greeting = read();
        if (server_.camera_->isOld())
            serveInTheOldWay(greeting);
        else if (greeting.type == 1)
            serveCommands();
        else if (greeting.type == 3)
            serveEvents();
    }

private:
    // Blocks until all bytes are there; fewer come back only when the connection has ended.
    QByteArray take(qsizetype size) {
        QByteArray bytes;
        while (bytes.size() < size && (socket_.bytesAvailable() > 0 || socket_.waitForReadyRead(-1)))
            bytes += socket_.read(size - bytes.size());
        return bytes;
    }
    Packet read() { // of type 0 when the other side has gone
        const QByteArray header = take(8);
        // The length counts the header's own 8 bytes: 20 means 12 bytes of content.
        return {numberAt<quint32>(header, 4), take(numberAt<quint32>(header, 0) - 8)};
    }
    void write(quint32 type, const QByteArray &content) {
        socket_.write(bytesOf(quint32(content.size() + 8)) + bytesOf(type) + content);
        // No event loop runs in this thread, so the bytes are pushed out here, until they are gone
        // or the connection fails.
        while (socket_.bytesToWrite() > 0 && socket_.waitForBytesWritten(-1)) {
        }
    }

    void serveCommands() {
        // Exactly 16 bytes without the closing zero, as the identifier has a fixed length. The
        // literal isn't copied, which is fine as it lasts as long as the program.
        const QByteArray identifier = QByteArray::fromRawData("booth's camera 1", 16);
        const int guest = server_.welcome();
        write(2, bytesOf(quint32(guest)) + identifier + inUtf16(QString::fromStdString(server_.camera_->model())) +
                     bytesOf(quint32(0x10000)));
        for (Packet packet = read(); packet.type != 0; packet = read()) {
            if (packet.type != 6) continue;
            // Content: 4 bytes that tell whether data follow, 2 of operation, 4 of transaction id,
            // then parameters of 4 bytes. 18 bytes thus hold two parameters.
            ScriptedCamera::Request request{numberAt<quint16>(packet.content, 4), numberAt<quint32>(packet.content, 6)};
            for (qsizetype place = 10; place + 4 <= packet.content.size(); place += 4)
                request.parameters.push_back(numberAt<quint32>(packet.content, place));
            if (numberAt<quint32>(packet.content, 0) == 2) request.data = readData(9, 12);
            answer(request);
        }
        // The same lock as in welcome(), so no new guest can come between the comparison and
        // plugOut() and lose its session.
        const std::lock_guard lock(server_.mutex_);
        if (guest == server_.guests_) server_.camera_->plugOut(); // else somebody else has it already
    }
    // The start packet only announces the length and is skipped; the others lose the transaction
    // id in their first 4 bytes. If the connection ends, what has come so far is returned.
    PtpBytes readData(quint32 start, quint32 end) {
        PtpBytes data;
        for (Packet packet = read(); packet.type != 0; packet = read()) {
            if (packet.type != start) data.insert(data.end(), packet.content.begin() + 4, packet.content.end());
            if (packet.type == end) break;
        }
        return data;
    }
    void answer(const ScriptedCamera::Request &request) {
        const auto answer = server_.camera_->handle(request);
        // Nothing at all is sent, and the program is left waiting.
        if (answer.isSilent) return;
        const QByteArray id = bytesOf(request.transactionId);
        if (!answer.data.empty()) {
            const QByteArray data(reinterpret_cast<const char *>(answer.data.data()), qsizetype(answer.data.size()));
            // 5 bytes go as 2 and 3; a single byte as an empty packet and 1.
            const qsizetype half = data.size() / 2; // in several packets, as large ones come
            write(9, id + bytesOf(quint64(data.size())));
            write(10, id + data.first(half));
            write(12, id + data.sliced(half));
        }
        write(7, bytesOf(answer.code) + id);
    }

    void serveEvents() {
        write(4, {});
        const int guest = server_.guests_;
        while (guest == server_.guests_ && socket_.state() == QAbstractSocket::ConnectedState) {
            socket_.waitForReadyRead(0); // notices that the other side has gone
            // The short limit lets the loop notice soon that the guest has changed or gone.
            const auto event = server_.camera_->nextEvent(std::chrono::milliseconds(10));
            if (!event) continue;
            // The zero is the transaction id: an event belongs to none.
            QByteArray content = bytesOf(event->code) + bytesOf(quint32(0));
            for (const uint32_t parameter : event->parameters)
                content += bytesOf(parameter);
            write(8, content);
        }
    }

    // From before the published standard: one connection, other numbers, and a live picture for every maker.
    void serveInTheOldWay(const Packet &greeting) {
        if (greeting.content.size() != 20) return write(5, bytesOf(quint32(1))); // this greeting it doesn't know
        write(2, {});
        for (;;) {
            // Events share the connection with the answers, so they are sent only while no request
            // is waiting, one after each 10 ms of quiet.
            while (socket_.bytesAvailable() == 0 && !socket_.waitForReadyRead(10)) {
                if (socket_.state() != QAbstractSocket::ConnectedState) return server_.camera_->plugOut();
                if (const auto event = server_.camera_->nextEvent(std::chrono::milliseconds(0)))
                    write(6, bytesOf(quint32(event->code)) + bytesOf(quint32(0)) + bytesOf(event->parameter(0)));
            }
            const Packet packet = read();
            if (packet.type != 4) return server_.camera_->plugOut();
            // Here the transaction id comes first, then the operation, and parameters begin at 6.
            ScriptedCamera::Request request{numberAt<quint16>(packet.content, 4), numberAt<quint32>(packet.content, 0)};
            for (qsizetype place = 6; place + 4 <= packet.content.size(); place += 4)
                request.parameters.push_back(numberAt<quint32>(packet.content, place));
            // The request doesn't say whether data follow, so the camera is asked by operation,
            // with the number as it was sent, before the renaming below.
            if (server_.camera_->takesData(request.operation)) request.data = readData(7, 9);
            if (request.operation == 0x101B) request.operation = 0x9201; // as this body's maker calls it
            if (request.operation == 0x101D) request.operation = 0x9203;
            const auto answer = server_.camera_->handle(request);
            const QByteArray id = bytesOf(request.transactionId);
            // The code goes out before the data, the other way round than in answer().
            write(5, bytesOf(quint32(answer.code)) + id);
            if (answer.data.empty()) continue;
            write(7, id + bytesOf(quint64(answer.data.size())));
            write(8,
                  id + QByteArray(reinterpret_cast<const char *>(answer.data.data()), qsizetype(answer.data.size())));
            write(9, id);
        }
    }

    ScriptedNetworkPlug &server_;
    QTcpSocket socket_;
};

void ScriptedNetworkPlug::incomingConnection(qintptr socket) {
    {
        const std::lock_guard lock(mutex_);
        // Listed before the thread starts, or the destructor could find the list empty and not
        // wait for it.
        sockets_.insert(socket);
    }
    std::thread([this, socket] {
        // Made inside the thread, as a QTcpSocket has to be used in the thread that created it.
        Connection connection(*this, socket);
        connection.serve();
        const std::lock_guard lock(mutex_);
        sockets_.erase(socket);
        // Told with the lock held, so the destructor can't wake and destroy isIdle_ during the
        // call.
        isIdle_.notify_all();
    }).detach();
}

// The detached threads use this object, so it must outlive them: leave() ends their blocking
// reads, then each takes its socket off the list.
ScriptedNetworkPlug::~ScriptedNetworkPlug() {
    leave();
    std::unique_lock lock(mutex_);
    isIdle_.wait(lock, [this] { return sockets_.empty(); });
}

// Whoever had the camera before has lost it.
int ScriptedNetworkPlug::welcome() {
    const std::lock_guard lock(mutex_);
    camera_->plugOut();
    return ++guests_;
}

void ScriptedNetworkPlug::leave() {
    close();
    const std::lock_guard lock(mutex_);
    // Shut down, not closed: the blocked reads return, while the descriptor still belongs to the
    // connection's own socket.
    for (const qintptr socket : sockets_)
        ::shutdown(int(socket), SHUT_RDWR);
}
