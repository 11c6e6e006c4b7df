/*
 * Runs PulseAudio with a null sink and lets parec record that sink's monitor into a file, from
 * which tests learn what was played. PULSE_SERVER leads the recorder and the program under test to
 * the same socket. start() waits for the socket, then for the first recorded bytes; if either
 * fails to come, isReady() stays false.
 */
#pragma once

#include "base/files.h"
#include "testing/wait.h"

#include <QFileInfo>
#include <QProcess>
#include <QTemporaryDir>
#include <csignal>

// A sound server of its own, whose output is recorded instead of played.
class SoundServer {
public:
    SoundServer() {
        qputenv("PULSE_SERVER", ("unix:" + folder_.filePath("socket")).toUtf8());
        start();
    }
    void start() { // also anew
        isReady_ = false;
        for (QProcess *program : {&recorder_, &server_}) {
            // Unlike terminate(), this also ends a server that setHanging() has halted.
            program->kill();
            program->waitForFinished();
        }
        const QString socket = folder_.filePath("socket");
        // A killed server leaves its socket file behind, and the wait below would take that for
        // the new one.
        QFile::remove(socket);
        server_.start("pulseaudio",
                      {"-n", "--daemonize=no", "--exit-idle-time=-1", "--use-pid-file=no", "-L", "module-null-sink",
                       "-L", "module-native-protocol-unix auth-anonymous=1 socket=" + socket});
        if (!waitFor([&] { return QFile::exists(socket); })) return;
        // Each start empties the record, so positions taken from heardBytes() before it no longer
        // hold.
        recorder_.setStandardOutputFile(record_);
        recorder_.start("parec", {"-d", "@DEFAULT_MONITOR@", "--latency-msec=20"});
        isReady_ = waitFor([this] { return heardBytes() > 0; });
    }
    ~SoundServer() {
        // A halted process would not act on terminate() until it continues.
        setHanging(false);
        recorder_.kill();
        recorder_.waitForFinished();
        server_.terminate();
        server_.waitForFinished();
        qunsetenv("PULSE_SERVER");
    }

    bool isReady() const { return isReady_; }
    void setHanging(bool hangs) const { ::kill(pid_t(server_.processId()), hangs ? SIGSTOP : SIGCONT); }
    qint64 heardBytes() const { return QFileInfo(record_).size(); } // silence, too
    // Silence is recorded as zero bytes, so whatever remains without them is sound.
    bool hasSoundSince(qint64 byte) const { return !readFile(record_).mid(byte).replace('\0', "").isEmpty(); }

private:
    QTemporaryDir folder_;
    const QString record_ = folder_.filePath("heard");
    QProcess server_, recorder_;
    bool isReady_ = false;
};
