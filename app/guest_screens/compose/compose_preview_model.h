#pragma once

#include "core/navigator.h"
#include "guest_screens/compose/compose_review_printing.h"

#include <QtQml/qqmlregistration.h>

// What ComposePreviewPage shows and does: the guest's finished print, copies of it, and the ways on.
class ComposePreviewModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool composing READ isComposing NOTIFY changed)
    Q_PROPERTY(bool painting READ isPainting NOTIFY changed) // the AI works; there is a print meanwhile
    Q_PROPERTY(QString aiStyle READ aiStyle NOTIFY changed)  // of all frames: "follow", "none", a style, or "frames"
    Q_PROPERTY(QString generalStyle READ generalStyle NOTIFY changed) // of the frames that have none of their own
    Q_PROPERTY(QString error READ error NOTIFY changed)
    Q_PROPERTY(QVariant print READ print NOTIFY changed)
    Q_PROPERTY(QVariantList photos READ photos NOTIFY photosChanged)
    Q_PROPERTY(QList<int> styledPhotos READ styledPhotos NOTIFY changed) // that the print shows in an AI style
    Q_PROPERTY(int copies READ copies NOTIFY changed)
    Q_PROPERTY(int mostCopies READ mostCopies CONSTANT)
    Q_PROPERTY(bool canPrint READ canPrint NOTIFY changed) // the print is whole, and the printers are known
    Q_PROPERTY(bool submitting READ isSubmitting NOTIFY changed)
    Q_PROPERTY(bool hasCode READ hasCode CONSTANT)                            // that leads to the photos on a phone
    Q_PROPERTY(int secondsLeft MEMBER secondsLeft_ NOTIFY secondsLeftChanged) // until it returns home; 0: never

public:
    using ShowCode = std::function<QCoro::Task<>(PhotoGroup)>; // ends when the guest has closed it

    ComposePreviewModel(SessionFlow &session, std::shared_ptr<GuestPrint> flow,
                        const ComposeReviewPrinting::Services &services, const AppConfig &config, Navigator &navigator,
                        ShowCode showCode = {}, QVariantMap onward = {}, int patience = 0);
    ~ComposePreviewModel() override;

    bool isComposing() const { return flow_->isComposing(); }
    bool isPainting() const { return flow_->isPainting(); }
    QString aiStyle() const;
    QString generalStyle() const;
    const QString &error() const { return flow_->error(); }
    QVariant print() const { return flow_->picture(); }
    QVariantList photos() const;
    QList<int> styledPhotos() const { return flow_->styledPhotos(); }
    int copies() const { return printing_.copies(); }
    static int mostCopies() { return ComposeReviewPrinting::mostCopies; }
    bool canPrint() const { return printing_.isReady() && !isSubmitting() && !isComposing(); }
    bool hasCode() const { return bool(showCode_); }
    bool isSubmitting() const { return printing_.isSubmitting(); }

    Q_INVOKABLE void printShown(); // it is on the screen
    Q_INVOKABLE void setCopies(int copies);
    Q_INVOKABLE void orderPrint();
    QCoro::Task<bool> order(); // true when it is safe; the page is left then
    std::shared_ptr<const OrderNews> orderNews() const { return printing_.news(); }
    int secondsLeft() const { return secondsLeft_; }
    Q_INVOKABLE void chooseStyle(const QString &style); // for all frames: "follow" the template, "none" or a style
    // "id", "number" among all, "style" as it was chosen, and "seen": the template's own where it follows that.
    Q_INVOKABLE QVariantList framesOf(int photo) const;
    Q_INVOKABLE void chooseFrameStyle(const QString &frame, const QString &style);
    Q_INVOKABLE void retake(int photo);
    Q_INVOKABLE void retakeAll();
    Q_INVOKABLE void recompose();
    Q_INVOKABLE void showCode();
    Q_INVOKABLE void finish();
    Q_INVOKABLE void startReturn(); // counts anew: somebody is there

signals:
    void changed();
    void photosChanged();
    void secondsLeftChanged();
    void finished(); // the guest goes home with this print

private:
    bool isLeft() const { return flow_->state() != GuestPrint::State::Open; }
    QCoro::Task<> showCodeNow();
    void choose(const AiChoice &choice);
    void update();
    void capture(const QVariantMap &arguments);

    SessionFlow &session_;
    const std::shared_ptr<GuestPrint> flow_;
    ComposeReviewPrinting printing_;
    NoticeService &notices_;
    const AppConfig &config_;
    Navigator &navigator_;
    const ShowCode showCode_;
    const QVariantMap onward_; // what the capture page gets
    const int patience_;       // seconds, where the settings let it wait for guests who had gone before; 0: endless
    CountdownTicker return_;
    int secondsLeft_ = 0;
    bool isShown_ = false, isScanned_ = false;
};
