/*
 * Keeps the state of one job and answers each event with the step that the caller must take. After
 * Submit or Ask the caller reports heard(), refused() or lost(); after Prepare, prepared() or
 * unusable(). The service's id decides whether resume() asks for the job or submits it again under
 * the same request id.
 */
#include "templates/ai_template_job.h"

AiTemplateJob::Step AiTemplateJob::start(const QString &requestId, const AiTemplateRequest &request,
                                         const QByteArray &reference) {
    // While an earlier job is pending, the new arguments are ignored and that one goes on.
    if (isPending()) return resume();
    *this = {};
    requestId_ = requestId;
    request_ = request;
    reference_ = reference;
    state_ = State::Connecting;
    ++submissions_;
    return Step::Submit;
}

AiTemplateJob::Step AiTemplateJob::resume() {
    if (!canResume()) return Step::Rest;
    state_ = State::Connecting;
    if (!id_.isEmpty()) return Step::Ask;
    ++submissions_;
    return Step::Submit;
}

AiTemplateJob::Step AiTemplateJob::timeToAsk() { return state_ == State::Working ? Step::Ask : Step::Rest; }

AiTemplateJob::Step AiTemplateJob::heard(const AiJobStatus &status) {
    id_ = status.id;
    if (status.state == AiJobStatus::Failed) return end(State::Failed);
    // The state stays a running one until the picture is prepared.
    if (status.state == AiJobStatus::Succeeded) return Step::Prepare;
    state_ = State::Working;
    return Step::Wait;
}

// A store that has no credit, or is signed out, may have paid for the job with a request whose answer was lost.
AiTemplateJob::Step AiTemplateJob::refused(int status) {
    const bool isKnown = !id_.isEmpty();
    const bool isAboutTheStore = status == 401 || status == 402 || status == 403;
    // A 402 to the first submission ends the job as Refused. To the second it counts as lost, and
    // the job can still be resumed.
    const bool wasRefused = status == 400 || status == 413 || status == 422 || (isAboutTheStore && submissions_ == 1);
    const bool isGone = status == 404 || status == 410;
    return isGone || (!isKnown && wasRefused) ? end(State::Refused) : lost();
}

AiTemplateJob::Step AiTemplateJob::lost() {
    return end(state_ == State::Working ? State::Interrupted : State::Unfinished);
}

AiTemplateJob::Step AiTemplateJob::unusable() { return end(State::Unusable); }
AiTemplateJob::Step AiTemplateJob::prepared() { return end(State::Succeeded); }

AiTemplateJob::Step AiTemplateJob::end(State state) {
    state_ = state;
    return Step::Rest;
}
