#pragma once

#include <QString>
#include <stdexcept>

// Why a document was not handed to the system, with a message for the operator.
struct PrintError : std::runtime_error {
    enum Kind {
        Invalid,  // nothing prints; after a correction the job may be sent again
        Outdated, // the same, since the printer's driver no longer knows the job's settings
        Uncertain // the system may have the job: nobody sends it again before the operator has looked
    };
    PrintError(Kind kind, const QString &message) : std::runtime_error(message.toStdString()), kind(kind) {}
    Kind kind;
};
