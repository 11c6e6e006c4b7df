/*
 * Builds the album index of one large event from a single picture: it is copied once into the
 * folder and hard-linked under a name per photo, so a thousand files take the space of one.
 */
#pragma once

#include "cloud/album/album_site.h"

#include <QFile>
#include <filesystem>

// An event with 125 sessions of 8 photos each, all of them the same picture.
inline AlbumIndex thousandPhotos(const QString &folder, const QString &picture) {
    const QString first = folder + "/picture.jpg";
    QFile::copy(picture, first);
    AlbumFolder event{folder,
                      QDateTime::currentDateTime(),
                      {"evt-1", "小明 & <小红> 的婚礼 · 二〇二六年五月一日 · 西湖国宾馆紫薇厅"},
                      {},
                      {}};
    for (int session = 0; session < 125; ++session) {
        // Sessions start 120 seconds apart, from 12:00 for session 0 to 16:08 for session 124.
        const BatchId batch = batchIdOf(QDateTime({2026, 5, 1}, {12, 0}).addSecs(session * 120));
        for (int index = 1; index <= 8; ++index) {
            const QString photo = folder + "/" + nameWithoutNumber(batch, PhotoKind::Composed, index, {}, ".jpg");
            // Throws if the name already exists, so each call needs a fresh folder.
            std::filesystem::create_hard_link(first.toStdString(), photo.toStdString());
            event.photos << FoundPhoto{photo, PhotoKind::Composed};
        }
    }
    return AlbumIndex({event});
}
