/*
 * Presents the carousel to its settings page as plain properties and commands. Getters read the
 * carousel's present settings, and setters send a changed copy back through change(), so the model
 * holds no second version of them. The images are the exception: a copy is kept to tell whether
 * the lists must be announced anew. The services are held by reference and have to outlive the
 * model.
 */
#pragma once

#include "core/locale_service.h"
#include "core/navigator.h"
#include "events/screensaver_service.h"
#include "ui/notice_service.h"

#include <QUrl>
#include <QtQml/qqmlregistration.h>

// A value made anew for each reading of the list, so changing it in the page doesn't alter the
// carousel.
struct CarouselPicture {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString id MEMBER id)
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QUrl thumbnail MEMBER thumbnail)

public:
    QString id, name;
    QUrl thumbnail;
};

// One of the scenes that ship with the booth.
struct WelcomeTheme {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString id MEMBER id)
    Q_PROPERTY(QUrl preview READ preview)
    Q_PROPERTY(bool isApplied MEMBER isApplied)

public:
    // The title is no property, so the page can't read it; it serves applyNow() alone.
    QString id, title;
    bool isApplied = false;
    QUrl preview() const;
    QString background() const; // a file
};

// What ScreensaverSettingsPage shows and does.
class ScreensaverModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(ScreensaverService *carousel READ carousel CONSTANT)
    Q_PROPERTY(QList<CarouselPicture> pictures READ pictures NOTIFY picturesChanged)
    Q_PROPERTY(QList<WelcomeTheme> themes READ themes NOTIFY picturesChanged)
    Q_PROPERTY(int current READ current NOTIFY changed) // from 0
    Q_PROPERTY(bool isImporting READ isImporting NOTIFY changed)
    Q_PROPERTY(bool isEnabled READ isEnabled WRITE setEnabled NOTIFY changed)
    Q_PROPERTY(int seconds READ seconds WRITE setSeconds NOTIFY changed)
    Q_PROPERTY(int transition READ transition WRITE setTransition NOTIFY changed)
    Q_PROPERTY(bool showsClock READ showsClock WRITE setShowsClock NOTIFY changed)
    Q_PROPERTY(bool showsBrand READ showsBrand WRITE setShowsBrand NOTIFY changed)

public:
    ScreensaverModel(ScreensaverService &carousel, NoticeService &notices, const LocaleService &locale,
                     Navigator &navigator);

    ScreensaverService *carousel() const { return &carousel_; }
    QList<CarouselPicture> pictures() const;
    QList<WelcomeTheme> themes() const;
    // Moves with changed and not with picturesChanged, so a step leaves the two lists alone.
    int current() const { return carousel_.currentIndex(); }
    bool isImporting() const { return isImporting_; }
    bool isEnabled() const { return carousel_.settings().isEnabled; }
    void setEnabled(bool enabled) { change(&ScreensaverService::Settings::isEnabled, enabled); }
    int seconds() const { return carousel_.settings().seconds; }
    // Emits nothing itself, like the other setters: changed reaches the page when the carousel
    // reports a change.
    void setSeconds(int seconds) { change(&ScreensaverService::Settings::seconds, seconds); }
    int transition() const { return int(carousel_.settings().transition); }
    void setTransition(int transition) {
        // The page hands over a plain number, but change() needs the very type of the field, or
        // its template finds no common Value.
        change(&ScreensaverService::Settings::transition, ScreensaverTransition(transition));
    }
    bool showsClock() const { return carousel_.settings().showClock; }
    void setShowsClock(bool show) { change(&ScreensaverService::Settings::showClock, show); }
    bool showsBrand() const { return carousel_.settings().showBrand; }
    void setShowsBrand(bool show) { change(&ScreensaverService::Settings::showBrand, show); }

    Q_INVOKABLE void back() { navigator_.replaceRoute(Navigator::startPage); }
    Q_INVOKABLE void add(const QStringList &files);
    Q_INVOKABLE void remove(const QString &id);
    Q_INVOKABLE void apply(const QString &theme);
    Q_INVOKABLE void step(int by) { carousel_.step(by); }

signals:
    void changed();
    // Comes before changed when the images differ, and covers the themes too, since their
    // isApplied is read from the same images.
    void picturesChanged();

private:
    // Replaces one field in a copy of all settings and hands back the whole: setSeconds(8) leaves
    // the transition, the clock and the brand as they were. Field and value must have exactly the
    // same type.
    template <class Value>
    void change(Value ScreensaverService::Settings::*field, Value value) {
        ScreensaverService::Settings settings = carousel_.settings();
        settings.*field = value;
        carousel_.change(settings);
    }
    QCoro::Task<> addNow(QStringList files);
    QCoro::Task<> applyNow(WelcomeTheme theme);

    ScreensaverService &carousel_;
    NoticeService &notices_;
    const LocaleService &locale_;
    Navigator &navigator_;
    // The images as last announced. The constructor fills it, so that the first change has
    // something to be compared with.
    QList<ScreensaverImage> shown_;
    // True from add() until addNow() has gone through all files; meanwhile further calls of add()
    // are ignored.
    bool isImporting_ = false;
};
