#pragma once

#include <QImage>

#include <memory>

// Makes an animated GIF that plays for ever. The first picture gives the size; each has the 256 colours that suit it
// best.
class GifWriter {
public:
    GifWriter();
    ~GifWriter();

    void add(const QImage &picture, std::chrono::milliseconds shown);
    QByteArray finish(); // empty if it could not be written

private:
    struct File;
    const std::unique_ptr<File> file_;
};
