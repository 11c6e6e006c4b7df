/*
 * Connects the rooms with each other and takes the booth from its start to its exit. The
 * constructor ties signals together, hands over the startup steps and then sets start() going.
 * That prepares the window and runs the steps, one of which builds the QML scene and opens the
 * first page or waits for the login. A wish to close the window passes through the open pages
 * before the exit runs.
 */
#include "shell/application.h"

#include "core/process_status.h"
#include "shell/item_map.h"
#include "shell/qml_item.h"
#include "shell/shown_pictures.h"
#include "ui/thumbnail_provider.h"
#include "ui/typing.h"

#include <QGuiApplication>

// Sets the font for the whole application, so it has to run again whenever the display language
// changes.
static void chooseLetterShapes(const LocaleService &locale) {
    QFont font;
    font.setFamilies(fontsFor(locale.displayLocale()));
    QGuiApplication::setFont(font);
}

// The initialiser list names only what needs the arguments. Members are built in the order of the
// header, so beauty_ already exists when cameras_ takes it.
Application::Application(const AppPaths &paths, Channels &channels, CaptureDevices &webcams, PtpPorts &usb,
                         QQuickWindow &window)
    : window_(window), core_(paths, channels, window), cameras_(core_, webcams, usb, beauty_) {
    core_.log.capturePrints();
    session_.flow.setCues(audibleCues(sounds_.voice, sounds_.sounds));
    QObject::connect(&rootView_, &RootView::dialogOpened, // a dialog's own words come after it
                     [&voice = sounds_.voice] { voice.stopAllAudio(); });
    QObject::connect(&session_.flow, &SessionFlow::groupStarted, &cloud_.livePage, &LivePage::begin);
    QObject::connect(&session_.flow, &SessionFlow::ended, &cloud_.livePage, &LivePage::end);
    // The codes are also the context of the connection and of the task, so neither outlives them.
    // A code that cannot be shown is passed over without a message.
    QObject::connect(&gallery_.service, &GalleryService::codeAsked, &albumScreens_.codes,
                     [&codes = albumScreens_.codes](const QString &eventId, const BatchId &batch) {
                         async::detach(&codes, codes.showSession(eventId, batch), [](const Problem &) {});
                     });
    // The steps are handed over before start() reaches core_.startup.run(). Rooms have added their
    // own in their constructors by then.
    core_.startup.add(StartupStep::LogFile, [this] { return core_.log.setUpFile(); });
    core_.startup.add(StartupStep::SessionMarker, [this] { return core_.stability.start(); });
    core_.startup.add(StartupStep::Language, [this] { return core_.locale.load(); });
    core_.startup.add(StartupStep::Configuration, [this] { return core_.config.load(); });
    core_.startup.add(StartupStep::ScreenLayout, [this] { return core_.screenLayout.load(); });
    core_.startup.add(StartupStep::PreviewDisplay, [this] { return core_.previewDisplay.load(); });
    core_.startup.add(StartupStep::RootView, [this] { showRootView(); });
    core_.navigator.setRoutes(core_.routes.names());
    // Once now, before the Language step has loaded anything, and again with each change.
    chooseLetterShapes(core_.locale);
    QObject::connect(&core_.locale, &LocaleService::changed, &window_, [this] { chooseLetterShapes(core_.locale); });

    // Closing the window now only raises closeRequested. The exit begins when askAll calls back,
    // after the pages were asked.
    core_.windowControl.setPreventClose(true);
    QObject::connect(&core_.windowControl, &WindowControl::closeRequested, &window_,
                     [this] { core_.navigator.askAll([this] { requestExit(); }); });
    // Whoever still waits for a page's answer gets none.
    QObject::connect(&core_.windowControl, &WindowControl::closed, &core_.navigator, &Navigator::closeAll);
    // Comes last, as the coroutine begins to run at once and relies on the connections and steps
    // above.
    async::detach(&window_, start(),
                  [](const Problem &problem) { qCritical().noquote() << "[启动]" << problem.logged(); });
}

QCoro::Task<> Application::start() {
    co_await core_.window.prepare();
    co_await core_.startup.run();
    // Only showRootView() fills root_, so an empty one after all steps means that there is nothing
    // to show.
    if (root_) co_return;
    qCritical("[启动] 界面无法显示，请先运行 scripts/install-packages 安装缺少的组件");
    QCoreApplication::exit(EXIT_FAILURE); // better than a booth with an empty window
}

void Application::showRootView() {
    engine_.addImportPath("qrc:/qt/qml");
    // The engine takes ownership of the provider. It is added before the scene is made, so the
    // first pictures already find it.
    engine_.addImageProvider(ThumbnailProvider::name,
                             new ThumbnailProvider(core_.paths.cacheFolder() + "/gallery_previews_v1"));
    // Connected before makeItem, so that warnings from loading the scene are recorded, too.
    QObject::connect(&engine_, &QQmlEngine::warnings, &window_, [this](const QList<QQmlError> &errors) {
        for (const QQmlError &error : errors)
            core_.stability.recordCrash("ToolkitError", error.toString());
    });
    account_.entry.load(); // a booth that is set up never makes the login
    root_ = makeItem(engine_, "Shell/Main",
                     {{"view", QVariant::fromValue(&rootView_)},
                      {"notices", QVariant::fromValue(&core_.notices)},
                      {"entry", QVariant::fromValue(&account_.entry)},
                      {"updates", QVariant::fromValue(&updates_.notice)},
                      {"codes", QVariant::fromValue(&albumScreens_.codes)}});
    // Sets the visual parent only; root_ remains the owner.
    root_->setParentItem(window_.contentItem());
    core_.stability.setPictures([this] { return picturesBelow(*window_.contentItem()); });
    // The scene does not follow the window by itself. The signals report changes only, so the
    // first size is set by the call below.
    const auto fit = [this] { root_->setSize(window_.contentItem()->size()); };
    QObject::connect(window_.contentItem(), &QQuickItem::widthChanged, root_.get(), fit);
    QObject::connect(window_.contentItem(), &QQuickItem::heightChanged, root_.get(), fit);
    fit();
    if (account_.entry.state() == EntryModel::Open)
        openFirstPage();
    else
        QObject::connect(&account_.entry, &EntryModel::opened, &window_, [this] { openFirstPage(); });
    // The frame may be swapped on the render thread; the queued connection brings the message to
    // the window's thread. SingleShot ends it after the first frame.
    QObject::connect(
        &window_, &QQuickWindow::frameSwapped, &window_,
        [] { qInfo().noquote() << QStringLiteral("[启动] 首帧 %1ms").arg(processAge().count()); },
        Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
    addTypingHabits(window_);
    keepItemMap(window_);
}

void Application::openFirstPage() {
    const QString route = core_.routes.initialRoute();
    // The start page is ruled out first, so its route is not looked up. For a console page the
    // mode changes before the page opens.
    const bool isConsole = route != Navigator::startPage && core_.routes.at(route).page.frame == RouteTable::Console;
    if (isConsole) core_.mode.set(AppMode::admin);
    core_.navigator.openRoute(route);
}

void Application::requestExit() {
    async::detach(&window_, core_.exit.run(), [](const Problem &) {});
}
