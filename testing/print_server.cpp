/*
 * Starts a print server through testing/with-cups and reads what was printed from the files in its
 * folder. The constructor waits for the folder's path, then sets the environment by which programs
 * started later find the server. Beside each printed PDF lies a file of options, from which
 * pagesTitled() and pages() answer. stop() and start() exchange the server's process while the
 * folder stays, and the destructor ends an exchanged one before it lets the script finish.
 */
#include "testing/print_server.h"
#include "testing/wait.h"

#include <QCoreApplication>
#include <QDir>
#include <QThread>
#include <csignal>

PrintServer &PrintServer::running() {
    static PrintServer server;
    return server;
}

PrintServer::PrintServer() {
    const QString script = QCoreApplication::applicationDirPath() + "/../../testing/with-cups";
    script_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    script_.start(script, {"sh", "-c", "echo $PRINTED; cat"}); // until its input is closed
    while (!script_.canReadLine() && script_.waitForReadyRead()) {
    }
    folder_ = QString::fromUtf8(script_.readLine().trimmed());
    if (folder_.isEmpty()) qFatal("the print server does not start");
    qputenv("CUPS_SERVER", (folder_ + "/run/cups.sock").toUtf8());
    qputenv("CUPS_SERVERROOT", (folder_ + "/etc").toUtf8());
}

PrintServer::~PrintServer() {
    if (restarted_.state() != QProcess::NotRunning) stop();
    script_.closeWriteChannel();
    script_.waitForFinished();
}

// The space after the title ends the match, so a search for "Card" does not count a page titled
// "Cards". A PDF without a readable options file counts as none.
int PrintServer::pagesTitled(const QString &queue, const QString &title) const {
    int pages = 0;
    const QDir folder(this->folder(queue));
    for (const QString &name : folder.entryList({"*.pdf"})) {
        QFile options(folder.filePath(name.chopped(3) + "options"));
        pages += options.open(QIODevice::ReadOnly) && options.readAll().startsWith("title=" + title.toUtf8() + " ");
    }
    return pages;
}

QList<QByteArray> PrintServer::pages(const QString &queue) const {
    // The folder lists names by their text, which puts job-10 before job-9; the map's numeric key
    // puts them in order. From job-12.pdf, chopped(4) leaves job-12 and mid(4) leaves 12.
    std::map<int, QByteArray> told;
    const QDir folder(this->folder(queue));
    for (const QString &name : folder.entryList({"*.pdf"})) { // job-12.pdf, written when it is printed
        QFile options(folder.filePath(name.chopped(3) + "options"));
        if (options.open(QIODevice::ReadOnly)) told[name.chopped(4).mid(4).toInt()] = options.readAll();
    }
    QList<QByteArray> pages;
    for (const auto &[number, options] : told)
        pages << options;
    return pages;
}

bool PrintServer::addQueue(const QString &name, const QString &description) {
    return QProcess::execute(folder_ + "/add-queue", {name, description}) == 0;
}

QStringList PrintServer::addDs620(const QStringList &settings) {
    const QString program = QCoreApplication::applicationDirPath() + "/fake_ds620";
    QFile bus(folder_ + "/bus");
    if (QProcess::execute(folder_ + "/add-ds620", QStringList{program} + settings) != 0 ||
        !bus.open(QIODevice::ReadOnly))
        qFatal("the simulated DS620 does not start");
    // The file's words become one entry each; simplified() drops the final line break, which would
    // otherwise yield an empty entry.
    return QString::fromUtf8(bus.readAll()).simplified().split(' ');
}

void PrintServer::stop() {
    QFile number(folder_ + "/run/server.pid");
    if (!number.open(QIODevice::ReadOnly)) return;
    const pid_t server = number.readAll().toInt();
    ::kill(server, SIGTERM);
    // Returns at once for the first server, which is the script's child and not ours. That is why
    // the loop below watches /proc, where the link to the program can no longer be read once the
    // process has ended.
    restarted_.waitForFinished();
    const QString process = "/proc/" + QString::number(server) + "/exe"; // gone, or nobody has collected it yet
    const QDeadlineTimer limit(60'000);
    while (!QFile::symLinkTarget(process).isEmpty()) { // without events: the program may be at its end
        if (limit.hasExpired()) qFatal("the print server stays");
        QThread::msleep(5);
    }
}

void PrintServer::start() {
    restarted_.start(folder_ + "/serve", QStringList());
    const auto answers = [&] {
        // lpstat translates its words, so LC_ALL=C keeps the text that grep looks for.
        return QProcess::execute("sh", {"-c", "LC_ALL=C lpstat -r | grep -q 'is running'"}) == 0;
    };
    if (!waitFor(answers)) qFatal("the print server does not start again");
}
