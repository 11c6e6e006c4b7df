#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// An affine mapping of the plane: (x, y) goes to (a·x + c·y + e, b·x + d·y + f).
struct PageMatrix {
    double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

    // First this one, then the next.
    PageMatrix then(const PageMatrix &next) const;
};

// Writes a PDF file of one white page with pictures. The page has exactly the asked size and pictures keep their
// pixels: a JPEG goes in as it is. Lengths are points, and y grows upwards.
class PdfPageWriter {
public:
    PdfPageWriter(double width, double height) : width_(width), height_(height) {}

    // `place` says where the unit square goes that the picture fills, its first row at the top.
    void addJpeg(std::string_view file, int width, int height, bool grey, const PageMatrix &place);
    void addPixels(const uint8_t *rgb, size_t bytesPerRow, int width, int height, const PageMatrix &place);

    // Rows of red, green and blue as a PNG holds them, packed and filtered.
    void addPackedRows(std::string_view rows, int width, int height, const PageMatrix &place);

    std::string finish(); // the file's content

private:
    void addPicture(std::string_view data, const char *filter, const char *colours, int width, int height,
                    const PageMatrix &place);

    double width_, height_;
    std::string pictures_, drawing_, resources_;
    std::vector<size_t> offsets_;
};
