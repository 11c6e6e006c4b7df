#include "guest_screens/capture/capture_tools.h"

using namespace std::chrono_literals;

CaptureTools::CaptureTools(const Services &services, QStringList allowedTemplates)
    : services_(services),
      recording_(services.video, services.flow, services.camera, services.notices, services.control.locale),
      allowed_(std::move(allowedTemplates)) {
    connect(&recording_, &RecordingModel::changed, this, &CaptureTools::changed);
    connect(&services_.flow, &SessionFlow::changed, this, &CaptureTools::update); // of its camera, too
    connect(&services_.control.center.hub(), &CameraHub::devicesChanged, this, &CaptureTools::update);
    connect(&services_.templates, &TemplateService::changed, this, &CaptureTools::templatesChanged);
    connect(&services_.animations, &CaptureAnimations::changed, this, &CaptureTools::changed);
    async::detach(&services_.animations, services_.animations.load(), [](const Problem &) {});
    update();
}

void CaptureTools::update() {
    const CameraList &cameras = services_.control.live.service().devices();
    QStringList names;
    for (const CameraDescriptor &camera : cameras)
        names << camera.name;
    if (names != cameraNames_ || idsOf(cameras) != cameraIds_ || cameraId_ != services_.camera.key()) {
        cameraNames_ = names;
        cameraIds_ = idsOf(cameras);
        cameraId_ = services_.camera.key();
        emit camerasChanged();
    }
    if (templateId_ != services_.flow.design().id) {
        templateId_ = services_.flow.design().id;
        emit templateChanged();
    }
    emit changed();
}

void CaptureTools::chooseCamera(int index) {
    if (!isLocked() && index >= 0 && index < cameraIds_.size()) services_.camera.pick(cameraIds_[index]);
}

void CaptureTools::openSettings() {
    if (settings_ || isLocked() || cameraId_.isEmpty()) return;
    settings_ = std::make_unique<CameraSettingsModel>(services_.control, cameraId_);
    emit settingsChanged();
}

void CaptureTools::closeSettings() {
    if (!settings_ || !settings_->isIdle()) return;
    CameraSettingsModel *closed = settings_.release();
    emit settingsChanged();
    closed->deleteLater(); // after the page's part that shows it
}

QList<TemplateChoice> CaptureTools::templates() const {
    QList<TemplateChoice> ofEvent, all;
    for (const Template &design : services_.templates.templates()) {
        const TemplateChoice choice{design.id, design.name, std::max(1, photoSlotCount(design.elements)),
                                    services_.templates.previewOf(design)};
        all << choice;
        if (allowed_.contains(design.id)) ofEvent << choice;
    }
    return ofEvent.isEmpty() ? all : ofEvent;
}

void CaptureTools::switchTemplate(const QString &id) {
    const Template *design = services_.templates.findTemplate(id);
    if (!design || isLocked()) return;
    services_.flow.changeDesign(*design);
    services_.notices.tellGuests("capture_template_switched", NoticeService::Info, 1s, {{"name", design->name}});
}

QList<SlotPlace> CaptureTools::places() const {
    QList<SlotPlace> places;
    for (const TemplateElement &element : services_.flow.design().elements)
        if (element.type == ElementType::Photo)
            places << SlotPlace{{element.x - element.w / 2, element.y - element.h / 2, element.w, element.h},
                                element.rotation,
                                slotIndexOf(element) + 1};
    return places;
}
