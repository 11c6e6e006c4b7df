/*
 * Makes the looks that need nothing but a matrix, and turns matrices into JSON and back. A matrix
 * is four rows of five numbers: four factors, then an offset in levels of 0 to 255. The small step
 * functions fill the first three rows through rows(), makeFilters() composes the steps of a look
 * into one matrix, and builtInFilters() keeps the finished list.
 */
#include "looks/filter.h"

namespace {

// They add up to 1, so that grey() with its default factors leaves white at 255.
constexpr double red = 0.3086, green = 0.6094, blue = 0.082; // how bright each looks

// Places 15 to 19 stay as identityMatrix has them, so that no step touches the fourth row.
ColorMatrix rows(std::array<double, 5> r, std::array<double, 5> g, std::array<double, 5> b) {
    ColorMatrix matrix = identityMatrix;
    std::copy(r.begin(), r.end(), matrix.begin());
    std::copy(g.begin(), g.end(), matrix.begin() + 5);
    std::copy(b.begin(), b.end(), matrix.begin() + 10);
    return matrix;
}

ColorMatrix lighter(double levels) { return rows({1, 0, 0, 0, levels}, {0, 1, 0, 0, levels}, {0, 0, 1, 0, levels}); }
// brightness(0.05) adds 7.65 levels, and a negative x darkens.
ColorMatrix brightness(double x) { return lighter(153 * x); }
// Far gentler than brightness() with the same number: 0.1 adds 2.4 levels here and 15.3 there.
ColorMatrix lift(double x) { return lighter(24 * x); }

// Spreads the levels around 128, which stays in place: for x = 1.12 the offset is -15.36, and 128
// * 1.12 - 15.36 is 128 again. Below 1 the levels move towards it.
ColorMatrix contrast(double x) {
    const double middle = 128 * (1 - x);
    return rows({x, 0, 0, 0, middle}, {0, x, 0, 0, middle}, {0, 0, x, 0, middle});
}

// Weighted by row, so that greys get a tint: the looks of this booth have always had it.
ColorMatrix saturation(double x) {
    // For x = 0.85 the weights are about 0.046, 0.091 and 0.012. A grey of 100 then comes out as
    // 98.9, 112.4 and 88.7, since a row adds its own weight three times. Swapping rows and columns
    // would keep greys neutral and change these looks.
    const double r = red * (1 - x), g = green * (1 - x), b = blue * (1 - x);
    return rows({r + x, r, r, 0, 0}, {g, g + x, g, 0, 0}, {b, b, b + x, 0, 0});
}

// Red and blue move by the same share in opposite directions and green stays, so that cool(0.1) is
// red times 0.9 and blue times 1.1.
ColorMatrix warm(double x) { return rows({1 + x, 0, 0, 0, 0}, {0, 1, 0, 0, 0}, {0, 0, 1 - x, 0, 0}); }
ColorMatrix cool(double x) { return warm(-x); }

// All three rows see the same brightness, then scale and lift it on their own. With the defaults
// they are equal and the result is neutral. The numbers of the cyanotype turn black into 14, 22,
// 38.
ColorMatrix grey(double r = 1, double g = 1, double b = 1, std::array<double, 3> levels = {0, 0, 0}) {
    const auto row = [](double x, double offset) { return std::array{red * x, green * x, blue * x, 0.0, offset}; };
    return rows(row(r, levels[0]), row(g, levels[1]), row(b, levels[2]));
}

// The rows add up to 1.351, 1.203 and 0.937, so a grey of 200 becomes 270.2, 240.6 and 187.4: red
// can pass 255.
ColorMatrix sepia() {
    return rows({0.393, 0.769, 0.189, 0, 0}, {0.349, 0.686, 0.168, 0, 0}, {0.272, 0.534, 0.131, 0, 0});
}

// An id may stand here only once, and may not be that of a film or custom filter:
// FilterService::find() takes the first match and asks this list first.
QList<Filter> makeFilters() {
    const struct {
        const char *id, *name, *english;
        std::vector<ColorMatrix> steps; // a colour sees the last one first
    } looks[] = {
        {"original", "原图", "Original", {}},
        {"warm_film", "自然柔和", "Warm Film", {brightness(0.05), contrast(1.08), saturation(1.15), warm(0.08)}},
        {"cold_film", "冷调胶片", "Cold Film", {contrast(1.05), saturation(0.92), cool(0.1)}},
        {"vintage", "中式典雅", "Vintage", {brightness(-0.05), contrast(0.95), saturation(0.85), warm(0.1), lift(0.1)}},
        {"bw", "黑白", "B&W", {grey()}},
        {"qinglan_gold", "光斑金", "Qinglan Gold", {brightness(0.04), contrast(1.12), saturation(1.18), warm(0.12)}},
        {"japanese", "日系清新", "Japanese", {brightness(0.08), contrast(0.92), saturation(0.85), lift(0.12)}},
        {"cinema", "电影风格", "Cinema", {contrast(1.15), saturation(0.95), cool(0.06), brightness(0.04)}},
        {"bright_portrait",
         "明艳海风",
         "Bright Portrait",
         {brightness(0.06), contrast(1.06), saturation(1.12), cool(0.04)}},
        {"faded_film", "胶片电影", "Faded Film", {contrast(0.9), saturation(0.9), lift(0.06), warm(0.04)}},
        {"dark_tone", "复古暗调", "Dark Tone", {brightness(-0.03), contrast(1.12), saturation(0.95), cool(0.05)}},
        {"color_negative", "胶片反冲", "Color Neg", {contrast(0.92), saturation(1.2), warm(0.15), lift(0.04)}},
        {"beauty", "美颜", "Beauty", {brightness(0.06), contrast(0.96), saturation(1.05), lift(0.05)}},
        {"fuji_nc_v1",
         "富士 NC 第一版",
         "Fujifilm NC I",
         {brightness(0.01), contrast(1.02), saturation(0.94), warm(0.015)}},
        {"fuji_nc_v2",
         "富士 NC 第二版",
         "Fujifilm NC II",
         {brightness(0.015), contrast(1.04), saturation(0.98), cool(0.01)}},
        {"ricoh_negative",
         "理光负片",
         "Ricoh Negative",
         {brightness(0.01), contrast(1.02), saturation(0.88), warm(0.02), lift(0.035)}},
        {"fuji_classic_chrome",
         "富士 CC",
         "Fujifilm Classic Chrome",
         {contrast(1.08), saturation(0.82), cool(0.025), lift(0.025)}},
        {"fuji_rdp3",
         "富士 RDP III",
         "Fujichrome Astia",
         {brightness(0.015), contrast(1.05), saturation(1.08), warm(0.045)}},
        {"fuji_rvp_pale",
         "富士 RVP 淡色",
         "RVP-100F Pale",
         {brightness(0.03), contrast(0.9), saturation(0.82), lift(0.08)}},
        {"fuji_rvp_neg", "富士 RVP 底片", "RVP-100F Negative", {contrast(1.08), saturation(1.18), cool(0.05)}},
        {"fuji_rvp_dense",
         "富士 RVP 浓色",
         "RVP-100F Dense",
         {brightness(0.01), contrast(1.06), saturation(1.14), warm(0.035)}},
        {"fuji_rvp", "富士 Velvia", "RVP Velvia 50", {contrast(1.12), saturation(1.28), warm(0.05)}},
        {"polaroid_classic",
         "拍立得经典",
         "Instant Classic",
         {brightness(0.015), contrast(0.94), saturation(0.92), warm(0.035), brightness(0.035)}},
        {"polaroid_warm",
         "拍立得暖调",
         "Instant Warm",
         {brightness(0.025), contrast(0.91), saturation(0.95), warm(0.075), lift(0.04)}},
        {"polaroid_faded",
         "拍立得褪色",
         "Instant Faded",
         {brightness(0.02), contrast(0.88), saturation(0.84), cool(0.015), lift(0.1), brightness(0.025)}},
        {"film_grain", "胶片颗粒", "Film Grain", {grey(), contrast(1.18), brightness(0.02)}},
        {"cyanotype", "蓝晒", "Cyanotype", {grey(0.58, 0.86, 1.18, {14, 22, 38})}},
        {"sepia", "棕调", "Sepia", {sepia(), contrast(1.06), lift(0.04)}},
        {"silver", "银盐", "Silver", {grey(), contrast(1.12), cool(0.05)}},
    };
    QList<Filter> filters;
    // "original" has no steps, so composeMatrices() must give the identity for an empty list.
    for (const auto &look : looks)
        filters << Filter{.id = look.id,
                          .name = look.name,
                          .subtitle = look.english,
                          .matrix = composeMatrices(look.steps),
                          .isGrainy = look.id == QStringLiteral("film_grain")};
    return filters;
}

} // namespace

// Made at the first call, which C++ guards against several threads at once. The reference stays
// valid from then on, as the list is not changed again.
const QList<Filter> &builtInFilters() {
    static const QList<Filter> filters = makeFilters();
    return filters;
}

// Row after row, the layout that matrixFromJson() takes back.
QJsonArray toJson(const ColorMatrix &matrix) {
    QJsonArray rows;
    for (size_t row = 0; row < 4; ++row) {
        QJsonArray values;
        for (size_t column = 0; column < 5; ++column)
            values << matrix[5 * row + column];
        rows << values;
    }
    return rows;
}

std::optional<ColorMatrix> matrixFromJson(const QJsonValue &stored) {
    const QJsonArray rows = stored.toArray();
    // toArray() gives an empty array for a value of another type, so that this catches those too.
    if (rows.size() != 4) return {};
    ColorMatrix matrix;
    // i counts through the rows: 7 is row 1, column 2.
    for (int i = 0; i < 20; ++i) {
        const QJsonArray row = rows[i / 5].toArray();
        // One short row or one value that is no number refuses the whole matrix, whereas
        // readMatrixFile() fills short rows with zeros.
        if (row.size() != 5 || !row[i % 5].isDouble()) return {};
        matrix[size_t(i)] = row[i % 5].toDouble();
    }
    return matrix;
}
