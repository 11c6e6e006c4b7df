/*
 * Measures how many stops a test shot is missing and whether its colours lean warm or cold. The
 * picture is made smaller, then its middle and each measured region are tallied pixel by pixel.
 * Medians of brightness give the exposure, shares of near-white pixels hold it back, and the red
 * to blue ratio of nearly grey pixels gives the colour note. The subject is a chosen region, else
 * the faces, else the middle of the picture stands in.
 */
#include "camera_control/scene_analysis.h"

#include "base/problem.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int nearlyWhite = 245;

// The pixels of one area.
struct Tally {
    std::vector<float> lumas;
    int clipped = 0, neutral = 0;
    double neutralRed = 0, neutralBlue = 0;

    void add(QRgb pixel) {
        const int red = qRed(pixel), green = qGreen(pixel), blue = qBlue(pixel);
        const auto [darkest, brightest] = std::minmax({red, green, blue});
        const double luma = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
        lumas.push_back(float(luma));
        // One channel near white is enough, since colour is lost there before the whole pixel is
        // white.
        if (brightest >= nearlyWhite) ++clipped;
        // Very dark, very bright and strongly coloured pixels say little about the light's colour.
        // 120, 110, 90 counts: its spread of 30 is below 0.4 * 120 = 48.
        if (luma <= 35 || luma >= 225 || brightest - darkest >= 0.4 * brightest) return;
        ++neutral;
        neutralRed += red;
        neutralBlue += blue;
    }
    void add(const Tally &other) {
        lumas.insert(lumas.end(), other.lumas.begin(), other.lumas.end());
        clipped += other.clipped;
        neutral += other.neutral;
        neutralRed += other.neutralRed;
        neutralBlue += other.neutralBlue;
    }
    double part(int count) const { return lumas.empty() ? 0 : double(count) / double(lumas.size()); }
    // Needs at least one pixel, and reorders lumas. Of an even number it takes the upper of the
    // two in the middle.
    double median() {
        const auto middle = lumas.begin() + qsizetype(lumas.size() / 2);
        std::nth_element(lumas.begin(), middle, lumas.end());
        return *middle;
    }
};

// The area's edges are included and must lie within the picture, whose pixels must be 32 bits
// wide. An empty area gives an empty tally.
Tally scan(const QImage &picture, const QRect &area) {
    Tally tally;
    tally.lumas.reserve(size_t(std::max(0, area.width())) * size_t(std::max(0, area.height())));
    for (int y = area.top(); y <= area.bottom(); ++y) {
        const auto *row = reinterpret_cast<const QRgb *>(picture.constScanLine(y));
        for (int x = area.left(); x <= area.right(); ++x)
            tally.add(row[x]);
    }
    return tally;
}

// Faces have hair and background at their edges.
QRect insideOf(const QRectF &region, double edge, QSize size) {
    // Cuts `edge` off both ends and rounds outwards, keeping at least one pixel. Start 0.4 and
    // length 0.2 with edge 0.2 on 640 pixels gives 281 up to 359, so 78 pixels.
    const auto span = [edge](double start, double length, int pixels) {
        const int first = std::clamp(int(std::floor((start + edge * length) * pixels)), 0, pixels - 1);
        const int end = std::clamp(int(std::ceil((start + (1 - edge) * length) * pixels)), first + 1, pixels);
        return std::pair(first, end - first);
    };
    const auto [x, width] = span(region.x(), region.width(), size.width());
    const auto [y, height] = span(region.y(), region.height(), size.height());
    return {x, y, width, height};
}

// Undoes the sRGB curve, so that ratios of the results are ratios of light and their log2 is in
// stops.
double lightOf(double luma) {
    const double value = luma / 255;
    return value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4);
}

enum class Cast { None, Warm, Cold };
Cast castOf(double redToBlue) { return redToBlue > 1.18 ? Cast::Warm : redToBlue < 0.85 ? Cast::Cold : Cast::None; }

QString colourNoteOf(const SceneAnalysis &analysis, const Tally &middle, const Tally &subject, bool greyCard) {
    const auto ratio = [](const Tally &tally) {
        return tally.neutralBlue > 0 ? tally.neutralRed / tally.neutralBlue : 1;
    };
    if (analysis.greyCardIsGood) {
        const Cast cast = castOf(subject.neutralBlue > 0 ? ratio(subject) : ratio(middle));
        return cast == Cast::Warm ? "scene_card_warm" : cast == Cast::Cold ? "scene_card_cold" : "scene_card_neutral";
    }
    // Also when a card was asked for but not found good: the surroundings don't stand in for it.
    if (greyCard || middle.part(middle.neutral) < 0.08) return "scene_no_reference";
    const Cast cast = castOf(ratio(middle));
    return cast == Cast::Warm ? "scene_maybe_warm" : cast == Cast::Cold ? "scene_maybe_cold" : "scene_no_card";
}

} // namespace

SceneAnalysis analyseScene(const QImage &original, const MeteringWish &wish) {
    constexpr int widest = 640;
    constexpr double faceTarget = 150, sceneTarget = 118;
    QImage picture = original.convertToFormat(QImage::Format_RGB32);
    if (picture.width() > widest) picture = picture.scaledToWidth(widest, Qt::SmoothTransformation);
    const int width = picture.width(), height = picture.height();
    // The middle three quarters each way: of 640 x 480, columns 80 to 559 and rows 60 to 419.
    Tally middle = scan(picture, QRect(QPoint(width / 8, height / 8), QPoint(7 * width / 8 - 1, 7 * height / 8 - 1)));
    if (middle.lumas.empty()) throw Problem("试拍画面尺寸无效");

    SceneAnalysis analysis;
    const bool isChosen = !wish.region.isEmpty();
    if (isChosen)
        analysis.regions << wish.region;
    else if (!wish.greyCard)
        analysis.regions = wish.faces.first(std::min<qsizetype>(wish.faces.size(), 32));
    analysis.people = isChosen ? 0 : int(analysis.regions.size());

    Tally subject;
    std::vector<double> medians;
    for (const QRectF &region : std::as_const(analysis.regions)) {
        Tally part = scan(picture, insideOf(region, isChosen ? 0.05 : 0.2, picture.size()));
        medians.push_back(part.median());
        subject.add(part);
    }
    // The order serves twice: the index below takes the second darkest of five faces and the
    // darkest of up to four, and the ends give the spread between faces.
    std::ranges::sort(medians);
    const bool hasSubject = !medians.empty();

    // Of several faces the darker ones count: what is too dark can't be mended on paper.
    const double measured = hasSubject ? medians[size_t(double(medians.size() - 1) * 0.25)] : middle.median();
    const double target = hasSubject && !wish.greyCard ? faceTarget : sceneTarget;
    // A face at 118 against the target of 150 is missing about 0.75 stops. The floor of 0.002
    // keeps a black subject from dividing by zero.
    double ev = std::log2(lightOf(target) / std::max(0.002, lightOf(measured)));

    analysis.highlightShare = middle.part(middle.clipped);
    const double clippedSubject = subject.part(subject.clipped);
    // Uses ev before it is capped below; afterwards a clipped subject could no longer show that it
    // also needs light.
    analysis.lightIsUneven =
        hasSubject && ((analysis.highlightShare > 0.15 && ev > 0.25) || medians.back() - medians.front() > 55 ||
                       (clippedSubject > 0.06 && ev > 0.25));
    // A subject that is partly clipped is never made brighter.
    if (hasSubject && clippedSubject > 0.06) ev = std::min(ev, 0.0);
    // Without a subject, bright areas force a darker picture: a share of 0.2 caps ev at -0.6.
    if (!hasSubject && analysis.highlightShare > 0.15) ev = std::min(ev, -0.4 - analysis.highlightShare);
    analysis.ev = std::clamp(ev, -2.0, 2.0);

    analysis.greyCardIsGood = wish.greyCard && isChosen && subject.part(subject.neutral) >= 0.6;
    analysis.needsRegion = wish.greyCard ? !analysis.greyCardIsGood : !hasSubject;
    analysis.colourNote = colourNoteOf(analysis, middle, subject, wish.greyCard);
    if (wish.greyCard)
        analysis.meteringNote = hasSubject ? "scene_by_card" : "scene_show_card";
    else
        analysis.meteringNote = !hasSubject ? "scene_show_people" : isChosen ? "scene_by_choice" : "scene_by_faces";
    return analysis;
}
