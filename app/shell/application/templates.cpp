/*
 * Wires up the template services and lets them reach the printing, event and album rooms through
 * callbacks. These ask at the time of the call, so a profile bound later or an albumAddress put in
 * later takes effect without building anything anew.
 */
#include "shell/application/templates.h"

// Members are built in the order of the header, not of this list: templates and fonts must stand
// before cloud and compose, which take them, and compose before composer.
TemplateRoom::TemplateRoom(Core &core, AccountRoom &account, EventsRoom &events, PrintingRoom &printing,
                           CloudRoom &cloudRoom)
    : templates(core.preferences, core.paths.dataFolder() + "/template_pictures"),
      fonts(core.paths.dataFolder() + "/imported_fonts"),
      cloud({account.api, account.machine, cloudRoom.storage}, core.config, templates, fonts,
            core.paths.dataFolder() + "/cloud_templates", [&printing] { return printing.profiles.bindableIds(); }),
      compose(templates, fonts,
              [&printing](const Template &design) {
                  return printing.profiles.printDpi(design.id, printing.profiles.boundIds(design));
              }),
      composer(
          compose,
          [&events](QByteArray photo, QString eventId, QString sourceTag) {
              return events.numbering.numberOfPicture(photo, eventId, sourceTag);
          },
          [this](const QString &eventId) { return albumAddress(eventId); }) {
    core.startup.add(StartupStep::Fonts, [this]() -> QCoro::Task<> {
        co_await templates.ensureLoaded(); // a guest's first tap finds the event's template
        co_await fonts.prewarmFonts();
    });
    QObject::connect(&templates, &TemplateService::damageFound, &core.notices, [&core] {
        core.notices.show(core.locale.text("templates_damaged"), NoticeService::Problem, std::chrono::seconds(15));
    });
}
