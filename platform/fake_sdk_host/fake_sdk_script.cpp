/*
 * Turns the text of a script into a list of faults, in the order of its lines. Comments and blank
 * lines are dropped, and the first line that doesn't fit ends the reading with an exception.
 */
#include "platform/fake_sdk_host/fake_sdk_script.h"

#include <QMap>
#include <QRegularExpression>
#include <stdexcept>

QList<FakeSdkFault> readFakeSdkScript(const QString &text) {
    static const QMap<QString, FakeSdkFault::Action> actions{
        {"delay", FakeSdkFault::Delay}, {"silent", FakeSdkFault::Silent},   {"refuse", FakeSdkFault::Refuse},
        {"die", FakeSdkFault::Die},     {"half", FakeSdkFault::Half},       {"banner", FakeSdkFault::Banner},
        {"old", FakeSdkFault::Old},     {"endless", FakeSdkFault::Endless}, {"unplug", FakeSdkFault::Unplug}};
    static const QRegularExpression form(
        "^(discover|open|close|prepare|capture|startPreview|frame|parameters|setParameter)"
        "(?: skip (\\d+))?(?: times (\\d+))? ([a-z]+)(?: (\\d+))?$");
    QList<FakeSdkFault> faults;
    for (const QString &line : text.split('\n')) {
        const QString words = line.section('#', 0, 0).simplified();
        if (words.isEmpty()) continue;
        const auto match = form.match(words);
        const auto action = actions.find(match.captured(4));
        // A line of the wrong form leaves the fourth capture empty, so it ends here just like an
        // unknown action.
        if (action == actions.end()) throw std::runtime_error("camera script: \"" + line.toStdString() + "\"");
        const int times = match.captured(3).isEmpty() ? 1 : match.captured(3).toInt();
        // A missing number reads as 0: "frame skip 30 die" gives skip 30, times 1 and value 0.
        faults << FakeSdkFault{match.captured(1), *action, match.captured(5).toInt(), match.captured(2).toInt(), times};
    }
    return faults;
}
