#pragma once

#include <QImage>

// A PNG file of a design with transparent openings, made quickly: its flat areas shrink well even so.
QByteArray encodePng(const QImage &picture);
