/*
 * Composes a print from the shots, ahead of time if start() was called, so that take() may find it
 * ready. Either way goes through compose(), which waits a limited time for retouching, gets the
 * number and hands photos and AI pictures to the composer. The photos used are kept with the
 * print, so that take() can tell whether it is still up to date.
 */
#include "session/pre_composition.h"

#include <QElapsedTimer>

using namespace std::chrono_literals;

namespace {

// Wraps a future as a task, which is what withTimeout() is given here.
template <class Result>
QCoro::Task<Result> wait(QFuture<Result> result) {
    co_return co_await result;
}

} // namespace

QCoro::Task<PreComposition::Composed> PreComposition::composeAhead(Template design, Shots shots, PhotoLook look) {
    const SessionFolder::Writing writing = folder_.startWriting(); // of the print's number
    auto ready = folder_.group();
    const PhotoGroup group = co_await ready;
    auto composing = compose(design, shots, look, group);
    co_return co_await composing;
}

QCoro::Task<QList<QByteArray>> PreComposition::retouched(Shots shots) {
    QElapsedTimer time;
    time.start();
    QList<QByteArray> photos;
    for (const SessionShotPtr &shot : shots) { // they are all being retouched; one limit covers them all
        // After 7 s the next shot gets 3 s; past 10 s each unfinished one gets 1 ms. Shots must
        // not be null here.
        const auto left = std::max(10s - std::chrono::milliseconds(time.elapsed()), 1ms);
        if (shot->retouch.isValid() && !shot->retouch.isFinished()) try {
                auto limited = async::withTimeout(wait(shot->retouch), left);
                co_await limited;
            } catch (const std::exception &) { // the photo as it was taken
                qWarning("[SessionFlow] ⚠️ 美颜超时，先用当前图合成");
            }
        // Read after the wait, so a retouched version that came in time is used.
        photos << shot->best();
    }
    co_return std::move(photos);
}

QCoro::Task<PreComposition::Composed> PreComposition::compose(Template design, Shots shots, PhotoLook look,
                                                              PhotoGroup group) {
    QElapsedTimer time;
    time.start();
    auto aligning = retouched(shots);
    const QList<QByteArray> photos = co_await aligning;
    const qint64 aligned = time.elapsed();
    auto reserving = number(group);
    const std::optional<PhotoNumber> number = co_await reserving;
    // The number has been settled above, so the composer is told not to reserve one; without one
    // the print is made all the same.
    PrintOptions options{
        .eventId = group.event.eventId, .batch = group.batch, .reserveNumber = false, .givenNumber = number};
    // The AI's pictures are handed over by frame id, beside the photos.
    for (auto frame = look.framePictures.begin(); frame != look.framePictures.end(); ++frame)
        options.imageOverrides[frame.key()] = frame->jpeg;
    auto composing = composer_.composeWithCodes(design, photos, options);
    const QByteArray print = co_await composing;
    qInfo("[Timing] compose %lld ms, of which %lld ms waiting for retouched photos", time.elapsed(), aligned);
    co_return Composed{photos, print};
}

void PreComposition::start(const Template &design, const Shots &shots, const PhotoLook &look) {
    ahead_ = Ahead{design, shots, look, async::Shared<Composed>(composeAhead(design, shots, look))};
}

// Returns once the print begun ahead is done or has failed, at once if there is none, and passes
// no error on.
QCoro::Task<> PreComposition::settled() const {
    const QFuture<Composed> composed = ahead_ ? ahead_->composed.future() : QFuture<Composed>();
    try {
        if (composed.isValid()) co_await composed;
    } catch (const std::exception &) { // whoever takes the print hears of it
    }
}

QCoro::Task<QByteArray> PreComposition::take(Template design, Shots shots, PhotoLook look, PhotoGroup group) {
    // Any difference in shots, design or look, such as an AI picture added to a frame, means
    // composing anew.
    const bool isBegun = ahead_ && ahead_->shots == shots && ahead_->design == design && ahead_->look == look;
    if (isBegun) try {
            // Longer than the 10 s for which retouched() may wait, so that slow retouching alone
            // doesn't waste the work.
            auto begun = async::withTimeout(wait(ahead_->composed.future()), 12s);
            const Composed composed = co_await begun;
            // A retouch that finished after its limit changes best(), and the print made with the
            // earlier photo is then passed over.
            if (std::ranges::equal(composed.photos, shots, {}, {}, &SessionShot::best)) co_return composed.print;
            qInfo("[SessionFlow] a retouched photo came after the print: composed anew");
        } catch (const std::exception &error) {
            qWarning().noquote() << "[SessionFlow] ⚠️ 预合成失败（重新合成）:" << error.what();
        }
    auto composing = compose(design, shots, look, group);
    const Composed composed = co_await composing;
    co_return composed.print;
}

// The number belongs to the batch, so that the print has the number under which its photos lie. None if there is
// trouble with it, as for the photos: the print comes first.
QCoro::Task<std::optional<PhotoNumber>> PreComposition::number(PhotoGroup group) {
    try {
        // A number that the batch's print already has comes first; only without one is the set's
        // number asked for.
        auto asking = numbering_.numberOfPrint({group.folder, group.event.eventId, group.batch}, {});
        const PhotoNumbering::PrintNumbers numbers = co_await asking;
        if (numbers.print) co_return numbers.print;
        auto reserving = numbering_.numberOfSet(group.batch, group.event.eventId);
        co_return co_await reserving;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[SessionFlow] 照片编号分配失败，成片不带编号:" << error.what();
    }
    co_return std::nullopt;
}
