/*
 * Carries packets over one TCP connection, each with a header of length and type. The socket never
 * blocks by itself: all waiting is done in isReady(), which ends at the limit or when the stop is
 * asked for. receive() may find nothing and be called again, but once a packet has begun, a
 * failure throws, because the next header could no longer be found in the stream.
 */
#include "ptp/ptpip_link.h"

#include "base/problem.h"

#include <QScopeGuard>
#include <algorithm>
#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr size_t headerSize = 8;
constexpr size_t largestPacket = 512 << 20;
constexpr size_t pieceSize = 1 << 20; // memory grows with what comes, not with what is announced
constexpr std::chrono::seconds slowestPiece{10};

Problem broken(const QString &reason) { return Problem("相机的网络连接已断开", "CONNECTION_LOST", reason); }

} // namespace

PtpIpLink::PtpIpLink(const QHostAddress &address, int port, Limit limit, const std::stop_token &stop)
    : socket_(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0)) {
    // The destructor doesn't run when a constructor throws, so until the connection stands this
    // guard closes the socket.
    auto close = qScopeGuard([this] { ::close(socket_); });
    sockaddr_in place{};
    place.sin_family = AF_INET;
    place.sin_port = htons(uint16_t(port));
    place.sin_addr.s_addr = htonl(address.toIPv4Address());
    int error = ::connect(socket_, reinterpret_cast<sockaddr *>(&place), sizeof place) == 0 ? 0 : errno;
    if (error == EINPROGRESS) {
        // The socket becomes writable when the attempt is over, whether it worked or not; SO_ERROR
        // then tells which, with 0 for connected. A stop ends up as ETIMEDOUT, like the limit.
        socklen_t size = sizeof error;
        if (!isReady(POLLOUT, limit, stop) || ::getsockopt(socket_, SOL_SOCKET, SO_ERROR, &error, &size) != 0)
            error = ETIMEDOUT;
    }
    if (error != 0) throw Problem("相机没有回应，请检查它的电源和 Wi-Fi", "CAMERA_OFFLINE", ::strerror(error));
    const int on = 1;
    ::setsockopt(socket_, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    ::setsockopt(socket_, SOL_SOCKET, SO_KEEPALIVE, &on, sizeof on);
    close.dismiss();
}

PtpIpLink::~PtpIpLink() { ::close(socket_); }

bool PtpIpLink::isReady(short event, Limit limit, const std::stop_token &stop) const {
    const int stopped = ::eventfd(0, EFD_CLOEXEC);
    const auto close = qScopeGuard([stopped] { ::close(stopped); });
    // Declared after the guard, so it goes first, and no late stop writes to a closed descriptor.
    // If the stop was asked for before, it runs right here and poll() returns at once.
    const std::stop_callback wake(stop, [stopped] { ::eventfd_write(stopped, 1); });
    const auto end = std::chrono::steady_clock::now() + limit;
    for (;;) {
        // Counted from a fixed end, so that interruptions don't lengthen the wait. Rounded up, 0.4
        // ms waits 1 ms instead of ending early; below zero poll() would wait forever.
        const auto left = std::chrono::ceil<Limit>(end - std::chrono::steady_clock::now());
        std::array<pollfd, 2> waiting{{{socket_, event, 0}, {stopped, POLLIN, 0}}};
        const int ready = ::poll(waiting.data(), waiting.size(), int(std::max(left, Limit(0)).count()));
        if (ready >= 0 || errno != EINTR) return ready > 0 && waiting[1].revents == 0;
    }
}

void PtpIpLink::send(uint32_t type, PtpView content, const std::stop_token &stop) {
    PtpBytes packet;
    packet.reserve(headerSize + content.size());
    ptpAppend32(packet, uint32_t(headerSize + content.size()));
    ptpAppend32(packet, type);
    packet.insert(packet.end(), content.begin(), content.end());
    for (PtpView rest = packet; !rest.empty();) {
        // With MSG_NOSIGNAL a closed connection comes back as an error instead of a signal that
        // ends the process.
        const ssize_t sent = ::send(socket_, rest.data(), rest.size(), MSG_NOSIGNAL);
        if (sent > 0) rest = rest.subspan(size_t(sent));
        if (sent > 0 || errno == EINTR) continue;
        if (errno != EAGAIN || !isReady(POLLOUT, slowestPiece, stop)) throw broken(::strerror(errno));
    }
}

void PtpIpLink::readInto(PtpBytes &bytes, size_t count, const std::stop_token &stop) {
    while (count > 0) {
        const size_t held = bytes.size();
        bytes.resize(held + std::min(count, pieceSize));
        const ssize_t received = ::recv(socket_, bytes.data() + held, bytes.size() - held, 0);
        // Kept before resize(), which may change errno. The buffer is then cut back to what really
        // came, and `count` falls by the same amount.
        const int error = errno;
        bytes.resize(held + size_t(std::max<ssize_t>(received, 0)));
        count -= bytes.size() - held;
        if (received > 0 || (received < 0 && error == EINTR)) continue;
        if (received == 0) throw broken("closed by the camera");
        if (error != EAGAIN) throw broken(::strerror(error));
        if (!isReady(POLLIN, slowestPiece, stop)) throw broken("silent in the middle of a packet");
    }
}

std::optional<PtpIpLink::Packet> PtpIpLink::receive(Limit limit, const std::stop_token &stop) {
    if (!isReady(POLLIN, limit, stop)) return {};
    PtpBytes header;
    readInto(header, headerSize, stop);
    const size_t length = ptpRead32(header, 0);
    // A length below 8 would wrap around in the subtraction further down. Exactly 8 is a packet
    // without content.
    if (length < headerSize || length > largestPacket) throw broken(QString("a packet of %1 bytes").arg(length));
    Packet packet{ptpRead32(header, 4), {}};
    readInto(packet.content, length - headerSize, stop);
    return packet;
}
