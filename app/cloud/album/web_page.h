#pragma once

#include <QJsonObject>

// A page for phones: a file of web/ with its styles and scripts in it, since a phone on a weak line waits for each one.
class WebPage {
public:
    explicit WebPage(const QString &file);

    // Both may contain whatever people have typed. They stand in the place of {{title}} and {{data}}.
    QByteArray with(const QString &title, const QJsonObject &data) const;

private:
    QString html_;
};
