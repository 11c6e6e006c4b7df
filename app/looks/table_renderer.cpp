/*
 * Hands a picture's pixels, a table and its film effects to apply_film_look(), which changes the
 * pixels in place.
 */
#include "looks/table_renderer.h"

#include "platform/film_look/film_look.h"

void applyColorTable(QImage &picture, const ColorTable &table) {
    if (picture.isNull() || !isEffectiveTable(table)) return;
    // The engine gets bare bytes, so their layout must be settled first. A picture of another
    // format comes back to the caller as RGB32.
    if (picture.format() != QImage::Format_RGB32) picture = picture.convertToFormat(QImage::Format_RGB32);
    // These spans only point into the lists, so the table must stay unchanged during the call.
    const auto numbers = [](const QList<float> &list) { return std::span(list.constData(), size_t(list.size())); };
    const FilmEffects &film = table.filmEffects;
    // bits() first gives the picture its own pixels if it shares them, so that other copies of the
    // QImage stay as they were. The length of a line is passed as well, because lines may be
    // padded.
    apply_film_look(picture.bits(), picture.width(), picture.height(), size_t(picture.bytesPerLine()),
                    {.cells = numbers(table.values),
                     .side = table.size,
                     .domain_min = table.domainMin,
                     .domain_max = table.domainMax,
                     .shaper = numbers(table.shaper),
                     .shaper_min = table.shaperMin,
                     .shaper_max = table.shaperMax,
                     .strength = float(table.strength)},
                    FilmLook{.grain_amount = float(film.grain),
                             .grain_size = float(film.grainSize),
                             .glow_strength = float(film.halation),
                             .glow_threshold = float(film.halationThreshold),
                             .glow_color = {float(film.tintRed), float(film.tintGreen), float(film.tintBlue)},
                             .monochrome = film.monochrome,
                             .vignette = float(film.vignette)});
}
