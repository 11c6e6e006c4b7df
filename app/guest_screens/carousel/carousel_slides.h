#pragma once

#include "events/screensaver_service.h"

#include <QImage>
#include <QQuickItem>

// Decodes the carousel's pictures for a CarouselView, as large as it is on the screen: the present one, and the next
// between two changes. It keeps no others. Unseen, it lets the carousel rest.
class CarouselSlides : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QObject *carousel READ carousel WRITE setCarousel NOTIFY carouselChanged)
    Q_PROPERTY(bool fills MEMBER fills_ NOTIFY carouselChanged) // else pictures are shown whole
    Q_PROPERTY(QVariant picture READ picture NOTIFY slideChanged)
    Q_PROPERTY(bool isBroken READ isBroken NOTIFY slideChanged)       // it can't be read
    Q_PROPERTY(QString slide READ slide NOTIFY slideChanged)          // the picture's id; empty before the first one
    Q_PROPERTY(int transition READ transition NOTIFY carouselChanged) // a ScreensaverTransition
    Q_PROPERTY(bool showsClock READ showsClock NOTIFY carouselChanged)
    Q_PROPERTY(bool showsBrand READ showsBrand NOTIFY carouselChanged)

public:
    CarouselSlides();
    ~CarouselSlides() override;

    QObject *carousel() const { return carousel_; }
    void setCarousel(QObject *carousel);
    QVariant picture() const { return ready_.value(slide_); }
    bool isBroken() const { return !slide_.isEmpty() && ready_.value(slide_).isNull(); }
    QString slide() const { return slide_; }
    int transition() const { return int(settings().transition); }
    bool showsClock() const { return settings().showClock; }
    bool showsBrand() const { return settings().showBrand; }

signals:
    void carouselChanged();
    void slideChanged();

protected:
    void geometryChange(const QRectF &now, const QRectF &before) override;
    void itemChange(ItemChange change, const ItemChangeData &data) override;

private:
    ScreensaverService::Settings settings() const {
        return carousel_ ? carousel_->settings() : ScreensaverService::Settings();
    }
    void update();
    void prepare(const ScreensaverImage *image);
    QCoro::Task<> decode(ScreensaverImage image, QSize size);
    QSize sizeOnScreen() const;

    ScreensaverService *carousel_ = nullptr;
    bool fills_ = true;
    QSize size_;                  // for which the pictures were decoded
    QMap<QString, QImage> ready_; // by id
    QSet<QString> running_;
    QString slide_;
    QTimer change_; // runs while one picture gives way to the next, and needs the processor
};
