#pragma once

#include "base/async.h"

#include <QJsonObject>
#include <QThreadPool>
#include <atomic>

// How a host is started.
struct SdkHostProgram {
    QString path;
    QStringList arguments;
    QString folder; // in which it runs
};

// A program that drives one maker's cameras with the maker's own library, and may hang or crash with it. It gets one
// request at a time, as a line of JSON, and answers each with another. It runs from the first request on, and starts
// anew after each failure; nothing is ever sent twice.
//
// A photo is a line of many megabytes, so all of this happens in a thread of its own. That thread lasts as long as this
// object, since the system ends the program together with the thread that started it.
class SdkHostProcess {
public:
    struct Answer {
        QJsonObject result;
        QByteArray jpeg; // the picture in it, decoded; empty: there was none, or not a whole one

        const QByteArray &picture() const; // throws when it should have had one
    };
    enum Start { IfNeeded, Never }; // what follows on an opened camera means nothing to a fresh program

    // A problem's code tells what has become of the program. With any other code it has ended.
    static constexpr const char *refused = "SDK_REFUSED"; // it runs on
    static constexpr const char *notSent = "SDK_NOT_SENT";

    explicit SdkHostProcess(SdkHostProgram program);
    ~SdkHostProcess();
    Q_DISABLE_COPY(SdkHostProcess)

    QCoro::Task<Answer> request(QString command, QJsonObject parameters = {},
                                std::chrono::milliseconds limit = std::chrono::seconds(10), Start start = IfNeeded);
    QCoro::Task<> resetSession(); // whoever waits fails, and the program ends

private:
    class Run;
    struct Request {
        QString command;
        QJsonObject parameters;
        std::chrono::milliseconds limit;
        Start start;
        int session;
    };

    template <class Work>
    QCoro::Task<std::invoke_result_t<Work>> inThread(Work work);
    Answer send(const Request &request); // in the thread

    const SdkHostProgram program_;
    std::atomic<int> session_ = 0; // raised by each reset
    QThreadPool thread_;

    // These belong to the thread.
    std::unique_ptr<Run> run_;
    int requests_ = 0;
};
