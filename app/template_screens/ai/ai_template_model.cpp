/*
 * Drives the page that turns a reference picture into a template. Typed texts, paper and regions
 * form the request, while coroutines prepare the pictures in a worker. A job runs in a loop:
 * generate() starts it, take() carries out the step that the job names, ask() sends it, hear()
 * passes the answer back to the job, and a timer lies between two questions. When a picture
 * arrives, prepareResult() keeps it, and save() makes the template from it. The coroutines hold a
 * QPointer, as the model may be gone after a co_await; working_, saving_ and the job's state
 * together lock the inputs.
 */
#include "template_screens/ai/ai_template_model.h"

#include "base/files.h"
#include "base/worker.h"
#include "templates/canvas_geometry.h"
#include "templates/photo_slots.h"
#include "templates/slot_images.h"

#include <QFileInfo>
#include <QUuid>
#include <array>

namespace {

constexpr int screenSide = 1600, paintedSide = 4096;
constexpr std::array offeredPapers{PaperSize::Size2x6, PaperSize::Size4R, PaperSize::Size5R, PaperSize::Size6R,
                                   PaperSize::Size5x5};

QByteArray readReference(const QString &path) {
    // The size is asked before the file is read, so a huge one never gets into memory. 20 << 20 is
    // 20,971,520 bytes, and a file of just that size still passes.
    if (QFileInfo(path).size() > 20 << 20) throw Problem("请选择 20MB 以内的参考图");
    return readFile(path);
}

QString newId() { return QUuid::createUuid().toString(QUuid::WithoutBraces); }

} // namespace

AiTemplateModel::AiTemplateModel(AiJobClient &client, TemplateService &templates, const LocaleService &locale,
                                 PageHandle &page, std::chrono::milliseconds pause)
    : client_(client), templates_(templates), locale_(locale), page_(page) {
    wish_.name = locale.text("ai_tpl_first_name");
    wish_.description = locale.text("ai_tpl_prompt");
    pause_.setSingleShot(true);
    pause_.setInterval(pause);
    // The timer fires once for each Wait step; take() starts it again when the job wants to wait
    // longer.
    connect(&pause_, &QTimer::timeout, this, [this] { take(job_.timeToAsk()); });
    // Typing reaches checkAgain() by this way too: setTexts() emits the regions' changed(), which
    // the next line connects.
    connect(this, &AiTemplateModel::typed, this, [this] { regions_.setTexts(wish_.names, wish_.date); });
    connect(&regions_, &AiRegions::changed, this, &AiTemplateModel::checkAgain);
    page.setQuestion([this](std::function<void()> leave) {
        // During a save the wish to leave is dropped, not kept for later.
        if (saving_) return;
        if (!isPending() && !isUnsaved()) return leave();
        leave_ = std::move(leave);
        emit leaveAsked();
    });
}

void AiTemplateModel::leave() {
    // The member is emptied before the call, so a second leave() does nothing.
    if (const auto leave = std::exchange(leave_, {})) leave();
}

void AiTemplateModel::type(QString &field, const QString &text) {
    if (field == text || isLocked()) return;
    field = text;
    emit typed();
}

void AiTemplateModel::resetDescription() { setDescription(locale_.text("ai_tpl_prompt")); }

void AiTemplateModel::addPhrase(const QString &phrase) {
    const QString before = wish_.description.trimmed();
    // A phrase that the description already contains is not added again. Otherwise it goes behind
    // the trimmed text with a separator, or stands alone if there was none.
    if (!before.contains(phrase)) setDescription(before.isEmpty() ? phrase : before + "；" + phrase);
}

QStringList AiTemplateModel::papers() const {
    QStringList labels;
    for (const PaperSize paper : offeredPapers)
        labels << paperLabel(paper);
    return labels;
}

int AiTemplateModel::paper() const {
    // A paper that is not among the five offered gives 5, one past the last index.
    return int(std::find(offeredPapers.begin(), offeredPapers.end(), wish_.paper) - offeredPapers.begin());
}

void AiTemplateModel::setPaper(int paper) {
    if (isLocked() || paper == this->paper()) return;
    wish_.paper = offeredPapers.at(size_t(paper));
    changeCanvas();
}

void AiTemplateModel::setLandscape(bool landscape) {
    if (isLocked() || landscape == isLandscape()) return;
    wish_.orientation = landscape ? CanvasOrientation::Landscape : CanvasOrientation::Portrait;
    changeCanvas();
}

QSize AiTemplateModel::paperPixels() const { return canvasPixelSize(canvasOf(wish_)); }
double AiTemplateModel::aspect() const { return canvasAspect(canvasOf(wish_)); }

void AiTemplateModel::forgetResult() {
    result_ = {};
    paintedSize_ = {};
    job_ = {};
}

void AiTemplateModel::changeCanvas() {
    // The result was fitted to the old shape, so it can't stay when the paper or its direction
    // changes.
    forgetResult();
    // The empty path means the file already held. No part is passed on, so an earlier crop, which
    // had the old paper's shape, is dropped and the whole file is fitted anew.
    if (hasReference()) return start(prepareReference(this, {}, {}));
    emit changed();
}

AiTemplateRequest AiTemplateModel::request() const {
    AiTemplateRequest request = wish_;
    regions_.fill(request);
    return request;
}

void AiTemplateModel::showResult(bool result) {
    showsResult_ = result;
    emit changed();
}

QString AiTemplateModel::status() const {
    using State = AiTemplateJob::State;
    switch (job_.state()) {
    case State::None:
        return hasReference() ? "ai_tpl_imported" : "ai_tpl_begin";
    case State::Connecting:
        return "ai_tpl_connecting";
    case State::Working:
        return "ai_tpl_painting";
    case State::Interrupted:
        return "ai_tpl_interrupted";
    case State::Failed:
        return "ai_tpl_failed";
    case State::Succeeded:
        return "ai_tpl_painted";
    default:
        return "ai_tpl_unfinished";
    }
}

// The handler clears working_ only when the work throws; on success the task must do so itself
// before it emits changed(). A QCoro task runs at once up to its first wait, so the work has
// already read its input from the model when this body begins.
void AiTemplateModel::start(QCoro::Task<> work) {
    working_ = true;
    problem_.clear();
    emit changed();
    async::detach(this, std::move(work), [this](const Problem &problem) {
        working_ = false;
        problem_ = problem.text();
        emit changed();
    });
}

AiTemplateModel::Picture AiTemplateModel::fitted(const QByteArray &file, const PictureFit &fit) {
    const QImage whole = fitImageToAspect(file, fit);
    return {whole, smallCopy(whole, screenSide)};
}

void AiTemplateModel::chooseReference(const QString &file) {
    if (!isLocked()) start(prepareReference(this, file, {}));
}

// Of a new file, or anew of the one that is there.
QCoro::Task<> AiTemplateModel::prepareReference(QPointer<AiTemplateModel> self, QString path,
                                                std::optional<QRectF> part) {
    // The captures are copies taken before the worker starts, so the worker never touches the
    // model, which may change or vanish meanwhile.
    const auto prepare = [path, file = self->reference_.file,
                          fit = PictureFit{.aspect = self->aspect(), .part = part}] {
        Reference reference;
        reference.file = path.isEmpty() ? file : readReference(path);
        // Fills only the picture part of the reference; the file set above stays.
        static_cast<Picture &>(reference) = fitted(reference.file, fit);
        reference.jpeg = compressReference(reference.whole);
        return reference;
    };
    const Reference reference = co_await async::inWorker(prepare);
    if (!self) co_return;
    // Replaced only after everything has succeeded: if reading or fitting throws, the old
    // reference and its result remain.
    self->reference_ = reference;
    self->forgetResult();
    self->working_ = false;
    emit self->changed();
}

void AiTemplateModel::openCrop() {
    if (!isLocked() && hasReference()) start(readCrop(this));
}

QCoro::Task<> AiTemplateModel::readCrop(QPointer<AiTemplateModel> self) {
    // Read from the file and not from reference_.whole, which may already be cut. So the operator
    // can widen a crop again, and the region counts in fractions of the whole file, as
    // prepareReference() needs it.
    const auto read = [file = self->reference_.file] { return fitImageToAspect(file, {.longSide = screenSide}); };
    const QImage picture = co_await async::inWorker(read);
    if (!self) co_return;
    self->crop_ = std::make_unique<ReferenceCrop>(picture, self->aspect());
    self->working_ = false;
    emit self->cropChanged();
    emit self->changed();
}

void AiTemplateModel::closeCrop(bool apply) {
    if (!crop_) return;
    const QRectF part = crop_->region();
    // release() empties crop_ first, so whoever reads it on cropChanged() gets null, while the
    // object lives on until the event loop deletes it.
    crop_.release()->deleteLater(); // its dialog still shows it
    emit cropChanged();
    if (apply) start(prepareReference(this, {}, part));
}

void AiTemplateModel::detectPhotos() {
    if (!isLocked() && hasReference()) start(detectNow(this));
}

QCoro::Task<> AiTemplateModel::detectNow(QPointer<AiTemplateModel> self) {
    // Searches the picture that is on the canvas: the painted one if it is shown, otherwise the
    // reference.
    const auto find = [picture = self->showsResult() ? self->result_.whole : self->reference_.whole] {
        return findOpenings(picture.convertToFormat(QImage::Format_ARGB32));
    };
    const QList<QRectF> found = co_await async::inWorker(find);
    if (!self) co_return;
    // Ends in the handler of start(), which shows the text and clears working_; the regions stay
    // as they were.
    if (found.isEmpty()) throw Problem("未识别到清晰的黑、灰、白或透明照片框，请使用「框选照片区域」手动标注");
    self->regions_.setPhotos(found);
    self->working_ = false;
    emit self->changed();
}

// What the request lacks stands there until it is mended.
void AiTemplateModel::checkAgain() {
    // Only a generate() that was turned down sets this flag. From then on each edit checks the
    // request again, until it passes and the message goes.
    if (!isIncomplete_) return;
    try {
        checkRequest(request());
        isIncomplete_ = false;
        problem_.clear();
    } catch (const Problem &problem) {
        problem_ = problem.text();
    }
    emit changed();
}

void AiTemplateModel::generate() {
    if (isBusy()) return;
    // A job whose outcome is open is taken up again, so no second one is started beside it.
    if (isPending()) return resume();
    // Set so that checkAgain() does its check; it is still set afterwards only if the request
    // lacks something.
    isIncomplete_ = true;
    checkAgain();
    if (isIncomplete_) return;
    const AiTemplateRequest request = this->request();
    try {
        if (!hasReference()) throw Problem("请先上传参考图");
        // Kept in the model, since the later questions about this job go out with the same owner.
        owner_ = client_.connect();
    } catch (const Problem &problem) {
        problem_ = problem.text();
        return emit changed();
    }
    take(job_.start(newId(), request, reference_.jpeg)); // the picture before was paid for, and stays until the next
}

void AiTemplateModel::resume() {
    if (!isBusy()) take(job_.resume());
}

void AiTemplateModel::take(AiTemplateJob::Step step) {
    using Step = AiTemplateJob::Step;
    // Wait starts the timer, Submit and Ask send a message, and other steps only announce the new
    // state.
    if (step == Step::Wait) pause_.start();
    if (step == Step::Submit || step == Step::Ask) {
        if (job_.state() == AiTemplateJob::State::Connecting) problem_.clear();
        // The inputs are locked while a job runs, so a half begun drawing ends here.
        regions_.setDrawing(false);
        async::detach(this, ask(this, step), [this](const Problem &problem) { fail(problem); });
    }
    emit changed();
}

QCoro::Task<> AiTemplateModel::ask(QPointer<AiTemplateModel> self, AiTemplateJob::Step step) {
    // The copy lives in the coroutine, so what it gives the client does not depend on job_, which
    // may change or go while the call waits.
    const AiTemplateJob job = self->job_;
    AiJobClient &client = self->client_;
    auto asking = step == AiTemplateJob::Step::Submit
                      ? client.submit(self->owner_, job.requestId(), job.request(), job.reference())
                      : client.status(self->owner_, job.id());
    const AiJobStatus status = co_await asking;
    if (!self) co_return;
    self->hear(status);
}

void AiTemplateModel::hear(const AiJobStatus &status) {
    const AiTemplateJob::Step next = job_.heard(status);
    if (next == AiTemplateJob::Step::Prepare)
        return async::detach(this, prepareResult(this, status), [this](const Problem &problem) {
            // The new code makes fail() report the picture as unusable; with another code it would
            // count as a lost connection.
            fail(Problem(problem.text(), AiJobClient::unusablePicture));
        });
    // Set before take(), whose changed() then announces the message together with the state.
    if (job_.state() == AiTemplateJob::State::Failed)
        problem_ = status.error.isEmpty() ? QStringLiteral("生成失败，请联系管理员") : status.error;
    take(next);
}

QCoro::Task<> AiTemplateModel::prepareResult(QPointer<AiTemplateModel> self, AiJobStatus status) {
    // The shape comes from the request that was sent with the job.
    const double aspect = canvasAspect(canvasOf(self->job_.request()));
    const auto prepare = [picture = status.picture, aspect] {
        return fitted(picture, {.aspect = aspect, .longSide = paintedSide});
    };
    const Picture result = co_await async::inWorker(prepare);
    if (!self) co_return;
    self->result_ = result;
    self->paintedSize_ = status.size;
    self->isSaved_ = false;
    self->showsResult_ = true;
    self->problem_.clear();
    // Last, because prepared() moves the job on and take() announces it, when the result must
    // already be in place.
    self->take(self->job_.prepared());
}

void AiTemplateModel::fail(const Problem &problem) {
    problem_ = problem.text();
    // A status other than zero means that the service refused. Otherwise the problem's code tells
    // an unusable picture from a lost answer.
    if (const int status = VendorApi::refusalStatus(problem))
        take(job_.refused(status));
    else
        take(problem.code() == AiJobClient::unusablePicture ? job_.unusable() : job_.lost());
}

void AiTemplateModel::save() {
    if (isBusy() || !hasResult()) return;
    // Set before the task starts: from here on isBusy() refuses other work, and the page's
    // question lets nobody leave.
    saving_ = true;
    problem_.clear();
    emit changed();
    async::detach(this, saveNow(this), [this](const Problem &problem) {
        saving_ = false;
        problem_ = problem.text();
        emit changed();
    });
}

// With the regions as they are now: they were moved to where the painted openings are.
QCoro::Task<> AiTemplateModel::saveNow(QPointer<AiTemplateModel> self) {
    const QString id = "ai-" + newId();
    const auto make = [request = self->request(), painted = self->result_.whole, id] {
        return templateFromAi(request, painted, id);
    };
    // Taken before the wait, because the model may be gone after it. The template is saved even
    // then; only the steps that touch the page are skipped.
    TemplateService &templates = self->templates_;
    const DesignedTemplate made = co_await async::inWorker(make);
    auto saving = templates.saveTemplateWithAsset(made.design, made.picture);
    co_await saving;
    if (!self) co_return;
    self->saving_ = false;
    // Both flags change before close(), so that the page's question finds nothing unsaved.
    self->isSaved_ = true;
    emit self->changed(); // the page stays if the operator rather waits for another picture
    self->page_.close(id);
}
