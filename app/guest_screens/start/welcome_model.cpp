/*
 * Supplies the welcome page with the present event's texts and picture and opens the templates
 * when a guest taps. Values are read from the event at each call, so a signal is enough to refresh
 * them.
 */
#include "guest_screens/start/welcome_model.h"

#include "guest_screens/start/template_selection_model.h"

#include <QFileInfo>

using namespace std::chrono_literals;

WelcomeModel::WelcomeModel(EventService &events, EventOfToday &today, ScreensaverService &carousel, LiveCameras &live,
                           SessionCamera &camera, Navigator &navigator)
    : today_(today), carousel_(carousel), navigator_(navigator), isCarouselShown_(carousel.isShown()),
      camera_(live, camera) {
    connect(&events, &EventService::changed, this, &WelcomeModel::changed);
    connect(&events, &EventService::activeEventChanged, this, &WelcomeModel::changed);
    connect(&carousel_, &ScreensaverService::changed, this, [this] { // also with each new picture
        if (std::exchange(isCarouselShown_, carousel_.isShown()) != isCarouselShown_) emit changed();
    });
    connect(&nextDay_, &QTimer::timeout, this, &WelcomeModel::changed);
    // The change of day is looked for once a minute, so a new day's event appears at most about a
    // minute late.
    nextDay_.start(1min);
}

WelcomeConfig WelcomeModel::config() const {
    const Event *event = today_.event();
    // Without an event the page gets the default configuration.
    return event ? event->welcome : WelcomeConfig();
}

QUrl WelcomeModel::picture() const {
    const QString path = config().backgroundImagePath;
    // A path whose file is missing counts as no picture, which leaves room for the carousel.
    return QFileInfo(path).isFile() ? QUrl::fromLocalFile(path) : QUrl();
}

void WelcomeModel::start() {
    if (navigator_.currentRoute() != Navigator::startPage) return; // a second tap
    openTemplates(today_, navigator_);
}
