// compose_try TEMPLATE PHOTO… OUT.jpg: lays photos into a template and writes the print as the booth would, with codes
// that lead nowhere. TEMPLATE is a file with an exported template or the id of a built-in one, such as tpl-001. Texts
// have the fonts that this user has imported.

#include "base/files.h"
#include "base/wait.h"
#include "pictures/photo_codec.h"
#include "platform/app_paths/app_paths.h"
#include "templates/built_in_templates.h"
#include "templates/print_composer.h"
#include "templates/template_bundle.h"

#include <QGuiApplication>
#include <QTemporaryDir>
#include <algorithm>
#include <cstdio>

namespace {

TemplateBundle findTemplate(const QString &name) {
    const QList<Template> builtIn = buildDefaultTemplates();
    const auto same = std::find_if(builtIn.begin(), builtIn.end(), [&](const Template &t) { return t.id == name; });
    return same != builtIn.end() ? TemplateBundle{*same} : readBundle(readFile(name));
}

void compose(const QStringList &arguments) {
    const TemplateBundle bundle = findTemplate(arguments[1]);
    QList<QByteArray> photos;
    for (const QString &photo : arguments.mid(2, arguments.size() - 3)) {
        photos << readFile(photo);
        if (photoFormat(photos.last()).isEmpty()) throw std::runtime_error(photo.toStdString() + " is no photo");
    }

    const QTemporaryDir folder;
    PreferencesStore preferences(folder.filePath("preferences"));
    TemplateService templates(preferences, folder.filePath("pictures"));
    async::wait(templates.change([&](TemplateLibrary &library) { library.assets << bundle.assets; }));
    FontCatalog fonts(AppPaths::ofThisUser().dataFolder() + "/imported_fonts");
    TemplateCompose compose(templates, fonts, [](const Template &) { return 0; });
    PrintComposer composer(compose, {}, [](const QString &) { return QUrl(); });
    replaceFile(arguments.last(), async::wait(composer.composeWithCodes(bundle.design, photos, {.previewMode = true})));
}

} // namespace

int main(int argc, char **argv) {
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication app(argc, argv);
    QCoreApplication::setApplicationName("snapkiosk_app"); // whose fonts it uses
    if (app.arguments().size() < 3) {
        std::fputs("usage: compose_try TEMPLATE PHOTO... OUT.jpg\n", stderr);
        return 2;
    }
    try {
        compose(app.arguments());
        return 0;
    } catch (const std::exception &error) {
        std::fprintf(stderr, "compose_try: %s\n", error.what());
        return 1;
    }
}
