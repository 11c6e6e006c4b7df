#include "ui/unread_list.h"

UnreadList::UnreadList(NoticeService &notices, const QString &thing) : notices_(notices), thing_(thing) {
    connect(&notices_, &NoticeService::changed, this, &UnreadList::follow);
}

void UnreadList::add(const QString &line) {
    lines_.removeOne(line);
    lines_ << line;
    shown_.invalidate();
    notices_.warn(thing_, text());
}

// The latest ones, as many as there is room for; the log has them all.
QString UnreadList::text() const {
    constexpr qsizetype most = 8;
    const QString others = lines_.size() > most ? QStringLiteral("… +%1\n").arg(lines_.size() - most) : QString();
    return others + lines_.last(std::min(most, lines_.size())).join('\n');
}

// Another notice, or guests, may have taken its place before anybody could read it.
void UnreadList::follow() {
    const bool isShown = !lines_.isEmpty() && notices_.text() == text();
    if (isShown && !shown_.isValid()) shown_.start();
    if (isShown || !shown_.isValid()) return;
    constexpr int longEnough = 5000;
    if (shown_.elapsed() > longEnough) lines_.clear();
    shown_.invalidate();
}
