#include "beauty/photo_look.h"

bool PhotoLook::changesPhotos() const {
    return hasBeauty(retouch) || differsFromIdentity(matrix) || grain > 0.01 || hasTable();
}
