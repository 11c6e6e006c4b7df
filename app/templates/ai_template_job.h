#pragma once

#include "templates/ai_template_request.h"

#include <QSize>

// What the service says of a job.
struct AiJobStatus {
    enum State { Queued, Running, Succeeded, Failed };

    QString id;
    State state = Queued;
    QByteArray picture; // with its size, once it has succeeded
    QSize size;
    QString error; // why it has failed; the service may not say it
};

// The way of one picture from the operator's press to the page. It knows neither page nor net: each event gives the
// next step, and whoever calls takes it. A new job is only ever begun by start(), so nothing is paid for twice; as long
// as nobody knows what became of one, all that can be done is to go on with it.
class AiTemplateJob {
public:
    enum class State {
        None,
        Connecting,  // since the operator's press
        Working,     // the service has it
        Unfinished,  // the press has brought no answer
        Interrupted, // a later question has brought none
        Refused,     // the service has nothing of it
        Unusable,    // its picture can't be used as it came; a second look may bring a whole one
        Failed,
        Succeeded
    };
    enum class Step {
        Rest,
        Submit,  // its request, under its request id
        Ask,     // for its status, by the service's id
        Wait,    // and call timeToAsk() then
        Prepare, // the picture for the page
    };

    Step start(const QString &requestId, const AiTemplateRequest &request, const QByteArray &reference);
    Step resume();
    Step timeToAsk();

    Step heard(const AiJobStatus &status);
    Step refused(int status); // with HTTP's number
    Step lost();              // no answer, or none that can be read
    Step unusable();          // the picture
    Step prepared();          // the picture is on the page

    State state() const { return state_; }
    bool isRunning() const { return state_ == State::Connecting || state_ == State::Working; }
    // Its outcome is unknown: the page must show what was sent.
    bool isPending() const { return isRunning() || state_ == State::Unfinished || state_ == State::Interrupted; }
    bool canResume() const { return !isRunning() && (isPending() || state_ == State::Unusable); }

    const QString &requestId() const { return requestId_; }
    const QString &id() const { return id_; } // the service's; empty until it has answered
    const AiTemplateRequest &request() const { return request_; }
    const QByteArray &reference() const { return reference_; }

private:
    Step end(State state);

    State state_ = State::None;
    QString requestId_, id_;
    AiTemplateRequest request_;
    QByteArray reference_; // a JPEG
    int submissions_ = 0;
};
