#pragma once

#include <QImage>
#include <vector>

// Which pixels belong to an opening of a designed picture: transparent ones, or those of one flat grey.
struct AreaColour {
    bool transparent = false;
    int lowest = 0, highest = 255; // of all three colours
    int spread = 0;                // between them

    // Whether nearly transparent pixels belong to an area of a colour as well.
    bool orTransparent = false;
    int leastAlpha = 240;
};

// The areas of a picture whose pixels match a colour and touch each other at their sides. They are found row by row in
// runs, since an opening has millions of pixels.
class PixelAreas {
public:
    struct Area {
        QRect box; // in the picture's pixels
        qint64 pixels = 0;
    };

    // Within the window, of a picture in the format ARGB32.
    PixelAreas(const QImage &picture, const QRect &window, const AreaColour &colour);

    std::vector<Area> all() const; // in reading order of their first pixels

    // The area with the matching pixel that is nearest to the window's middle, of those in this part of it; -1: there
    // is none.
    int nearestToMiddle(const QRect &part) const;
    int nearestToMiddle() const { return nearestToMiddle(window_); }
    const Area &area(int index) const { return areas_[size_t(index)]; }
    void clear(int area, QImage &picture) const; // makes its pixels transparent

private:
    struct Run {
        int y, begin, end; // in the picture
        int parent;        // a run of the same area further up, or itself
    };
    int rootOf(int run) const;
    void join(int run, int with);

    QRect window_;
    std::vector<Run> runs_;
    std::vector<Area> areas_; // by the root's index
};
