#pragma once

#include "beauty/photo_processor.h"

#include <QImage>

// Retouches and colours photos when the engine can't: without faces, so only more plainly.
class FallbackProcessor : public PhotoProcessor {
public:
    QCoro::Task<QByteArray> process(PhotoLook look, QByteArray jpeg) override;
};
