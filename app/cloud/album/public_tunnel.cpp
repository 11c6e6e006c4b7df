/*
 * Runs cloudflared as a child process and reads from its output the public address that leads to a
 * local port. Opening starts the program if it is found, or fetches it first, and moves the status
 * from Preparing through Starting to On. While it is Starting, the output, a failed start, an
 * early exit or the time limit can each end it in Error. Every way out of a running program except
 * the destructor passes through end(), which cuts its signals before letting it go.
 */
#include "cloud/album/public_tunnel.h"

#include "base/async.h"

#include <QPointer>
#include <QRegularExpression>
#include <csignal>
#include <sys/prctl.h>
#include <unistd.h>

using namespace std::chrono_literals;

static constexpr qsizetype longestLine = 64 << 10;

// The address must end after .com, so a longer host such as a.trycloudflare.com.example isn't
// taken for one. An error counts only if the line also names the tunnel; other lines give empty
// news.
TunnelNews tunnelNews(const QString &line) {
    static const QRegularExpression address("https://[a-z0-9-]+\\.trycloudflare\\.com(?![a-z0-9.-])");
    if (const auto match = address.match(line); match.hasMatch()) return {match.captured(), {}};
    const bool isError = line.contains("ERR ") || line.startsWith("error");
    if (isError && (line.contains("tunnel") || line.contains("quick"))) return {{}, line.left(200)};
    return {};
}

PublicTunnel::PublicTunnel(const QString &toolFolder, const TunnelRelease &release)
    : toolFolder_(toolFolder), release_(release) {
    waiting_.setSingleShot(true);
    connect(&waiting_, &QTimer::timeout, this, [this] { fail("no address in time"); });
}

PublicTunnel::~PublicTunnel() {
    if (!program_) return;
    // Cut first, because waitForFinished() would otherwise call back into an object that is being
    // destroyed.
    program_->disconnect(this);
    program_->kill();
    program_->waitForFinished(1000);
}

bool PublicTunnel::hasProgram() const {
    // A program that can still be downloaded counts as well.
    return !release_.address.isEmpty() || !findTunnelProgram(toolFolder_, release_).isEmpty();
}

void PublicTunnel::setStatus(TunnelStatus status, const TunnelMessage &message) {
    status_ = status;
    message_ = message;
    // hear() must therefore set address_ before it sets the status On, so that listeners to
    // changed() find it there.
    if (status != TunnelStatus::On) address_.clear();
    emit changed();
}

void PublicTunnel::open(quint16 port) {
    // Does nothing while a tunnel is being prepared, started or in use, so a second call can't
    // start a second program.
    if (status_ != TunnelStatus::Off && status_ != TunnelStatus::Error) return;
    const QString program = findTunnelProgram(toolFolder_, release_);
    if (!program.isEmpty()) return run(program, port);
    if (release_.address.isEmpty()) return setStatus(TunnelStatus::Error, {"album_tunnel_missing"});
    async::detach(this, fetchAndOpen(port), [](const Problem &) {});
}

QCoro::Task<> PublicTunnel::fetchAndOpen(quint16 port) {
    const QPointer self = this;
    const int opening = ++opening_;
    // During the download the tunnel may be destroyed, closed, or closed and opened again. The
    // number tells the last case apart: an older download then finds a higher opening_ and leaves
    // the newer one alone.
    const auto isWanted = [self, opening] {
        return self && self->status_ == TunnelStatus::Preparing && self->opening_ == opening;
    };
    setStatus(TunnelStatus::Preparing, {"album_tunnel_first"});
    const auto tell = [self, isWanted, told = std::make_shared<int>(0)](int percent) {
        // Tells only each new step of 20: 47 gives 47 / 20 = 2, shown as 40, and the next news
        // comes at 60. The last step is shared by all copies of the callback.
        if (!isWanted() || percent / 20 == std::exchange(*told, percent / 20)) return;
        self->setStatus(TunnelStatus::Preparing, {"album_tunnel_fetching", percent / 20 * 20});
    };
    try {
        auto fetching = fetchTunnelProgram(release_, toolFolder_, tell);
        const QString program = co_await fetching;
        if (isWanted()) run(program, port);
    } catch (const std::exception &error) {
        qWarning().noquote() << "[CloudAlbum] 下载 cloudflared 失败:" << error.what();
        if (isWanted()) setStatus(TunnelStatus::Error, {"album_tunnel_not_fetched"});
    }
}

void PublicTunnel::run(const QString &program, quint16 port) {
    end();
    heard_.clear();
    program_ = std::make_unique<QProcess>();
    program_->setProcessChannelMode(QProcess::MergedChannels);
    // Runs in the child before the program does, so that it dies with the booth. The check of the
    // parent covers a booth that ended before prctl() took hold.
    program_->setChildProcessModifier([booth = ::getpid()] {
        ::prctl(PR_SET_PDEATHSIG, SIGKILL);
        if (::getppid() != booth) ::_exit(EXIT_FAILURE);
    });
    connect(program_.get(), &QProcess::readyRead, this, &PublicTunnel::hear);
    connect(program_.get(), &QProcess::errorOccurred, this, [this](QProcess::ProcessError error) {
        // A program that fails to start emits no finished signal, so it has to be caught here.
        if (error == QProcess::FailedToStart) fail(program_->errorString());
    });
    connect(program_.get(), &QProcess::finished, this, [this](int code) {
        // The last output may still hold the address or the reason, so it is read before the
        // status is judged. If it led to a failure, the status is Error by now and nothing more
        // happens.
        hear();
        if (status_ == TunnelStatus::Starting) return fail(QString("it ended with %1").arg(code));
        if (status_ != TunnelStatus::On) return;
        qWarning().noquote() << "[CloudAlbum] 公网隧道已断开:" << code;
        setStatus(TunnelStatus::Error, {"album_tunnel_lost", code});
    });
    // Set before the program starts, since hear() and fail() pay attention to nothing unless the
    // status is Starting.
    setStatus(TunnelStatus::Starting, {"album_tunnel_opening"});
    waiting_.start(75s);
    program_->start(program, {"tunnel", "--no-autoupdate", "--url", QString("http://127.0.0.1:%1").arg(port)});
}

void PublicTunnel::hear() {
    // Half a line stays in heard_ until its rest arrives: from "abc\nde" the loop takes "abc" and
    // keeps "de".
    heard_ += program_->readAll().replace('\r', '\n');
    for (qsizetype end = 0; status_ == TunnelStatus::Starting && (end = heard_.indexOf('\n')) >= 0;) {
        const TunnelNews news = tunnelNews(QString::fromUtf8(heard_.first(end)).trimmed());
        heard_.remove(0, end + 1);
        // fail() gives up program_, so nothing may use it after this.
        if (!news.problem.isEmpty()) return fail(news.problem);
        if (news.address.isEmpty()) continue;
        waiting_.stop();
        address_ = news.address;
        qInfo().noquote() << "[CloudAlbum] 🌐 公网隧道已就绪:" << address_;
        setStatus(TunnelStatus::On);
    }
    // Once the tunnel is on, output is still read but thrown away, so it doesn't pile up.
    if (status_ != TunnelStatus::Starting || heard_.size() > longestLine) heard_.clear();
}

void PublicTunnel::fail(const QString &reason) {
    if (status_ != TunnelStatus::Starting) return;
    qWarning().noquote() << "[CloudAlbum] 公网隧道失败:" << reason;
    end();
    setStatus(TunnelStatus::Error, {"album_tunnel_error"});
}

void PublicTunnel::close() {
    end();
    // The status Off also makes a running download unwanted, so its program won't be started when
    // it arrives.
    if (status_ != TunnelStatus::Off) setStatus(TunnelStatus::Off);
}

// It may need a moment, for which nobody waits; whatever it still says is nobody's business.
void PublicTunnel::end() {
    waiting_.stop();
    if (!program_) return;
    program_->disconnect(this);
    // From here the process owns itself and is deleted after it finishes. deleteLater() matters
    // because end() can be called from one of the process's own signals.
    QProcess *const program = program_.release();
    if (program->state() == QProcess::NotRunning) return program->deleteLater();
    connect(program, &QProcess::finished, program, &QObject::deleteLater);
    program->terminate();
    // The process is the timer's context, so if it has finished and been deleted by then, the kill
    // is dropped.
    QTimer::singleShot(3000, program, &QProcess::kill);
}
