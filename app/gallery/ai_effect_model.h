#pragma once

#include "gallery/styled_prints.h"
#include "print_screens/print_desk.h"

#include <QPointer>

// A frame of the print or, without a template, a photo.
struct AiEffectFrame {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(int photo MEMBER photo)  // from 1
    Q_PROPERTY(QRectF rect MEMBER rect) // as a part of the print

public:
    QString id;
    int photo = 1;
    QRectF rect;
    bool operator==(const AiEffectFrame &) const = default;
};

// What AiEffectDialog shows: a print whose frames get AI styles, one after the other. A style that is being made needs
// neither dialog nor page: when they have gone, the print is kept by itself.
class AiEffectModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by a page's model")
    Q_PROPERTY(bool composed READ isComposed CONSTANT) // into a template
    Q_PROPERTY(double shape READ shape CONSTANT)       // of the print: width / height
    Q_PROPERTY(QList<AiEffectFrame> frames MEMBER frames_ CONSTANT)
    Q_PROPERTY(QStringList styles READ styles NOTIFY changed) // of the frames: "none" or a style
    Q_PROPERTY(QVariant picture MEMBER picture_ NOTIFY changed)
    Q_PROPERTY(bool painting MEMBER isPainting_ NOTIFY changed)
    Q_PROPERTY(bool edited MEMBER isEdited_ NOTIFY changed)

public:
    struct Services {
        StyledPrints &prints;
        PrintDesk desk;
        std::function<void()> returnToCamera;
    };
    // May outlive whoever gave it. Where no style came of it, the print is as it was opened.
    using Keep = std::function<QCoro::Task<>(StyledPrint)>;

    AiEffectModel(const Services &services, StyledPrint print, Keep keepBehind);

    bool isComposed() const { return print_.design.has_value(); }
    double shape() const { return print_.design ? canvasAspect(*print_.design) : 1; }
    QStringList styles() const;
    const StyledPrint &print() const { return print_; }

    Q_INVOKABLE void choose(int frame, const QString &style);
    // Back to the camera, while a style is being made or just as it is there. The print is kept by itself.
    Q_INVOKABLE void leave();
    Q_INVOKABLE void apply();

signals:
    void changed();
    void applied(); // print() is as it shall be
    void left();

private:
    static QCoro::Task<> run(QPointer<AiEffectModel> dialog, Services services, StyledPrint print, Keep keepBehind,
                             QString frame, QString style);
    static QCoro::Task<> finishBehind(PrintDesk desk, Keep keep, StyledPrint print, NoticeService::Answer answer,
                                      QString problem);
    QCoro::Task<> show();

    const Services services_;
    const Keep keepBehind_;
    QList<AiEffectFrame> frames_;
    StyledPrint print_;
    QVariant picture_; // a QImage
    bool isPainting_ = false, isEdited_ = false, isLeft_ = false;
};
