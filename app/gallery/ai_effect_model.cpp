/*
 * Lets a guest restyle the frames of one print, one at a time, and hands the result over exactly
 * once. choose() starts run(), which works on copies, so that a style can finish after the dialog
 * has gone. While somebody still watches, run() puts the new print back and show() decodes it for
 * display. Otherwise finishBehind() keeps it. isPainting_ bars a second style meanwhile, and
 * isLeft_ is shared by leave() and apply(), so that just the first of them counts.
 */
#include "gallery/ai_effect_model.h"

#include "base/worker.h"
#include "pictures/photo_codec.h"

using namespace std::chrono_literals;

static const QString none = QStringLiteral("none");

static void logProblem(const Problem &problem) { qWarning().noquote() << "[AiEffect]" << problem.logged(); }

AiEffectModel::AiEffectModel(const Services &services, StyledPrint print, Keep keepBehind)
    : services_(services), keepBehind_(std::move(keepBehind)), print_(std::move(print)) {
    const int photos = int(print_.photos.size());
    const auto add = [this](const QString &id, int photo, const QRectF &rect) {
        AiEffectFrame frame;
        frame.id = id;
        frame.photo = photo + 1;
        frame.rect = rect;
        frames_ << frame;
    };
    // An element's x and y are its centre, while the rect wants the left upper corner: x 0.5 with
    // w 0.4 begins at 0.3. Without a design the rects stay empty and the photo's index is the id.
    if (print_.design)
        for (const TemplateElement &frame : photoFrames(*print_.design, photos))
            add(frame.id, slotIndexOf(frame), {frame.x - frame.w / 2, frame.y - frame.h / 2, frame.w, frame.h});
    else
        for (int photo = 0; photo < photos; ++photo)
            add(QString::number(photo), photo, {});
    async::detach(this, show(), logProblem);
}

QStringList AiEffectModel::styles() const {
    QStringList styles;
    for (const AiEffectFrame &frame : frames_) {
        const QString style = print_.frames.value(frame.id).style;
        // A frame without a style, or with an unknown one, still gets an entry, as choose() looks
        // styles up by the frame's index.
        styles << (isKnownStyle(style) ? style : none);
    }
    return styles;
}

QCoro::Task<> AiEffectModel::show() {
    const QPointer self = this;
    const QByteArray jpeg = print_.jpeg;
    auto decoding = async::inWorker([jpeg] { return decodePhoto(jpeg, 1600); });
    const QImage picture = co_await decoding;
    // The model may have gone during decoding, or print_ may hold a newer picture, whose own
    // show() sets it. An older result must not replace that.
    if (!self || jpeg != print_.jpeg) co_return;
    picture_ = picture;
    emit changed();
}

void AiEffectModel::choose(int frame, const QString &style) {
    // The range check has to come before styles()[frame].
    if (isPainting_ || isLeft_ || frame < 0 || frame >= frames_.size() || styles()[frame] == style) return;
    isPainting_ = true;
    emit changed();
    async::detach(nullptr, run(this, services_, print_, keepBehind_, frames_[frame].id, style == none ? "" : style),
                  logProblem);
}

// On copies: dialog, page and gallery may go while it waits. The dialog takes the print, or it is kept; never both.
QCoro::Task<> AiEffectModel::run(QPointer<AiEffectModel> dialog, Services services, StyledPrint print, Keep keepBehind,
                                 QString frame, QString style) {
    const PrintDesk &desk = services.desk;
    const NoticeService::Answer answer = desk.notices.answer();
    const auto isWatched = [dialog] { return dialog && !dialog->isLeft_; };
    QString problem;
    try {
        auto styling = services.prints.restyle(print, frame, style);
        // If this throws, print keeps its former value, so the code below still has the earlier
        // styles to keep.
        print = co_await styling;
    } catch (const std::exception &error) {
        logProblem(Problem::of(error));
        problem = Problem::of(error).text();
    }
    // When leave() came during the painting, it left the keeping to this branch.
    if (!isWatched()) {
        auto finishing = finishBehind(desk, keepBehind, print, answer, problem);
        co_await finishing;
        co_return;
    }
    dialog->isPainting_ = false;
    if (problem.isEmpty()) {
        dialog->print_ = print;
        dialog->isEdited_ = true;
        async::detach(dialog, dialog->show(), logProblem);
    } else {
        answer.show(desk.text("ai_effect_failed", {{"reason", problem}}), NoticeService::Problem, 4s);
    }
    emit dialog->changed();
}

// Also after a failure: earlier styles are in the print, and that of an import lies nowhere else.
QCoro::Task<> AiEffectModel::finishBehind(PrintDesk desk, Keep keep, StyledPrint print, NoticeService::Answer answer,
                                          QString problem) {
    try {
        auto keeping = keep(print);
        co_await keeping;
    } catch (const std::exception &error) {
        logProblem(Problem::of(error));
        problem = Problem::of(error).text();
    }
    // A failure to keep replaces that of the style, so that one message appears; both are logged.
    if (!problem.isEmpty()) answer.problem(desk.text("ai_effect_failed_behind", {{"reason", problem}}));
}

void AiEffectModel::leave() {
    // An untouched print returns before isLeft_ is set, so nothing is marked as left.
    if ((!isPainting_ && !isEdited_) || std::exchange(isLeft_, true)) return;
    if (!isPainting_)
        async::detach(nullptr, finishBehind(services_.desk, keepBehind_, print_, services_.desk.notices.answer(), {}),
                      logProblem);
    const Services services = services_; // the page goes, and this with it
    emit left();
    services.returnToCamera();
    services.desk.notices.tellGuests("ai_effect_behind");
}

void AiEffectModel::apply() {
    if (isEdited_ && !isPainting_ && !std::exchange(isLeft_, true)) emit applied();
}
