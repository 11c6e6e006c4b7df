/*
 * Bundles what the start page needs: the models of its parts, the state of mode and window, and
 * the ways to other pages. The parts come ready made and belong to this object, except for the
 * workbench, which comes as a function that makes it. Mode and window are read live, and their
 * changes arrive as one changed signal.
 */
#pragma once

#include "console_screens/card_list.h"
#include "console_screens/device_summary.h"
#include "console_screens/display_model.h"
#include "core/window_service.h"
#include "guest_screens/phone/phone_card_model.h"
#include "guest_screens/start/welcome_model.h"

#include <QtQml/qqmlregistration.h>

// What the start page shows and does: the booth's face for guests, the workbench for the operator.
class HomeModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(WelcomeModel *welcome READ welcome CONSTANT)
    Q_PROPERTY(DeviceSummary *devices READ devices CONSTANT)
    Q_PROPERTY(DisplayModel *display READ display CONSTANT)
    Q_PROPERTY(CardList *workbench READ workbench CONSTANT)
    Q_PROPERTY(PhoneCardModel *phones READ phones CONSTANT)
    Q_PROPERTY(bool kiosk READ isKiosk NOTIFY changed)
    Q_PROPERTY(bool windowed READ isWindowed NOTIFY changed)

public:
    // Moved into the model, which then owns the parts. QML gets plain pointers that end with the
    // model.
    struct Parts {
        std::unique_ptr<WelcomeModel> welcome;
        std::unique_ptr<DeviceSummary> devices;
        std::unique_ptr<DisplayModel> display;
        std::function<std::unique_ptr<CardList>()> makeWorkbench; // only an operator needs it
        std::unique_ptr<PhoneCardModel> phones;
    };
    HomeModel(Navigator &navigator, AppModeHolder &mode, WindowService &window, std::function<void()> askToExit,
              Parts parts);

    WelcomeModel *welcome() const { return parts_.welcome.get(); }
    DeviceSummary *devices() const { return parts_.devices.get(); }
    DisplayModel *display() const { return parts_.display.get(); }
    PhoneCardModel *phones() const { return parts_.phones.get(); }
    CardList *workbench();
    bool isKiosk() const { return mode_.isKiosk(); }
    // False for a maximized window as well as for full screen.
    bool isWindowed() const { return !window_.isFullScreenOrMaximized(); }

    Q_INVOKABLE void openConsole() { openForOperator("/settings"); }
    Q_INVOKABLE void openDevices() { openForOperator("/device-center"); }
    // Leaves the mode as it is, unlike the two operator routes above.
    Q_INVOKABLE void openGallery() { navigator_.openRoute("/kiosk-gallery"); }
    Q_INVOKABLE void minimize() { window_.minimize(); }
    Q_INVOKABLE void toggleWindow();
    // Calls the given function and closes nothing itself. The function must not be empty, or the
    // call throws.
    Q_INVOKABLE void exit() { askToExit_(); }

signals:
    void changed();

private:
    void openForOperator(const QString &route);

    Navigator &navigator_;
    AppModeHolder &mode_;
    WindowService &window_;
    const std::function<void()> askToExit_;
    // Const, so no part can be exchanged while QML holds its pointer. makeWorkbench can still be
    // called, as calling a std::function is a const operation.
    const Parts parts_;
    // Null until workbench() is first called.
    std::unique_ptr<CardList> workbench_;
};
