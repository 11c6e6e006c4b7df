#include "shell/application.h"

Application::Application(const AppPaths &paths, Channels &channels, QQuickWindow &window)
    : window_(window), core_(paths, channels, window) {
    core_.log.capturePrints();
    core_.startup.add(StartupStep::LogFile, [this] { return core_.log.setUpFile(); });
    core_.startup.add(StartupStep::Configuration, [this] { return core_.config.load(); });
    core_.startup.add(StartupStep::RootView, [this] { showRootView(); });
    core_.navigator.setRoutes(core_.routes.names());

    core_.windowControl.setPreventClose(true);
    QObject::connect(&core_.windowControl, &WindowControl::closeRequested, &window_, [this] { requestExit(); });
    async::detach(&window_, start(), [](const QString &problem) { qCritical().noquote() << "[启动]" << problem; });
}

QCoro::Task<> Application::start() {
    co_await core_.window.prepare();
    co_await core_.startup.run();
}

void Application::showRootView() {
    engine_.addImportPath("qrc:/qt/qml");
    QQmlComponent component(&engine_, QUrl("qrc:/qt/qml/Kiosk/Shell/Main.qml"));
    root_.reset(
        qobject_cast<QQuickItem *>(component.createWithInitialProperties({{"view", QVariant::fromValue(&rootView_)}})));
    if (!root_) throw std::runtime_error(component.errorString().toStdString());
    root_->setParentItem(window_.contentItem());
    const auto fit = [this] { root_->setSize(window_.contentItem()->size()); };
    QObject::connect(window_.contentItem(), &QQuickItem::widthChanged, root_.get(), fit);
    QObject::connect(window_.contentItem(), &QQuickItem::heightChanged, root_.get(), fit);
    fit();
    core_.navigator.openRoute(core_.routes.initialRoute());
}

void Application::requestExit() {
    core_.navigator.closeAll(); // whoever waits for a page's answer gets none
    async::detach(&window_, core_.exit.run(), [](const QString &) {});
}
