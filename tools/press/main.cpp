#include "presser.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QStyleHints>
#include <QTemporaryFile>

// A booth's screen that nobody sees. The program fills it.
static void showOnScreenOfItsOwn(QTemporaryFile &screen) {
    if (qEnvironmentVariableIsSet("QT_QPA_PLATFORM") || !screen.open()) return;
    screen.write(R"({"screens": [{"name": "booth", "x": 0, "y": 0, "width": 1280, "height": 800,
                                  "logicalDpi": 96, "logicalBaseDpi": 96, "dpr": 1}]})");
    screen.flush();
    qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" + screen.fileName().toUtf8());
    qputenv("QT_QUICK_BACKEND", "rhi");
    qputenv("QSG_RENDER_LOOP", "basic");
}

// press HOME OUT SCENE   presses all there is on a page: "/settings", or "guests /dashboard startButton" with the taps
//                        that lead to it (see Scene). Ends with 3 when another home has to go on.
// press --furnish HOME   adds to a home in which guests were served what they don't leave.
int main(int argc, char **argv) {
    qputenv("QT_DBL_TAP_DIST", "-1");
    QTemporaryFile screen;
    showOnScreenOfItsOwn(screen);
    QGuiApplication gui(argc, argv);
    QGuiApplication::setQuitOnLastWindowClosed(false);
    QGuiApplication::styleHints()->setMouseDoubleClickInterval(1); // presses on pages opened anew are no double taps
    const QStringList arguments = gui.arguments();
    if (arguments.value(1) == "--furnish") return Booth::furnish(arguments.value(2)), 0;
    Booth booth(arguments.value(1));
    if (!waitFor([&] { return page::placeOf(booth.window(), "loginSubmit").has_value(); }) ||
        !booth.signIn(qEnvironmentVariable("BOOTH_PHONE"), qEnvironmentVariable("BOOTH_PASSWORD")))
        return 2;
    booth.window().resize(1280, 800);
    QTest::qWait(1000);
    Presser presser(booth, arguments.value(2));
    const QStringList parts = arguments.value(3).split(' ');
    const bool isGuests = parts.first() == "guests";
    const bool isWhole = presser.walk(
        {arguments[3], isGuests ? AppMode::kiosk : AppMode::admin, parts.value(isGuests), parts.mid(isGuests + 1)});
    std::_Exit(isWhole ? 0 : 3);
}
