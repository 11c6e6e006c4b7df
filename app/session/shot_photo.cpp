/*
 * Works out the one turn that brings a JPEG upright and, if wanted, mirrors it, then applies it in
 * two ways. For the screen the turn is part of decoding to a smaller picture; for the guest the
 * whole photo is turned as a JPEG. Both ask the same helper for the turn, so the screen and the
 * file agree.
 */
#include "session/shot_photo.h"

#include "base/problem.h"
#include "platform/photo_jpeg/photo_jpeg.h"

namespace {

using photo_jpeg::Turn, photo_jpeg::view_of;

// First upright, then mirrored, as one turn: each is what it is followed by "left becomes right".
Turn mirrored(Turn turn) {
    switch (turn) {
    case Turn::none:
        return Turn::mirror;
    case Turn::mirror:
        return Turn::none;
    case Turn::half:
        return Turn::flip;
    case Turn::flip:
        return Turn::half;
    case Turn::transpose:
        return Turn::right;
    case Turn::right:
        return Turn::transpose;
    case Turn::transverse:
        return Turn::left;
    case Turn::left:
        return Turn::transverse;
    case Turn::by_tag:
        break;
    }
    // Reached by by_tag, which names no fixed turn and so has no mirrored partner here.
    return turn;
}

// A rotation of 90, 180 or 270 replaces the turn that the photo states; other values keep it. With
// 90 and mirror, right becomes transpose.
Turn turnFor(const QByteArray &jpeg, const ShotView &view) {
    Turn turn = photo_jpeg::read_info(view_of(jpeg)).turn;
    if (view.rotation == 90) turn = Turn::right;
    if (view.rotation == 180) turn = Turn::half;
    if (view.rotation == 270) turn = Turn::left;
    return view.mirror ? mirrored(turn) : turn;
}

} // namespace

QImage screenPicture(const QByteArray &jpeg, const ShotView &view, int side) {
    const photo_jpeg::DecodeOptions options{.max_side = side, .turn = turnFor(jpeg, view)};
    // Uses the same options as the decoding below, so that the picture's memory fits what is
    // written into it.
    const photo_jpeg::Size size = decoded_size(photo_jpeg::read_info(view_of(jpeg)), options);
    QImage picture(size.width, size.height, QImage::Format_RGB32);
    if (picture.isNull()) throw Problem("内存不足");
    photo_jpeg::decode_into(view_of(jpeg), options, picture.bits(), picture.bytesPerLine());
    return picture;
}

QByteArray guestPhoto(const QByteArray &jpeg, const ShotView &view) {
    const Turn turn = turnFor(jpeg, view);
    // With nothing to turn, the camera's bytes go out unchanged and lose nothing by another
    // compression.
    if (turn == Turn::none) return jpeg;
    const auto whole = photo_jpeg::turned_lossless(view_of(jpeg), turn);
    const photo_jpeg::Bytes photo = whole ? *whole : photo_jpeg::turned(view_of(jpeg), turn, 98);
    return {reinterpret_cast<const char *>(photo.data()), qsizetype(photo.size())};
}
