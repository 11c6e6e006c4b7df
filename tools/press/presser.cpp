/*
 * Walks a page of the booth like a person who tries everything on it. The controls found there are
 * queued, and for each one the page is opened anew, the way to it is replayed, and it is tapped;
 * what differs between a look before and a look after is its answer. Controls that such a tap
 * brings up join the queue with a longer path. Counts in OUT/done and the queue in OUT/ahead are
 * written as the work goes, so another process can go on after a crash. Waiting before and after a
 * tap shares one set of names that move by themselves and count for nothing.
 */
#include "presser.h"

#include "testing/page.h"
#include "testing/wait.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QPainter>
#include <QRegularExpression>
#include <QSaveFile>

using namespace std::chrono_literals;
using controls::Control;

// Types derived from the two text items count too. A read-only one doesn't, as typing into it
// would tell nothing.
static bool isField(const QQuickItem &item) {
    return (item.inherits("QQuickTextInput") || item.inherits("QQuickTextEdit")) && !item.property("readOnly").toBool();
}

// Case matters in the pattern, and at most the first eight matching lines are kept, so one noisy
// press can't swell its record.
static QStringList complaintsIn(const QStringList &lines) {
    static const QRegularExpression wrong("\\[Crash\\]|Error|qml|Unable to|loop|ASSERT|QObject|Cannot|失败|无法");
    return lines.filter(wrong).mid(0, 8);
}

Presser::Presser(Booth &booth, const QString &out)
    : booth_(booth), window_(booth.window()), out_(out), records_(out + "/records"), done_(out + "/done") {
    if (!records_.open(QIODevice::Append) || !done_.open(QIODevice::ReadWrite | QIODevice::Append))
        qFatal("nothing can be written in %s", qPrintable(out));
    // Append mode starts at the end, so reading needs this step back. What is written later still
    // goes to the end.
    done_.seek(0);
    while (!done_.atEnd())
        for (const QString &name : QString::fromUtf8(done_.readLine().trimmed()).split('\t'))
            ++pressed_[name];
}

void Presser::write(QJsonObject record) {
    records_.write(QJsonDocument(record).toJson(QJsonDocument::Compact) + "\n");
    // Without this, the line written before a tap could be lost in the buffer if that tap crashes
    // the process.
    records_.flush();
}

// The route comes first and the name of the popup's parent after a space. lookAhead() cuts at the
// first space to get the route back.
QString Presser::where() const {
    const QQuickItem *const popup = controls::frontPopup(window_);
    return booth_.core().navigator.currentRoute() + (popup ? " " + controls::nameOf(*popup->parent()) : QString());
}

// Until nothing moves any more but what always does.
void Presser::settle() {
    // Compares each look with the one before it, not with the first, so it ends at the first 90 ms
    // in which nothing new has moved. Names still changing in the tenth to twelfth round become
    // restless and are ignored from then on, by waitForChange() as well.
    Look last = Look::at(window_);
    for (int times = 0; times < 12; ++times) {
        QTest::qWait(90);
        const Look now = Look::at(window_);
        QStringList changes = last.changesTo(now);
        changes.removeIf([this](const QString &name) { return restless_.contains(name); });
        if (changes.isEmpty()) return;
        if (times > 8)
            for (const QString &name : changes)
                restless_ << name;
        last = now;
    }
}

// Looks at least once, then every 100 ms for three seconds, and gives nothing if the control
// hasn't come by then.
std::optional<Control> Presser::find(const QString &key) {
    // A list may need a moment to fill. Earlier presses may have changed what stands on a button with a name.
    for (const QDeadlineTimer limit(3000);; QTest::qWait(100)) {
        const QList<Control> all = controls::pressable(window_);
        const auto isMeant = [&key](const Control &control) { return control.key == key; };
        // The second choice, by kind and object name without the text. A "Button" named "save"
        // fits any key that begins with "Button save "; the space at the end keeps it from fitting
        // "Button saveAll ". A control without a name can be found by its exact key only.
        const auto isAlike = [&key](const Control &control) {
            const QString name = control.item->objectName();
            return !name.isEmpty() && key.startsWith(control.kind + " " + name + " ");
        };
        auto found = std::find_if(all.begin(), all.end(), isMeant);
        if (found == all.end()) found = std::find_if(all.begin(), all.end(), isAlike);
        if (found != all.end()) return *found;
        if (limit.hasExpired()) return {};
    }
}

void Presser::tap(QPoint place) {
    static QPointingDevice *const finger = QTest::createTouchDevice();
    // The sequence sends its event when it is destroyed at the end of the statement, so press and
    // release arrive as two events, 30 ms apart.
    QTest::touchEvent(&window_, finger).press(0, place, &window_);
    QTest::qWait(30);
    QTest::touchEvent(&window_, finger).release(0, place, &window_);
}

// True means that a place was found and tapped, not that anything answered.
bool Presser::tap(const QString &key) {
    const auto control = find(key);
    const auto place = control ? controls::reach(window_, *control->item) : std::nullopt;
    if (place) tap(*place);
    return place.has_value();
}

// "NAME" taps it, "?NAME" waits for it, and "*NAME:NEXT" taps it again and again until NEXT is there.
bool Presser::follow(const QString &step) {
    if (step.startsWith('?')) return page::placeOf(window_, step.mid(1)).has_value();
    if (!step.startsWith('*')) return page::click(window_, step);
    // "*next:done" gives the name "next" and the goal "done". The goal is everything after the
    // first colon.
    const QString name = step.mid(1).section(':', 0, 0), next = step.section(':', 1);
    const auto isThere = [this](const QString &wanted) -> QQuickItem * {
        for (const Control &control : controls::pressable(window_))
            if (control.item->objectName() == wanted) return control.item;
        return nullptr;
    };
    // The goal is looked for before each tap, so nothing is tapped if it is there already. After
    // two minutes the step fails.
    for (const QDeadlineTimer limit(120'000); !isThere(next); QTest::qWait(50)) {
        if (limit.hasExpired()) return false;
        QQuickItem *const item = isThere(name);
        const auto place = item ? controls::reach(window_, *item) : std::nullopt;
        if (place) tap(*place);
        // After a tap the page gets 400 ms to answer before the next one. If there was nothing to
        // tap, only pending events run here.
        QTest::qWait(place ? 400 : 0);
    }
    return true;
}

// Replays the whole way from the opening of the page: first the scene's own steps, then the keys
// pressed since. It stops at the first step that fails. Settling after each key matters, as the
// next control may exist only once the former has done its work.
bool Presser::comeTo(const Scene &scene, const Path &path) {
    booth_.open(scene.mode, scene.route);
    QTest::qWait(150); // whoever asks a rectangle before it is drawn for the first time may find it black
    settle();
    for (const QString &name : scene.taps)
        if (!follow(name)) return false;
    if (!scene.taps.isEmpty()) settle();
    for (const QString &key : path) {
        if (!tap(key)) return false;
        settle();
    }
    return true;
}

// Every look is compared with the same one from before the tap, after 60, 180, 430, 830, 1430 and
// 2030 ms in all. The first difference ends the wait, so a quick answer costs little and a slow
// one still counts. An empty list means that the tap did nothing that can be seen.
QStringList Presser::waitForChange(const Look &before) {
    for (const auto pause : {60ms, 120ms, 250ms, 400ms, 600ms, 600ms}) {
        QTest::qWait(int(pause.count()));
        if (booth_.isEnding()) return {"the window closes"};
        if (window_.windowStates() & Qt::WindowMinimized) return {"the window is minimized"};
        if (!booth_.core().notices.text().isEmpty()) return {"a notice"};
        QStringList changes = before.changesTo(Look::at(window_));
        changes.removeIf([this](const QString &name) { return restless_.contains(name); });
        if (!changes.isEmpty()) return changes;
    }
    return {};
}

// What a field makes of a number, one that is too large, and nothing.
QJsonObject Presser::type(Control &control) {
    QJsonObject shown;
    for (const QString &text : {QString("12"), QString("99999"), QString("abc"), QString()}) {
        // Keys go to the window and from there to whatever has the focus, so a field that is gone,
        // hidden or left must not be typed at.
        if (!control.item || !control.item->isVisible() || !control.item->hasActiveFocus()) break;
        QTest::keyClick(&window_, Qt::Key_A, Qt::ControlModifier);
        QTest::keyClick(&window_, Qt::Key_Delete);
        for (const QChar letter : text)
            QTest::keyClick(&window_, letter.toLatin1());
        QTest::qWait(30);
        const QString typed = control.item ? control.item->property("text").toString() : "(gone)";
        // Leaving the field makes it take or correct its text. A field that ends at 500 would give
        // "99999 -> 500" here.
        QTest::keyClick(&window_, Qt::Key_Tab);
        QTest::qWait(250);
        if (!control.item) break;
        shown[text] = typed + " -> " + control.item->property("text").toString();
        // Tab has moved the focus away, and the check at the top of the loop would end it
        // otherwise.
        control.item->forceActiveFocus();
    }
    return shown;
}

// Each thing is pressed twice at most, and of the rows of a list a few. What lies around all pages counts as one place.
bool Presser::claim(const Control &control) {
    if (control.item->objectName().startsWith("language-")) return false; // all names would change
    static const QRegularExpression frame(
        "\\((SidePanel|WindowControls|TopBar|StandingTopBar|ConsoleFrame|NoticeHost)");
    // The place is part of the key, so the same kind of control counts afresh in each popup and on
    // each page, except in the frame.
    const QString kind = (control.kind.contains(frame) ? "frame" : where()) + " > " + control.kind;
    const QString one = kind + " " + control.text;
    // With 30 rows of one kind and different texts, the first 8 are claimed and the rest refused;
    // buttons get 20. The count rises when a control is queued, not when it is pressed.
    if (pressed_[one] >= 2 || pressed_[kind] >= (control.kind.contains("Button") ? 20 : 8)) return false;
    ++pressed_[one];
    ++pressed_[kind];
    done_.write((one + "\t" + kind + "\n").toUtf8());
    done_.flush();
    return true;
}

// What this press has opened.
void Presser::lookAhead(const Press &at, const QString &from, const QStringList &before) {
    // Pages that stand in the menu have scenes of their own; those that need something to show are reached only so.
    const QString route = booth_.core().navigator.currentRoute();
    const bool isOther = route != from.section(' ', 0, 0);
    static const QSet<QString> onTheirWay{"/ai-template",          "/photo-group", "/print-result", "/template-editor",
                                          "/template-full-editor", "/compose",     "/enhance",      "/session-flow"};
    // On the same page a press at depth 0 queues what it opened at depth 1, and that in turn at
    // depth 2, where it ends; an editor goes one deeper. Another page starts again at 0.
    if ((isOther && !onTheirWay.contains(route)) || (!isOther && at.depth >= (route.endsWith("-editor") ? 3 : 2)))
        return;
    // From the end: below a long list stand the buttons that close its dialog.
    const QList<Control> shown = controls::pressable(window_);
    for (auto one = shown.rbegin(); one != shown.rend(); ++one)
        if ((!before.contains(one->key) || where() != from) && claim(*one))
            ahead_ << Press{at.path + Path{at.key}, one->key, isOther ? 0 : at.depth + 1};
}

// Something turns for more than a moment: what waits for an answer that nobody hears.
bool Presser::staysBusy() {
    const auto isBusy = [this] {
        return std::ranges::any_of(Look::at(window_).names(),
                                   [](const QString &name) { return name.startsWith("BusySpinner"); });
    };
    for (const QDeadlineTimer limit(20'000); isBusy(); QTest::qWait(200))
        if (limit.hasExpired()) return true;
    return false;
}

// Whoever waits looks at another tab meanwhile.
void Presser::leaveWaiting(const Scene &scene, const Press &at) {
    const auto isTab = [](const Control &control) {
        return control.kind.contains("(TabStrip") || control.item->objectName().startsWith("section-");
    };
    QString here, other;
    if (!comeTo(scene, at.path)) return;
    for (const Control &control : controls::pressable(window_))
        if (isTab(control)) (control.item->property("selected").toBool() ? here : other) = control.key;
    // Without a selected tab and another one there is nowhere to go meanwhile, and no record is
    // written. The tap on the key starts the work again.
    if (here.isEmpty() || other.isEmpty() || !tap(at.key)) return;
    tap(other);
    QTest::qWait(1500);
    tap(here);
    QTest::qWait(300);
    write({{"scene", scene.name},
           {"path", QJsonArray::fromStringList(at.path)},
           {"key", at.key},
           {"left", other},
           {"staysBusy", staysBusy()}});
}

// Where the tap was that did nothing.
QString Presser::keepPicture(QImage picture, QPoint place) const {
    // The number keeps the pictures of one process apart, the process id those of several that
    // write to the same folder.
    static int number = 0;
    const QString name = QString("dead-%1-%2.png").arg(QCoreApplication::applicationPid()).arg(++number);
    QPainter painter(&picture);
    painter.setPen(QPen(Qt::red, 3));
    painter.drawEllipse(place, 14, 14);
    painter.end();
    picture.save(out_ + "/" + name);
    return name;
}

void Presser::press(const Scene &scene, const Press &at) {
    const Path &path = at.path;
    const QString &key = at.key;
    QJsonObject record{{"scene", scene.name}, {"path", QJsonArray::fromStringList(path)}, {"key", key}};
    // A first failure only moves the press to late_, which this run doesn't take up again. It goes
    // to OUT/ahead with its mark, and if it fails once more after being read from there, the loss
    // is recorded.
    const auto lose = [&](const char *what) {
        if (!at.isLate) {
            late_ << at;
            late_.last().isLate = true;
            return;
        }
        record["lost"] = what;
        write(record);
    };
    if (!comeTo(scene, path)) return lose("way");
    auto control = find(key);
    if (!control) return lose("control");
    const QString from = where();
    record["from"] = from;
    // Scrolls to it. What has just come finds its place only when it is drawn.
    const auto isReached = [&] { return control->item && controls::reach(window_, *control->item); };
    if (!QTest::qWaitFor(isReached, 3000)) return lose("covered");
    // waitForChange() takes any notice text for an answer, so one still standing is replaced by an
    // empty one.
    if (!booth_.core().notices.text().isEmpty()) { // one that goes by itself would look like an answer
        booth_.core().notices.answer().show({}, NoticeService::Info, 1ms);
    }
    settle();
    if (!control->item) control = find(key); // made anew meanwhile
    // Asked again, since settling may have moved the control or made it anew.
    const auto place = control ? controls::reach(window_, *control->item) : std::nullopt;
    if (!place) return lose("control");
    const QQuickItem *const popup = controls::frontPopup(window_);
    const QObject *const dialog = popup ? popup->parent() : nullptr;
    QStringList before;
    for (const Control &one : controls::pressable(window_))
        before << one.key;
    // The record has room for one state, so the last name in this row that is true wins.
    for (const char *name : {"checked", "selected", "current", "highlighted", "chosen", "busy", "active", "readOnly"})
        if (control->item->property(name).toBool()) record["is"] = name;
    record["begin"] = true;
    write(record); // the last line, if the booth crashes
    record.remove("begin");
    booth_.newLines();
    // Look and picture must both come before the tap: the one is what changes are measured
    // against, the other shows what was tapped in vain.
    const Look look = Look::at(window_);
    const QImage picture = window_.grabWindow();
    tap(*place);
    const QStringList changes = waitForChange(look);
    record["changes"] = QJsonArray::fromStringList(changes.mid(0, 4));
    if (changes.isEmpty() && !booth_.isEnding()) record["picture"] = keepPicture(picture, *place);
    const bool isBusy =
        std::ranges::any_of(changes, [](const QString &name) { return name.startsWith("+BusySpinner"); });
    if (!booth_.isEnding()) settle();
    if (isBusy && !booth_.isEnding() && staysBusy()) record["staysBusy"] = true;
    record["bad"] = QJsonArray::fromStringList(complaintsIn(booth_.newLines()));
    if (!booth_.isEnding()) {
        const QQuickItem *const left = controls::frontPopup(window_);
        record["to"] = where();
        if (left && left->parent() != dialog)
            record["beyond"] = QJsonArray::fromStringList(controls::beyondPopup(window_));
        if (dialog) record["closes"] = !left || left->parent() != dialog;
        if (const QString notice = booth_.core().notices.text(); !notice.isEmpty()) record["notice"] = notice;
        // Goes before typing, whose keys may change what the page shows.
        if (!changes.isEmpty()) lookAhead(at, from, before);
        if (control->item && isField(*control->item)) record["typed"] = type(*control);
    }
    write(record);
    // Opens the scene anew, so it must wait until everything about this press is recorded.
    if (isBusy && !booth_.isEnding()) leaveWaiting(scene, at);
}

// What is left to do survives a crash.
void Presser::keepAhead() const {
    // The new content replaces the old file only at commit(), so a crash while writing leaves the
    // former queue whole.
    QSaveFile file(aheadFile_);
    if (!file.open(QIODevice::WriteOnly)) return;
    for (const Press &press : ahead_ + late_)
        file.write(QJsonDocument(QJsonObject{{"path", QJsonArray::fromStringList(press.path)},
                                             {"key", press.key},
                                             {"depth", press.depth},
                                             {"late", press.isLate}})
                       .toJson(QJsonDocument::Compact) +
                   "\n");
    file.commit();
}

bool Presser::readAhead() {
    QFile file(aheadFile_);
    // False means that this scene hasn't been begun. An empty file gives true, so a finished scene
    // isn't queued a second time.
    if (!file.open(QIODevice::ReadOnly)) return false;
    while (!file.atEnd()) {
        const QJsonObject press = QJsonDocument::fromJson(file.readLine()).object();
        Path path;
        for (const QJsonValue &key : press["path"].toArray())
            path << key.toString();
        ahead_ << Press{path, press["key"].toString(), press["depth"].toInt(), press["late"].toBool()};
    }
    return true;
}

bool Presser::walk(const Scene &scene) {
    // A scene that can't be reached is recorded and counts as finished, so that nobody tries it
    // again and again.
    if (!comeTo(scene, {})) return write({{"scene", scene.name}, {"lost", "scene"}}), true;
    const Look first = Look::at(window_);
    // Whatever changes in this time does so without being touched, and no press may take it for
    // its answer.
    QTest::qWait(1500);
    for (const QString &name : first.changesTo(Look::at(window_)))
        restless_ << name;
    // The scene "admin/print" gets the file "ahead admin_print", as a slash would mean a folder.
    aheadFile_ = out_ + "/ahead " + QString(scene.name).replace('/', '_');
    if (!readAhead())
        for (const Control &one : controls::pressable(window_))
            if (claim(one)) ahead_ << Press{{}, one.key};
    for (int presses = 0; !ahead_.isEmpty() && presses < 120 && !booth_.isEnding(); ++presses) {
        // Taken out before the queue is saved: if this press crashes the booth, the next process
        // goes on behind it.
        const Press next = ahead_.takeFirst();
        keepAhead();
        press(scene, next);
    }
    keepAhead();
    return ahead_.isEmpty() && late_.isEmpty();
}
