/*
 * Translates between the capture page's model and guests' phones: state() describes the page as
 * JSON, and perform() turns a command into a call on the model. follow() runs at each change of
 * the model or its review; it counts steps for the scope and has a review photo encoded early.
 * Live pictures are instead made on demand: each state() outside a review may start one through
 * followCamera(), and a later state() carries it. If the booth is not open for the page's session,
 * state() tells only that it is unavailable.
 */
#include "guest_screens/phone/capture_on_phones.h"

#include "base/json.h"

#include <QPointer>

CaptureOnPhones::CaptureOnPhones(RemoteBooth &booth, CaptureScreenModel &model, const LocaleService &locale,
                                 Navigator &navigator, QVariantMap templateArguments, PageHandle &page)
    : booth_(booth), model_(model), locale_(locale), navigator_(navigator),
      templateArguments_(std::move(templateArguments)), page_(page) {
    connect(&model, &CaptureScreenModel::changed, this, &CaptureOnPhones::follow);
    connect(model.review(), &ShotReviewModel::changed, this, &CaptureOnPhones::follow);
    follow();
}

RemoteScreen CaptureOnPhones::screen(std::shared_ptr<CaptureOnPhones> self) {
    // Each closure holds a share of the object, so it lives as long as a copy of the screen does.
    return {[self] { return self->page_.isOnTop(); }, [self] { return self->state(); },
            [self](const QJsonObject &command) -> QCoro::Task<QString> { co_return self->perform(command); }};
}

CaptureOnPhones::Phase CaptureOnPhones::phase() const {
    // A photo on show that cannot be decided on yet counts as capturing or ready.
    if (model_.review()->isShown() && model_.review()->isDecidable()) return Phase::Review;
    return model_.tools()->isLocked() || model_.tools()->recording()->isChosen() ? Phase::Capturing : Phase::Ready;
}

// What was pressed for the photo before must not decide about this one, nor about its second try.
void CaptureOnPhones::follow() {
    // A shot taken again keeps its number, but the phase goes from Review to another and back, and
    // step_ grows each time.
    const std::tuple now(phase(), model_.review()->isShown() ? model_.review()->shot() : model_.shot(),
                         model_.templateName());
    if (std::exchange(seen_, now) != now) ++step_;
    if (std::exchange(countdown_, model_.countdown()) != countdown_) sinceTick_.start();
    if (isOurs() && phase() == Phase::Review) reviewed_.show(model_.review()->picture()); // ready when phones ask
}

void CaptureOnPhones::followCamera() {
    constexpr int pause = 1500;
    // Phones may ask more often than a picture is needed: asked at 0, 700 and 1600 ms, this
    // fetches at 0 and 1600. The clock starts before the fetching, so an empty frame waits out the
    // pause too.
    if (model_.cameraId().isEmpty() || (sinceFrame_.isValid() && !sinceFrame_.hasExpired(pause))) return;
    sinceFrame_.start();
    LiveCameras &cameras = *model_.cameras();
    // A webcam has to be opened first, which takes a wait; a failure leaves the last picture.
    if (cameras.webcamDriverFor(model_.cameraId())) return async::detach(this, showWebcam(), [](const Problem &) {});
    const QByteArray frame = cameras.service().frames().frame(model_.cameraId());
    if (frame.isEmpty()) return;
    showLive([frame] {
        constexpr int width = 480;
        return decodeLiveFrame(frame, width).picture;
    });
}

QCoro::Task<> CaptureOnPhones::showWebcam() {
    const QPointer self = this;
    auto opening = model_.cameras()->webcamDriverFor(model_.cameraId())->openSession(model_.cameraId());
    const UvcWebcamDriver::Session session = co_await opening;
    if (!self) co_return;
    const QImage picture = session->picture();
    if (!picture.isNull()) showLive([picture] { return picture; });
}

// As the guests see themselves at the booth.
void CaptureOnPhones::showLive(const PhonePicture::Draw &draw) {
    // Turns and mirroring are read now, as the drawing runs in a worker and must not touch the
    // model. Mirroring comes after turning, so it swaps left and right as seen.
    live_.showNext([draw, turns = model_.cameras()->quarterTurns(), isMirrored = model_.isMirrored()] {
        return draw().transformed(QTransform().rotate(90 * turns)).mirrored(isMirrored, false);
    });
}

QString CaptureOnPhones::message() const {
    const ShotReviewModel &review = *model_.review();
    if (model_.tools()->settings()) return "现场正在调节相机参数，请稍候";
    if (phase() == Phase::Review)
        return QStringLiteral("第 %1 / %2 张，可确认或重拍；").arg(review.shot()).arg(review.total()) +
               (review.secondsLeft() < 1 ? "请点击确认后进入下一步" : "倒计时结束后自动继续");
    if (phase() == Phase::Ready)
        return model_.cameraId().isEmpty() ? "正在连接相机，请稍候" : "请看相机镜头，点击开始拍摄";
    return QStringLiteral("第 %1 / %2 张，正在拍摄与处理，请稍候").arg(model_.shot()).arg(review.total());
}

QJsonObject CaptureOnPhones::state() {
    if (!isOurs()) return RemoteBooth::unavailable();
    const CaptureTools &tools = *model_.tools();
    const ShotReviewModel &review = *model_.review();
    const Phase phase = this->phase();
    const bool isReview = phase == Phase::Review, isReady = phase == Phase::Ready;
    if (!isReview) followCamera();

    // While capturing the list stays empty, so phones are offered nothing.
    QJsonArray actions;
    if (isReview) actions = {"confirm", "retake"};
    if (isReview && review.isRetouched()) actions << "compare";
    if (isReady) actions = {"changeTemplate", "mirror"};
    if (isReady && model_.canShoot()) actions << "capture";
    if (isReady) actions << "return";

    constexpr int second = 1000;
    // The time on sinceTick_ is taken off: 3 seconds on the counter and 400 ms gone make 2600. The
    // result is held between 0 and 99000 further down.
    const qint64 left = model_.countdown() * second - (sinceTick_.isValid() ? sinceTick_.elapsed() : 0);
    const QString error = model_.error().isEmpty() ? QString() : locale_.text(model_.error());
    const char *const names[] = {"ready", "capturing", "review"};
    return {{"scope", scope_ + "-" + QString::number(step_)},
            {"phase", error.isEmpty() ? names[int(phase)] : "error"},
            {"error", error.isEmpty() ? QJsonValue() : error},
            {"shot", isReview ? review.shot() : model_.shot()},
            {"totalShots", review.total()},
            {"reviewSeconds", review.secondsLeft()},
            {"mirror", model_.isMirrored()},
            {"showOriginal", review.isComparing()},
            {"cameraName", tools.cameraNames().value(tools.cameraIndex())},
            {"selectedTemplateId", model_.templateId()},
            {"title", model_.templateName().isEmpty() ? "遥控拍摄" : model_.templateName()},
            {"message", error.isEmpty() ? message() : error},
            {"countdown", model_.countdown()},
            {"countdownRemainingMs", model_.countdown() ? std::clamp<qint64>(left, 0, 99 * second) : 0},
            {"preview", isReview ? reviewed_.text() : live_.text()},
            {"actions", actions}};
}

QString CaptureOnPhones::perform(const QJsonObject &command) {
    const QString action = json::text(command, u"action");
    CaptureTools &tools = *model_.tools();
    ShotReviewModel &review = *model_.review();
    model_.stay();
    emit model_.steered();
    // Answers before the action is looked at, so nothing is shot or left while the settings are
    // open.
    if (tools.settings()) return "正在调节相机参数，请完成后再操作";
    if (action == "capture") {
        model_.shoot(nullptr);
        return "已开始倒计时，请看相机镜头";
    }
    if (action == "confirm") {
        review.keep();
        return "已确认，继续拍摄";
    }
    if (action == "retake") {
        review.retake();
        return "已选择重拍，请准备";
    }
    if (action == "compare") {
        review.compare(!review.isComparing());
        return review.isComparing() ? "正在显示原图" : "正在显示处理后照片";
    }
    if (action == "mirror") {
        tools.setMirrored(!tools.isMirrored());
        return tools.isMirrored() ? "镜像已开启" : "镜像已关闭";
    }
    if (action == "changeTemplate") {
        QVariantMap arguments = templateArguments_;
        arguments["activeTemplateId"] = model_.templateId();
        // Passes the phone's session on; without it the template page would not be open for the
        // phone. It replaces an entry of the same name.
        arguments.insert(phoneSessionOf(page_.arguments()));
        navigator_.replaceRoute("/template-select", arguments);
        return "已返回模板选择";
    }
    model_.leave();
    // leave() decides where the page goes, so the answer is read from the route it has led to.
    return navigator_.currentRoute() == "/compose" ? "已返回成片" : "已返回欢迎屏";
}
