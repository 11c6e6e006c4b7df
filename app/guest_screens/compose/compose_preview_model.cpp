/*
 * Runs the page that shows a composed print and lets guests print it, fetch it by code, restyle it
 * or retake photos. Changes of the print arrive in update(), which refreshes the page and restarts
 * the countdown that closes it. The page is left through finish(), which ends the session, or
 * through capture(), which keeps it for new photos; both leave flow_ first, and nearly all else
 * checks isLeft() before it acts. Printing and the code are coroutines that hold the countdown
 * back while they run.
 */
#include "guest_screens/compose/compose_preview_model.h"

#include "base/single_flight.h"
#include "guest_screens/session_entrance.h"

#include <QPointer>

// Words for the page, not styles: in an AiChoice the first is the followTemplate flag and the
// second an empty style.
static const QString follow = QStringLiteral("follow"), none = QStringLiteral("none");

// The printing reads the design through flow_, as the parameter has been moved from by then; flow_
// must therefore be declared before printing_.
ComposePreviewModel::ComposePreviewModel(SessionFlow &session, std::shared_ptr<GuestPrint> flow,
                                         const ComposeReviewPrinting::Services &services, const AppConfig &config,
                                         Navigator &navigator, ShowCode showCode, QVariantMap onward, int patience)
    : session_(session), flow_(std::move(flow)), printing_(services, flow_->design()), notices_(services.notices),
      config_(config), navigator_(navigator), showCode_(std::move(showCode)), onward_(std::move(onward)),
      patience_(patience) {
    connect(flow_.get(), &GuestPrint::changed, this, &ComposePreviewModel::update);
    connect(&printing_, &ComposeReviewPrinting::changed, this, &ComposePreviewModel::changed);
    // After the connections, so that no change of the first composing is missed.
    flow_->compose();
}

// However the page was closed, the guest's session ends with it; unless the next guest's has begun.
ComposePreviewModel::~ComposePreviewModel() {
    // Left already by finish() or capture(). After the latter the session must live on for the
    // retake.
    if (isLeft()) return;
    flow_->leave();
    if (session_.recordId() == flow_->recordId()) session_.end(SessionStatus::Completed);
}

void ComposePreviewModel::update() {
    if (isLeft()) return;
    // Cancelled separately, since startReturn() may decline, and an old countdown must not close
    // the page during a new composing.
    return_.cancel();
    startReturn(); // after a failure as well: the next guest must not find it
    emit changed();
    emit photosChanged();
}

void ComposePreviewModel::startReturn() {
    if (isLeft() || isComposing() || isSubmitting() || isScanned_) return;
    const Settings &settings = config_.settings();
    // Either the operator's time or the patience that came with the page; when it runs out, the
    // page finishes as if the guests had closed it.
    return_.start(
        settings.composeAutoReturn ? int(settings.composeAutoReturnSeconds) : patience_,
        [this](int left) {
            secondsLeft_ = left;
            emit secondsLeftChanged();
        },
        [this] { finish(); });
}

QVariantList ComposePreviewModel::photos() const {
    QVariantList photos;
    for (const SessionShotPtr &shot : flow_->shots())
        if (shot) photos << shot->picture;
    return photos;
}

void ComposePreviewModel::printShown() {
    // Logs the first call alone, and nothing if the session has no time of completion.
    if (std::exchange(isShown_, true) || !session_.sinceCompleted().isValid()) return;
    qInfo("[Timing] last keep to print on screen %lld ms", session_.sinceCompleted().elapsed());
}

void ComposePreviewModel::setCopies(int copies) {
    if (printing_.setCopies(copies)) startReturn();
}

void ComposePreviewModel::orderPrint() {
    async::detach(this, discarded(order()),
                  [](const Problem &problem) { qWarning().noquote() << "[ComposePreview]" << problem.logged(); });
}

QCoro::Task<bool> ComposePreviewModel::order() {
    if (isLeft() || isSubmitting() || !printing_.isReady()) co_return false;
    if (isComposing() || flow_->print().isEmpty()) {
        notices_.tellGuests("notice_still_composing");
        co_return false;
    }
    const QPointer self = this;
    QElapsedTimer time;
    time.start();
    // A slow printer must not see the page closed under its order; a failure starts the countdown
    // again below.
    return_.cancel();
    auto printing = printing_.print(flow_);
    const bool ordered = co_await printing;
    if (!self || isLeft()) co_return ordered;
    if (ordered) {
        finish();
        qInfo("[ComposePreview] 点击打印→返回欢迎屏 %lldms", time.elapsed());
    } else {
        session_.cues().say("printFailed");
        startReturn();
    }
    co_return ordered;
}

void ComposePreviewModel::showCode() {
    // The flag stops a second code and also keeps startReturn() from counting, even if the print
    // changes meanwhile. It falls when the code is closed or has failed.
    if (isLeft() || isSubmitting() || std::exchange(isScanned_, true)) return;
    return_.cancel();
    async::detach(this, showCodeNow(), [this](const Problem &) {
        isScanned_ = false;
        startReturn();
    });
}

QCoro::Task<> ComposePreviewModel::showCodeNow() {
    const QPointer self = this;
    const QFuture<PhotoGroup> finding = flow_->group();
    const PhotoGroup group = co_await finding;
    if (!self || isLeft()) co_return;
    auto showing = showCode_(group);
    co_await showing;
    if (!self) co_return;
    isScanned_ = false;
    startReturn();
}

QString ComposePreviewModel::generalStyle() const {
    const AiChoice &choice = flow_->choice();
    // The flag wins over a style that may be set beside it.
    return choice.followTemplate ? follow : choice.style.isEmpty() ? none : choice.style;
}

QString ComposePreviewModel::aiStyle() const {
    return flow_->choice().frames.isEmpty() ? generalStyle() : QStringLiteral("frames");
}

void ComposePreviewModel::chooseStyle(const QString &style) {
    // Starts from a fresh choice, so the styles of single frames are dropped.
    choose({.followTemplate = style == follow, .style = isKnownStyle(style) ? style : QString()});
}

QVariantList ComposePreviewModel::framesOf(int photo) const {
    const AiChoice &choice = flow_->choice();
    QVariantList frames;
    int number = 0;
    for (const TemplateElement &frame : photoFrames(flow_->design(), int(flow_->shots().size()))) {
        // Counts before the filter, so numbers run through the whole design: if its frames show
        // photos 0, 1 and 0, photo 0 gets numbers 1 and 3.
        ++number;
        if (slotIndexOf(frame) != photo) continue;
        const QString own = choice.frames.value(frame.id);
        // No entry means the general style, an empty entry means none; value() alone returns an
        // empty string for both.
        const QString style = !choice.frames.contains(frame.id) ? generalStyle() : own.isEmpty() ? none : own;
        // What following comes to: the frame's own style in the template, if it has one.
        const QString seen = style == follow ? frame.aiStyle.value_or(follow) : style;
        frames << QVariantMap{{"id", frame.id}, {"number", number}, {"style", style}, {"seen", seen}};
    }
    return frames;
}

void ComposePreviewModel::chooseFrameStyle(const QString &frame, const QString &style) {
    AiChoice choice = flow_->choice();
    if (style == follow)
        choice.frames.remove(frame);
    else
        choice.frames[frame] = isKnownStyle(style) ? style : QString();
    choose(choice);
}

void ComposePreviewModel::choose(const AiChoice &choice) {
    if (!isLeft() && !isSubmitting()) flow_->choose(choice);
}

void ComposePreviewModel::retake(int photo) { capture({{"retakeIndex", photo}}); }

// A single photo is retaken by its index, like any other; several are asked for together.
void ComposePreviewModel::retakeAll() { retake(flow_->shots().size() == 1 ? 0 : SessionEntrance::allPhotos); }

void ComposePreviewModel::capture(const QVariantMap &arguments) {
    if (isLeft() || isSubmitting()) return;
    // Before the route changes, or the destructor would end the session that the retake needs.
    flow_->leave();
    return_.cancel();
    QVariantMap all = onward_;
    // Replaces values of the same name that came with the page.
    all.insert(arguments);
    navigator_.replaceRoute("/session-flow", all);
}

void ComposePreviewModel::recompose() {
    if (!isLeft() && !isSubmitting()) flow_->compose();
}

void ComposePreviewModel::finish() {
    if (isLeft()) return;
    return_.cancel();
    if (isComposing()) notices_.tellGuests("notice_composing_behind");
    // Read before the flow is left, since it decides how the session ends.
    const bool failed = !error().isEmpty();
    flow_->leave();
    emit finished();
    // By now the session may belong to the next guest, and then it isn't ended here.
    if (session_.recordId() == flow_->recordId())
        session_.end(failed ? SessionStatus::Error : SessionStatus::Completed);
    navigator_.enterKioskHome();
}
