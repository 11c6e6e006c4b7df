#include "shell/application/session.h"

SessionRoom::SessionRoom(Core &core, EventsRoom &events, TemplateRoom &templates, CamerasRoom &cameras,
                         BeautyRoom &beauty)
    : folder(events.events, events.archive, events.tasks), camera(cameras.hub, cameras.config),
      composition(templates.composer, folder, events.numbering),
      variants(events.archive, events.composites, events.tasks, records, core.paths.dataFolder() + "/prints"),
      flow(camera, folder, beauty.session, composition, records, core.config) {
    QObject::connect(&flow, &SessionFlow::photoNotSaved, &core.notices, [&core](const QString &reason) {
        core.notices.show("照片未能保存：" + reason, NoticeService::Problem, std::chrono::seconds(10));
    });
}
