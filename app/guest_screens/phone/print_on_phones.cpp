/*
 * Shows guests' phones the finished print and carries out what they ask of it. Phones read a JSON
 * state that is built anew from the model, the print and the booth on each request, and their
 * commands go through perform() to the same model that the booth's own page uses. Changes of the
 * model pass through follow(), which counts the steps that become part of the scope. When the
 * model finishes, a smaller object takes over as the booth's kept result, so phones can still see
 * the picture, the order and the album.
 */
#include "guest_screens/phone/print_on_phones.h"

#include "base/json.h"

namespace {

constexpr int smallSide = 180;

// The usual count stands in for a missing one. Its default of 0 is out of range, so a command
// without copies is refused unless the caller names another default. The range is checked in 64
// bits, before narrowing could turn a huge number into a valid one.
int copiesIn(const QJsonObject &command, qint64 usual = 0) {
    const qint64 copies = json::integer(command, u"copies", usual);
    if (copies < 1 || copies > ComposePreviewModel::mostCopies()) throw Problem("打印份数需在 1–20 份之间", "copies");
    return int(copies);
}

// What has become of the order and of the photos on their way to the album.
QJsonObject withNews(QJsonObject state, const OrderNews &order, const PhoneAlbum &album,
                     const QFuture<PhotoGroup> &group, bool isComposing) {
    state["printStatus"] = order.status;
    state["printMessage"] = order.message;
    // Asking an unfinished future for its result would block, and a cancelled one has none. Until
    // the group is there, the state goes out without the album's entries.
    if (!group.isFinished() || !group.resultCount()) return state;
    const QJsonObject uploads = album(group.result(), isComposing);
    for (auto each = uploads.begin(); each != uploads.end(); ++each)
        state[each.key()] = *each;
    return state;
}

// What phones see of a print whose page was left. It keeps none of the guest's photos.
class LeftPrint : public QObject {
public:
    // The slot captures a plain pointer: a shared one, stored in the print's own connection, would
    // keep the print alive for as long as this object listens. The connection ends with the print,
    // so the pointer is valid whenever the slot runs.
    LeftPrint(const std::shared_ptr<GuestPrint> &print, std::shared_ptr<const OrderNews> order, PhoneAlbum album)
        : order_(std::move(order)), album_(std::move(album)), group_(print->group()) {
        connect(print.get(), &GuestPrint::changed, this, [this, print = print.get()] { learn(*print); });
        // The print may be done already and never signal again, so its present state is read at
        // once.
        learn(*print);
    }

    QJsonObject state() const {
        const bool hasFailed = !error_.isEmpty();
        // Failure outranks composing, and both outrank the order's own message. The closing words
        // appear only if none of these has anything to say.
        QString message = order_->message;
        if (hasFailed)
            message = "后台处理失败，请联系现场工作人员";
        else if (isComposing_)
            message = "照片正在后台处理，完成后会自动显示";
        else if (message.isEmpty())
            message = "本组已结束，可查看照片与取片状态";
        const QJsonObject state{{"title", hasFailed      ? "请联系现场工作人员"
                                          : isComposing_ ? "照片正在后台生成"
                                                         : "这一刻，已为你留住"},
                                {"message", message},
                                {"preview", picture_.text()},
                                {"error", hasFailed ? QJsonValue(error_) : QJsonValue()},
                                {"pendingCompose", isComposing_},
                                {"actions", QJsonArray()}};
        return withNews(state, *order_, album_, group_, isComposing_);
    }

private:
    void learn(const GuestPrint &print) {
        isComposing_ = print.isComposing();
        error_ = print.error();
        // A print without a picture leaves the last one in place, so phones don't lose what they
        // already see.
        if (!print.picture().isNull()) picture_.show(print.picture());
    }

    const std::shared_ptr<const OrderNews> order_;
    const PhoneAlbum album_;
    const QFuture<PhotoGroup> group_;
    PhonePicture picture_;
    bool isComposing_ = false;
    QString error_;
};

} // namespace

PrintOnPhones::PrintOnPhones(RemoteBooth &booth, ComposePreviewModel &model, std::shared_ptr<GuestPrint> print,
                             const LocaleService &locale, PhoneAlbum album, PageHandle &page)
    : booth_(booth), model_(model), print_(std::move(print)), locale_(locale), album_(std::move(album)), page_(page) {
    connect(&model, &ComposePreviewModel::changed, this, &PrintOnPhones::follow);
    connect(&model, &ComposePreviewModel::finished, this, &PrintOnPhones::leaveResult);
    follow();
}

// Each of the three functions shares ownership, so this object lives as long as the booth holds
// the screen. The page, the model and the booth are plain references and must outlive it.
RemoteScreen PrintOnPhones::screen(std::shared_ptr<PrintOnPhones> self) {
    return {[self] { return self->page_.isOnTop(); }, [self] { return self->state(); },
            [self](const QJsonObject &command) { return perform(self, command); }};
}

// The step grows when readiness, failure or the picture itself differs from the last look. If a
// ready result has step 1, recomposing makes it 2 and the new result 3. Comparing the picture's
// cache key also catches a picture that was replaced while the other two stayed the same.
void PrintOnPhones::follow() {
    const std::tuple now(isReady(), !model_.error().isEmpty(), print_->picture().cacheKey());
    if (std::exchange(seen_, now) != now) ++step_;
    if (isOurs() && isReady()) picture_.show(print_->picture()); // ready when phones ask
}

void PrintOnPhones::leaveResult() {
    // Only the page whose session the booth is open for may leave a result, or it would replace
    // that of other guests.
    if (!isOurs()) return;
    // The print is passed on but not owned by the new object; the function given to the booth is
    // what keeps that object alive.
    const auto result = std::make_shared<LeftPrint>(print_, model_.orderNews(), album_);
    booth_.keepResult([result] { return result->state(); });
}

// In the template's order, as the guest has chosen.
QJsonArray PrintOnPhones::frames() const {
    // Frames are gathered photo by photo, and the map sorts them by number. If photo 0 fills
    // frames 1 and 3 and photo 1 fills frame 2, the list runs 1, 2, 3 with photo indexes 0, 1, 0.
    QMap<int, QJsonObject> frames;
    for (int photo = 0; photo < int(print_->shots().size()); ++photo)
        for (const QVariant &entry : model_.framesOf(photo)) {
            const QVariantMap frame = entry.toMap();
            const int number = frame["number"].toInt();
            frames[number] = {{"id", frame["id"].toString()},
                              {"photoIndex", photo},
                              {"name", "画框 " + QString::number(number)},
                              {"styleId", frame["seen"].toString()}};
        }
    QJsonArray list;
    for (const QJsonObject &frame : std::as_const(frames))
        list << frame;
    return list;
}

QJsonArray PrintOnPhones::photos() {
    QJsonArray list;
    for (const SessionShotPtr &shot : print_->shots()) {
        const size_t index = size_t(list.size());
        // The small pictures are made on first need and kept for later requests, one for each
        // position. The index never runs ahead of the store by more than one, so adding a single
        // entry is enough.
        if (photos_.size() == index) photos_.push_back(std::make_unique<PhonePicture>(smallSide));
        // While the print isn't ready, or where a shot is missing, the entry keeps the text it
        // had. The list still has one entry for each shot, so its indexes match those that
        // retakePhoto expects.
        if (isReady() && shot) photos_[index]->show(shot->picture);
        list << QJsonObject{
            {"index", int(index)}, {"name", "照片 " + QString::number(index + 1)}, {"preview", photos_[index]->text()}};
    }
    return list;
}

QJsonObject PrintOnPhones::state() {
    if (!isOurs()) return RemoteBooth::unavailable();
    const bool isReady = this->isReady(), hasFailed = !model_.error().isEmpty(), mayPrint = booth_.mayPrint();

    QJsonArray actions;
    // Being ready excludes an error, so "recompose" can't be listed twice. After a failure it is
    // offered together with "return", while during submission the list is empty unless there is an
    // error.
    if (isReady) actions = {"retakePhoto", "retakeAll", "recompose", "setAiStyle", "setCopies"};
    if (isReady && mayPrint && model_.canPrint()) actions << "print";
    if (hasFailed) actions << "recompose";
    if (!model_.isSubmitting()) actions << "return";

    QJsonArray styles;
    for (const QString &style : aiStyles())
        styles << QJsonObject{{"id", style}, {"name", locale_.text("ai_style_" + style)}};

    // The later assignments win: an error replaces both other texts.
    QString message = "正在美颜与合成，请稍候；也可以返回现场继续拍摄";
    if (isReady) message = QString(mayPrint ? "可查看成片并提交现场打印" : "可查看成片") + "，或返回欢迎屏";
    if (hasFailed) message = model_.error();
    // The scope joins an id that is fixed for this page with the step, so each new result reaches
    // phones under a scope of its own.
    const QJsonObject state{{"scope", scope_ + "-" + QString::number(step_)},
                            {"phase", hasFailed ? "error"
                                      : isReady ? "result"
                                                : "processing"},
                            {"totalShots", int(print_->shots().size())},
                            {"returnSeconds", model_.secondsLeft()},
                            {"error", hasFailed ? QJsonValue(model_.error()) : QJsonValue()},
                            {"canAi", true},
                            {"photos", photos()},
                            {"frames", frames()},
                            {"styles", styles},
                            {"title", isReady ? "这一刻，已为你留住" : "正在处理照片"},
                            {"message", message},
                            {"preview", isReady ? picture_.text() : QJsonValue()},
                            {"copies", model_.copies()},
                            {"maxCopies", ComposePreviewModel::mostCopies()},
                            {"actions", actions}};
    return withNews(state, *model_.orderNews(), album_, print_->group(), !isReady);
}

// The shared pointer and the command are taken by value because the coroutine can be suspended
// while the order is placed, and both must last until it resumes.
QCoro::Task<QString> PrintOnPhones::perform(std::shared_ptr<PrintOnPhones> self, QJsonObject command) {
    const QString action = json::text(command, u"action");
    // This comes before the action is looked at, so even a command that is refused below has
    // called it.
    self->model_.startReturn();
    if (action != "print") co_return self->change(action, command);

    // A print command without a number means one copy. The order takes no count itself, so the
    // model has to be told first.
    const int copies = copiesIn(command, 1);
    self->model_.setCopies(copies);
    auto ordering = self->model_.order();
    const bool isOrdered = co_await ordering;
    if (!isOrdered) throw Problem("打印未入队，请检查现场提示", "not_ordered");
    co_return orderedText(copies);
}

QString PrintOnPhones::change(const QString &action, const QJsonObject &command) {
    if (action == "retakePhoto") {
        const qint64 photo = json::integer(command, u"photoIndex", -1);
        // A missing index arrives as -1 and is refused here too. Phones count from 0 and the
        // answer from 1: index 2 is reported as photo 3.
        if (photo < 0 || photo >= qint64(print_->shots().size())) throw Problem("该照片不可重拍", "no_photo");
        model_.retake(int(photo));
        return QStringLiteral("已进入照片 %1 重拍，其他照片保留").arg(photo + 1);
    }
    if (action == "retakeAll") {
        model_.retakeAll();
        return "已进入全部重拍";
    }
    if (action == "recompose") {
        model_.recompose();
        return "已开始重新合成";
    }
    if (action == "setCopies") {
        const int copies = copiesIn(command);
        model_.setCopies(copies);
        return QStringLiteral("已同步 %1 份").arg(copies);
    }
    if (action == "setAiStyle") {
        const QString style = json::text(command, u"styleId"), frame = json::text(command, u"frameId");
        if (style != "follow" && style != "none" && !isKnownStyle(style)) throw Problem("该特效不可用", "no_style");
        // The frame is looked up in the list as it is now, and both style and frame are checked
        // before the model is touched, so a refused command changes nothing. Without a frame the
        // style goes to the model as a whole.
        const QJsonArray frames = this->frames();
        const auto isIt = [&frame](const QJsonValue &each) { return each["id"].toString() == frame; };
        if (!frame.isEmpty() && std::none_of(frames.begin(), frames.end(), isIt))
            throw Problem("该画框不存在", "no_frame");
        if (frame.isEmpty())
            model_.chooseStyle(style);
        else
            model_.chooseFrameStyle(frame, style);
        return "已应用风格，正在后台生成；AI 特效按账号现有算力规则结算";
    }
    // Whatever matched nothing above ends here, "return" among it. A new action needs its branch
    // before this line, or it would close the page.
    model_.finish();
    return "已返回欢迎屏";
}
