/*
 * Reduces a picture to 256 colours and gives each pixel the index of one. Net learns the colours
 * from about a tenth of the pixels, Nearest looks up the closest of them for any colour, and
 * withFewColours() goes through the rows and spreads the rounding errors. The colours have to be
 * final before Nearest is made, because it copies them and remembers its answers.
 */
#include "platform/gif_writer/colour_choice.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

constexpr int count = 256, sampling = 10;

// A. H. Dekker's neural net (1994): a chain of colours, from black to white at first. Each sampled pixel draws the
// colour next to it towards itself, and the neighbours in the chain a little. Colours that seldom win get an advantage.
class Net {
public:
    Net() {
        for (int i = 0; i < count; ++i)
            red[i] = green[i] = blue[i] = float(i);
        frequency_.fill(1.0f / count);
    }

    void learn(const QImage &picture) {
        const qint64 pixels = qint64(picture.width()) * picture.height(),
                     samples = std::max<qint64>(1, pixels / sampling);
        // Strength and radius shrink about a hundred times, whatever the size: 1920 by 1080 pixels
        // give 207360 samples and a cycle of 2073. A tiny picture still gets one sample and a
        // cycle of 1.
        const qint64 cycle = std::max<qint64>(1, samples / 100);
        float strength = 1, radius = count / 8.0f;
        qint64 at = 0;
        for (qint64 i = 0; i < samples; ++i) {
            const auto *row = reinterpret_cast<const QRgb *>(picture.constScanLine(int(at / picture.width())));
            const QRgb pixel = row[at % picture.width()];
            const float colour[] = {float(qRed(pixel)), float(qGreen(pixel)), float(qBlue(pixel))};
            pull(winner(colour), colour, strength, radius > 1 ? int(radius) : 0);
            at = (at + stepThrough(pixels)) % pixels;
            if (i % cycle != cycle - 1) continue;
            // Whole numbers make this 30 + 3, so strength loses a 33rd each time and ends near
            // 0.05 after a hundred steps. The radius falls from 32 to about 1: first the chain is
            // arranged as a whole, then single colours settle.
            strength -= strength / (30 + (sampling - 1) / 3);
            radius -= radius / 30;
        }
    }

    // A float array for each channel, so that the compiler works on many colours at once.
    std::array<float, count> red, green, blue;

private:
    // A prime that doesn't divide the number of pixels reaches all parts of the picture.
    static qint64 stepThrough(qint64 pixels) {
        // Without a common divisor the steps meet each pixel once before they repeat. A picture
        // 499 pixels wide has to take 491, or it would stay in one column.
        for (const qint64 prime : {499, 491, 487})
            if (pixels % prime) return prime;
        return 503;
    }

    // Two colours come out of this: the truly nearest one is only counted, while the one that is
    // nearest after its advantage is returned and moves.
    int winner(const float *colour) {
        std::array<float, count> distance, handicapped;
        for (int i = 0; i < count; ++i) {
            distance[i] = std::abs(red[i] - colour[0]) + std::abs(green[i] - colour[1]) + std::abs(blue[i] - colour[2]);
            handicapped[i] = distance[i] - bias_[i];
            // The advantage grows by the colour's share of wins and drops by 1 with a win. At the
            // even share of 1/256, one win in 256 rounds balances it. The shares always add up to
            // about 1, since all lose a 1024th and the nearest gets it.
            bias_[i] += frequency_[i];
            frequency_[i] -= frequency_[i] * beta;
        }
        const auto nearest = smallest(distance);
        frequency_[nearest] += beta;
        bias_[nearest] -= 1;
        return smallest(handicapped);
    }

    static int smallest(const std::array<float, count> &values) {
        // Finding the least value first and its place afterwards keeps the first loop simple
        // enough for vector code. The second loop must end, as least is one of the values; among
        // equals the first wins.
        float least = values[0];
        for (const float value : values)
            least = std::min(least, value);
        int i = 0;
        while (values[i] != least)
            ++i;
        return i;
    }

    void pull(int winner, const float *colour, float strength, int radius) {
        for (int i = std::max(0, winner - radius); i <= std::min(count - 1, winner + radius); ++i) {
            const float far = float(i - winner), reach = float(radius) * float(radius);
            // The pull fades with the square of the distance: at radius 32, a colour 16 places
            // away gets three quarters of the strength and one 32 away nothing. Radius 0 moves the
            // winner alone, whose own case avoids a division by 0.
            const float share = i == winner ? strength : strength * (reach - far * far) / reach;
            red[i] += share * (colour[0] - red[i]);
            green[i] += share * (colour[1] - green[i]);
            blue[i] += share * (colour[2] - blue[i]);
        }
    }

    static constexpr float beta = 1.0f / 1024;
    std::array<float, count> bias_{}, frequency_{};
};

// Which colour of the net is next to a colour, remembered for each small cube of colours.
class Nearest {
public:
    explicit Nearest(const std::array<QRgb, count> &colours) {
        for (int i = 0; i < count; ++i) {
            red_[i] = qRed(colours[i]);
            green_[i] = qGreen(colours[i]);
            blue_[i] = qBlue(colours[i]);
        }
    }

    int operator()(int red, int green, int blue) {
        // Six bits of each channel make the key, so a cube is 4 levels wide: 200, 100, 50 is 50,
        // 25, 12 and shares its entry with 203, 103, 51.
        int16_t &known = known_[size_t(red >> 2) << 12 | size_t(green >> 2) << 6 | size_t(blue >> 2)];
        // The search starts from the upper half of the cube: 200 goes in as 202, 201 as 203.
        // Whichever colour asks first settles the answer for the whole cube.
        if (known < 0) known = int16_t(find(red | 2, green | 2, blue | 2));
        return known;
    }

private:
    int find(int red, int green, int blue) const {
        std::array<int, count> distance;
        for (int i = 0; i < count; ++i) {
            const int r = red_[i] - red, g = green_[i] - green, b = blue_[i] - blue;
            distance[i] = r * r + g * g + b * b;
        }
        return int(std::min_element(distance.begin(), distance.end()) - distance.begin());
    }

    std::array<int, count> red_, green_, blue_;
    // One entry for each 18-bit key; -1 means not looked for yet.
    std::vector<int16_t> known_ = std::vector<int16_t>(1 << 18, -1);
};

} // namespace

ColourIndexes withFewColours(const QImage &picture) {
    // In this format each pixel is a whole QRgb, which the casts of the rows here and in learn()
    // rely on.
    const QImage source = picture.convertToFormat(QImage::Format_RGB32);
    Net net;
    net.learn(source);
    ColourIndexes found;
    const auto whole = [](float value) { return std::clamp(int(std::lround(value)), 0, 255); };
    for (int i = 0; i < count; ++i)
        found.colours[i] = qRgb(whole(net.red[i]), whole(net.green[i]), whole(net.blue[i]));

    // What a pixel misses of its colour goes to its neighbours, by Floyd and Steinberg: 7, 3, 5 and 1 sixteenth.
    const int width = source.width();
    Nearest nearest(found.colours);
    found.pixels.resize(qsizetype(width) * source.height());
    // Pixel x has its place at x + 1. So the first and last pixel can pass errors outwards without
    // a check, into two places that are never read.
    std::vector<std::array<int, 3>> here(width + 2), below(width + 2); // in sixteenths
    char *target = found.pixels.data();
    for (int y = 0; y < source.height(); ++y) {
        const auto *row = reinterpret_cast<const QRgb *>(source.constScanLine(y));
        for (int x = 0; x < width; ++x) {
            const int own[] = {qRed(row[x]), qGreen(row[x]), qBlue(row[x])};
            std::array<int, 3> wanted;
            // Divided only here, so that small shares from several neighbours add up before the
            // fraction is cut.
            for (int c = 0; c < 3; ++c)
                wanted[c] = std::clamp(own[c] + here[x + 1][c] / 16, 0, 255);
            const int index = nearest(wanted[0], wanted[1], wanted[2]);
            const QRgb got = found.colours[index];
            // Measured from the clamped value, so errors that no colour could make up for don't
            // pile up along a row.
            const int missing[] = {wanted[0] - qRed(got), wanted[1] - qGreen(got), wanted[2] - qBlue(got)};
            for (int c = 0; c < 3; ++c) {
                // A miss of 10 gives 70 to the right and 30, 50 and 10 below, together 160
                // sixteenths: nothing is lost inside the picture.
                here[x + 2][c] += missing[c] * 7;
                below[x][c] += missing[c] * 3;
                below[x + 1][c] += missing[c] * 5;
                below[x + 2][c] += missing[c];
            }
            *target++ = char(index);
        }
        // The row below becomes the current one, and the used one is emptied to collect for the
        // row after it.
        here.swap(below);
        std::fill(below.begin(), below.end(), std::array<int, 3>{});
    }
    return found;
}
