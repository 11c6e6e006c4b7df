#include "beauty/photo_look.h"

#include "looks/table_renderer.h"

bool PhotoLook::changesPhotos() const {
    return hasBeauty(retouch) || differsFromIdentity(matrix) || grain > 0.01 || hasTable();
}

// Photos get their grain beside a table only, so that of a filter goes there as well: fine, and at its strongest a
// tenth of the brightness.
std::optional<ColorTable> photoTable(const PhotoLook &look) {
    if (!look.hasTable() && look.grain <= 0.01) return {};
    ColorTable table = look.hasTable() ? *look.table : ColorTable();
    FilmEffects &film = table.filmEffects;
    if (film.grain == 0) film.grainSize = 0.6;
    film.grain = std::clamp(film.grain + 0.06 * look.grain, 0.0, 0.15);
    return table;
}

void applyColours(QImage &picture, const PhotoLook &look) {
    if (!look.hasTable() && differsFromIdentity(look.matrix)) applyColorTable(picture, tableOf(look.matrix));
    if (const auto table = photoTable(look)) applyColorTable(picture, *table);
}
