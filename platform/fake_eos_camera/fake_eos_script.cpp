/*
 * Turns script text into a list of faults and hands them out as their steps come up. A line is
 * read word by word from the front: the step, optional counts, the action and its values.
 * takeFault() changes the list it searches, so threads that share one must lock it around the
 * call.
 */
#include "platform/fake_eos_camera/fake_eos_script.h"

#include <QMap>
#include <QStringList>
#include <stdexcept>

static int readNumber(QStringList &words) {
    bool ok = false;
    // Base 0 goes by the prefix: 0x10 is 16, but 010 is 8. With no word left the conversion fails
    // too.
    const int value = words.value(0).toInt(&ok, 0);
    if (!ok) throw std::runtime_error("number expected");
    words.removeFirst();
    return value;
}

static FakeEosFault readFault(QStringList words) {
    static const QMap<QString, FakeEosFault::Action> actions{
        {"delay", FakeEosFault::Delay}, {"silent", FakeEosFault::Silent}, {"code", FakeEosFault::Answer},
        {"short", FakeEosFault::Short}, {"unplug", FakeEosFault::Unplug}, {"raw", FakeEosFault::Raw},
        {"bare", FakeEosFault::Bare},   {"twice", FakeEosFault::Twice},   {"turn", FakeEosFault::Turn},
        {"light", FakeEosFault::Light}};

    FakeEosFault fault;
    if (words.first() == "focus" || words.first() == "notice")
        fault.step = words.takeFirst() == "focus" ? FakeEosFault::Focus : FakeEosFault::Notice;
    else
        fault.step = quint32(readNumber(words));
    // The counts may come in either order; if one is repeated, the last holds.
    while (words.value(0) == "skip" || words.value(0) == "times") {
        int &place = words.takeFirst() == "skip" ? fault.skip : fault.times;
        place = readNumber(words);
    }
    const auto action = actions.find(words.value(0));
    if (action == actions.end()) throw std::runtime_error("unknown action");
    fault.action = *action;
    words.removeFirst();
    if (fault.action == FakeEosFault::Light) fault.light = readFakeEosLight(words.isEmpty() ? "" : words.takeFirst());
    // The property is taken first, and what is left becomes the value: `turn 0xD103 0x60` sets
    // 0xD103 and then 0x60.
    if (fault.action == FakeEosFault::Turn) fault.property = quint16(readNumber(words));
    if (!words.isEmpty()) fault.value = readNumber(words);
    if (!words.isEmpty()) throw std::runtime_error("too many words");
    return fault;
}

std::optional<FakeEosFault> takeFault(QList<FakeEosFault> &faults, quint32 step) {
    for (qsizetype i = 0; i < faults.size(); ++i) {
        FakeEosFault &fault = faults[i];
        if (fault.step != step) continue;
        // The first fault of a step hides later ones for the same step, even while it skips. With
        // skip 1 and times 2, the first call finds nothing, the next two return the fault, and it
        // is gone.
        if (fault.skip-- > 0) return {};
        fault.skip = 0;
        // Copied, because removeAt() invalidates the reference.
        const FakeEosFault now = fault;
        if (--fault.times <= 0) faults.removeAt(i);
        return now;
    }
    return {};
}

QList<FakeEosFault> readFakeEosScript(const QString &text) {
    QList<FakeEosFault> faults;
    for (const QString &line : text.split('\n')) {
        // What follows a # is cut off first, so a line with only a comment has no words and is
        // passed over.
        const QStringList words = line.section('#', 0, 0).simplified().split(' ', Qt::SkipEmptyParts);
        if (words.isEmpty()) continue;
        try {
            faults << readFault(words);
        } catch (const std::runtime_error &error) {
            throw std::runtime_error("camera script: \"" + line.toStdString() + "\": " + error.what());
        }
    }
    return faults;
}
