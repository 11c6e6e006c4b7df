#pragma once

#include "session/session_flow.h"

// Blocking. Empty if fewer than two of the photos can be read.
QByteArray gifOf(const QList<QByteArray> &photos);

// When a guest has all photos of a set, they become a little film in the album. It waits until the print is made, and
// nobody waits for it. Photos that are taken again give a new one.
class SessionGif : public QObject {
public:
    SessionGif(SessionFlow &flow, SessionFolder &folder, PreComposition &composition, PhotoArchive &archive);

private:
    using Shots = PreComposition::Shots;
    QCoro::Task<> make(SessionFolder::Place place, Shots shots);

    SessionFolder &folder_;
    PreComposition &composition_;
    PhotoArchive &archive_;
    std::weak_ptr<SessionFolder::Place::element_type> latest_; // whose photos they are
    int sets_ = 0;
};
