#include "shell/application/templates.h"

TemplateRoom::TemplateRoom(Core &core, EventsRoom &events, PrintingRoom &printing)
    : templates(core.preferences, core.paths.dataFolder() + "/template_pictures"),
      engine(templates, fonts,
             [&printing](const Template &design) {
                 return printing.profiles.printDpi(design.id, effectivePrinterProfileIds(design));
             }),
      composer(
          engine,
          [&events](QByteArray photo, QString eventId, QString sourceTag) {
              return events.numbering.numberOfPicture(photo, eventId, sourceTag);
          },
          [this](const QString &eventId) { return albumAddress(eventId); }) {
    core.startup.add(StartupStep::Fonts, [this]() -> QCoro::Task<> {
        co_await templates.ensureLoaded(); // a guest's first tap finds the event's template
        co_await fonts.prewarmFonts();
    });
}
