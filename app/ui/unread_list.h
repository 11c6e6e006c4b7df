#pragma once

#include "ui/notice_service.h"

#include <QElapsedTimer>

// News that add up, such as photos that fail one after the other: one notice names all that the operator hasn't read
// yet.
class UnreadList : public QObject {
public:
    UnreadList(NoticeService &notices, const QString &thing); // see NoticeService::warn()
    void add(const QString &line);

private:
    QString text() const;
    void follow();

    NoticeService &notices_;
    const QString thing_;
    QStringList lines_;
    QElapsedTimer shown_; // as they are now
};
