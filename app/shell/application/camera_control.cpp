/*
 * Joins the cameras, their live pictures and the beauty settings into one control, and makes a
 * model for the camera card whenever the settings open it.
 */
#include "shell/application/camera_control.h"

#include "camera_control/camera_section_model.h"

CameraControlRoom::CameraControlRoom(Core &core, CamerasRoom &cameras, BeautyRoom &beauty)
    : center(cameras.hub, cameras.config), control{center, cameras.live, beauty.settings, core.locale},
      wifi(cameras.drivers.wifi()) {
    core.settingsCards.add(SettingsPlace::Camera, "CameraControl/CameraSection", [&, this](PageHandle &) {
        return std::make_unique<CameraSectionModel>(center, cameras.config, core.notices, core.locale);
    });
}
