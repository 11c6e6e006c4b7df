#pragma once

#include <QString>
#include <stdexcept>

// What went wrong, told twice: `text` for the people at the booth, `code` for programs. An error from outside (a
// channel, a library, a device, a disk) becomes a Problem where it comes in, and gets its code there; behind that
// nobody searches words in a message. what() is for the log: the text with the technical reason.
class Problem : public std::runtime_error {
public:
    explicit Problem(const QString &text, const QString &code = {}, const QString &reason = {});

    const QString &text() const { return text_; }
    const QString &code() const { return code_; }
    QString logged() const { return QString::fromUtf8(what()); }

    // Any caught error. What was not written for people gets a calm general sentence; the log has the rest.
    static Problem of(const std::exception &error);

private:
    QString text_;
    QString code_;
};
