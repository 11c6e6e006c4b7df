#pragma once

#include "beauty/photo_look.h"

#include <QCoroTask>

// One way to give photos their look. It is asked on the GUI thread and works in a thread of its own.
class PhotoProcessor {
public:
    virtual ~PhotoProcessor() = default;

    // Throws when it can't do it: then the next one is asked.
    virtual QCoro::Task<QByteArray> process(PhotoLook look, QByteArray jpeg) = 0;
};
