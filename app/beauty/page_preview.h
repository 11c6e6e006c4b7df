#pragma once

#include "beauty/beauty_service.h"
#include "beauty/beauty_settings.h"
#include "ui/picture_view.h"

#include <QElapsedTimer>
#include <QtQml/qqmlregistration.h>

// One photo as the settings make it, for the page on which the operator tries them: a new picture soon after each
// change, at most eight a second. What is late, since another photo was chosen meanwhile, is dropped.
class PagePreview : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QVariant original READ shownOriginal NOTIFY changed)  // a QImage; nothing while there is none
    Q_PROPERTY(QVariant result READ shownResult NOTIFY changed)      // the original as long as there is no other
    Q_PROPERTY(bool busy READ isBusy NOTIFY changed)                 // the first picture is still to come
    Q_PROPERTY(int faces READ faces NOTIFY changed)                  // -1: not known yet
    Q_PROPERTY(QString problem READ problem NOTIFY changed)          // the key of a text
    Q_PROPERTY(QVariantList bodyNotes READ bodyNotes NOTIFY changed) // texts one after the other: key, values, parts

public:
    static constexpr int side = 2048;

    PagePreview(BeautyService &beauty, const BeautySettings &settings);
    ~PagePreview() override { beauty_.endPreviews(); }

    // Any photo that the booth reads. Throws nothing: a damaged one is a `problem`.
    void setPhoto(const QByteArray &photo);
    const QByteArray &photo() const { return photo_; }

    QVariant shownOriginal() const { return pictureOrNothing(original()); }
    QVariant shownResult() const { return pictureOrNothing(result()); }
    QImage original() const { return original_; }
    QImage result() const { return result_.isNull() ? original_ : result_; }
    bool isBusy() const { return result_.isNull() && problem_.isEmpty(); }
    int faces() const { return faces_; }
    bool isShowing(const PhotoLook &look) const { return look_ == look; }
    QString problem() const { return problem_; }
    QVariantList bodyNotes() const;

    // The size at which the pictures are shown, in pixels: they come in it, so that the screen needn't shrink them.
    Q_INVOKABLE void setShownSize(double width, double height);

signals:
    void changed();

private:
    struct Source {
        QImage picture;
        QByteArray jpeg;
    };
    static QCoro::Task<> prepare(QPointer<PagePreview> self, int generation);
    static QCoro::Task<> refresh(QPointer<PagePreview> self);
    void schedule();
    void use(const BeautyService::Preview &preview, const PhotoLook &look);
    void fail(const Problem &problem);

    BeautyService &beauty_;
    const BeautySettings &settings_;

    QByteArray photo_;
    QImage original_;    // as shown
    QByteArray jpeg_;    // of the photo at `side`
    int generation_ = 0; // of the photo
    QSize shown_{1280, 1280};

    QTimer next_;
    QElapsedTimer sinceStart_;
    bool running_ = false, again_ = false;
    std::optional<PhotoLook> look_; // of the result
    QImage result_;
    int faces_ = -1;
    BodyShaping bodies_;
    QString problem_;
};
