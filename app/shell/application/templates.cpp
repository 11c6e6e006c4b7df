#include "shell/application/templates.h"

TemplateRoom::TemplateRoom(Core &core, PhotoNumbering &numbering)
    : templates(core.preferences, core.paths.dataFolder() + "/template_pictures"),
      composer(
          engine,
          [&numbering](QByteArray photo, QString eventId, QString sourceTag) {
              return numbering.numberOfPicture(photo, eventId, sourceTag);
          },
          [this](const QString &eventId) { return albumAddress(eventId); }) {
    core.startup.add(StartupStep::Fonts, [this] { return fonts.prewarmFonts(); });
}
