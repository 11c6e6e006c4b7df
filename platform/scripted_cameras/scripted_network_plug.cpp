#include "platform/scripted_cameras/scripted_network_plug.h"

#include <QTcpSocket>
#include <QtEndian>
#include <thread>

namespace {

template <class Number>
QByteArray bytesOf(Number value) {
    QByteArray bytes(sizeof value, 0);
    qToLittleEndian(value, bytes.data());
    return bytes;
}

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
        if (greeting.type == 1)
            serveCommands();
        else if (greeting.type == 3)
            serveEvents();
    }

private:
    QByteArray take(qsizetype size) {
        QByteArray bytes;
        while (bytes.size() < size && (socket_.bytesAvailable() > 0 || socket_.waitForReadyRead(-1)))
            bytes += socket_.read(size - bytes.size());
        return bytes;
    }
    Packet read() { // of type 0 when the other side has gone
        const QByteArray header = take(8);
        return {numberAt<quint32>(header, 4), take(numberAt<quint32>(header, 0) - 8)};
    }
    void write(quint32 type, const QByteArray &content) {
        socket_.write(bytesOf(quint32(content.size() + 8)) + bytesOf(type) + content);
        while (socket_.bytesToWrite() > 0 && socket_.waitForBytesWritten(-1)) {
        }
    }

    void serveCommands() {
        const QByteArray identifier = QByteArray::fromRawData("booth's camera 1", 16);
        write(2, bytesOf(quint32(++server_.guests_)) + identifier +
                     inUtf16(QString::fromStdString(server_.camera_->model())) + bytesOf(quint32(0x10000)));
        for (Packet packet = read(); packet.type != 0; packet = read()) {
            if (packet.type != 6) continue;
            ScriptedCamera::Request request{numberAt<quint16>(packet.content, 4), numberAt<quint32>(packet.content, 6)};
            for (qsizetype place = 10; place + 4 <= packet.content.size(); place += 4)
                request.parameters.push_back(numberAt<quint32>(packet.content, place));
            if (numberAt<quint32>(packet.content, 0) == 2) request.data = readData();
            answer(request);
        }
        server_.camera_->plugOut();
    }
    PtpBytes readData() {
        PtpBytes data;
        for (Packet packet = read(); packet.type != 0; packet = read()) {
            if (packet.type != 9) data.insert(data.end(), packet.content.begin() + 4, packet.content.end());
            if (packet.type == 12) break;
        }
        return data;
    }
    void answer(const ScriptedCamera::Request &request) {
        const auto answer = server_.camera_->handle(request);
        if (answer.isSilent) return;
        const QByteArray id = bytesOf(request.transactionId);
        if (!answer.data.empty()) {
            const QByteArray data(reinterpret_cast<const char *>(answer.data.data()), qsizetype(answer.data.size()));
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
            const auto event = server_.camera_->nextEvent(std::chrono::milliseconds(10));
            if (!event) continue;
            QByteArray content = bytesOf(event->code) + bytesOf(quint32(0));
            for (const uint32_t parameter : event->parameters)
                content += bytesOf(parameter);
            write(8, content);
        }
    }

    ScriptedNetworkPlug &server_;
    QTcpSocket socket_;
};

void ScriptedNetworkPlug::incomingConnection(qintptr socket) {
    std::thread([this, socket] { Connection(*this, socket).serve(); }).detach();
}
