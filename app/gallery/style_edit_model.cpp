/*
 * Opens a finished print in an AiEffectModel and saves what comes out of it. start() launches
 * open(), show() builds the effect, and the effect's signals lead to keep() and close(). open()
 * and keep() are static and get copies and a QPointer, so that saving and telling a failure don't
 * need the model to be there.
 */
#include "gallery/style_edit_model.h"

#include "base/worker.h"
#include "gallery/gallery_scan.h"

using namespace std::chrono_literals;

static void logProblem(const Problem &problem) { qWarning().noquote() << "[AiEffect]" << problem.logged(); }

static void tellFailure(const PrintDesk &desk, const NoticeService::Answer &answer, const Problem &problem) {
    logProblem(problem);
    answer.show(desk.text("ai_edit_failed", {{"reason", problem.text()}}), NoticeService::Problem, 6s);
}

void StyleEditModel::start(const GalleryItem &print, const QString &chosen) {
    if (!canEdit(print)) {
        services_.desk.notices.answer().info(services_.desk.text("ai_edit_impossible"));
        return;
    }
    // One print at a time: a start is ignored while another print is open or being opened.
    if (effect_ || std::exchange(isOpening_, true)) return;
    async::detach(this, open(this, services_, print, chosen), logProblem);
}

QCoro::Task<> StyleEditModel::open(QPointer<StyleEditModel> self, AiEffectModel::Services services, GalleryItem print,
                                   QString chosen) {
    const NoticeService::Answer answer = services.desk.notices.answer();
    // Caught here and not left to logProblem, so that the operator is told and isOpening_ is reset
    // below in either case.
    try {
        auto opening = services.prints.open(print, chosen);
        const StyledPrint styled = co_await opening;
        if (self) self->show(print, chosen, styled);
    } catch (const std::exception &error) {
        tellFailure(services.desk, answer, Problem::of(error));
    }
    if (self) self->isOpening_ = false;
}

void StyleEditModel::show(const GalleryItem &print, const QString &chosen, const StyledPrint &styled) {
    const NoticeService::Answer answer = services_.desk.notices.answer();
    // Given to the effect and also used for its applied signal. It holds a QPointer and copies, so
    // it can be called after this model has gone.
    const auto keepIt = [self = QPointer(this), services = services_, print, chosen, answer](
                            const StyledPrint &result) { return keep(self, services, print, chosen, result, answer); };
    effect_ = std::make_unique<AiEffectModel>(services_, styled, keepIt);
    connect(effect_.get(), &AiEffectModel::left, this, &StyleEditModel::close);
    connect(effect_.get(), &AiEffectModel::applied, this, [this, keepIt, answer] {
        const PrintDesk desk = services_.desk;
        // Tied to the notices, so the saving goes on without this model. keep() takes its own copy
        // of the print before close() gives up the effect.
        async::detach(&desk.notices, keepIt(effect_->print()),
                      [desk, answer](const Problem &problem) { tellFailure(desk, answer, problem); });
        close();
    });
    emit changed();
}

QCoro::Task<> StyleEditModel::keep(QPointer<StyleEditModel> self, AiEffectModel::Services services, GalleryItem print,
                                   QString chosen, StyledPrint styled, NoticeService::Answer answer) {
    // Without a change nothing is saved, and there is neither a notice nor a signal.
    if (!styled.isChanged) co_return;
    auto keeping = services.prints.keep(print, styled);
    const QString path = co_await keeping;
    answer.show(services.desk.text("ai_effect_saved"), NoticeService::Success, 4s);
    // The saved file is read back, so that listeners get the print as it now lies on the disk. If
    // that yields nothing, kept isn't emitted.
    auto reading = async::inOwnThread([path] { return readPrint(path); });
    const GalleryItemRef now = co_await reading;
    if (self && now) emit self->kept(chosen, now);
}

void StyleEditModel::close() {
    // May be called again after the effect has been given up, and then does nothing.
    if (!effect_) return;
    effect_.release()->deleteLater(); // it may be the one that asks
    emit changed();
}
