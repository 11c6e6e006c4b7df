#pragma once

#include "beauty/photo_look.h"
#include "photos/photo_numbering.h"
#include "session/session_folder.h"
#include "session/session_shot.h"
#include "templates/print_composer.h"

#include <vector>

// Makes the print of a guest session. It begins while the guest still looks at the last shot, so that the print is
// there when the guest asks for it.
class PreComposition {
public:
    PreComposition(PrintComposer &composer, SessionFolder &folder, PhotoNumbering &numbering)
        : composer_(composer), folder_(folder), numbering_(numbering) {}

    using Shots = std::vector<SessionShotPtr>;

    // While the guest is still shooting: makes ready what the template needs. Never fails.
    QCoro::Task<> prepare(Template design) { return composer_.prepare(design); }

    // The photos as they go into the print. Waits for the retouched ones for a while.
    static QCoro::Task<QList<QByteArray>> retouched(Shots shots);

    // Begins ahead. A later start or drop() makes the earlier result worthless.
    void start(const Template &design, const Shots &shots, const PhotoLook &look);
    void drop() { ahead_.reset(); }
    QCoro::Task<> settled() const; // what was begun ahead is made, or has failed

    // What was begun ahead for the same print, or a new composition when there is none, it failed, takes too long or
    // has a photo whose retouched one came later. Waits for the retouched photos for a while. Throws with a message for
    // the operator. `group` is the session's, which may be over by then.
    QCoro::Task<QByteArray> take(Template design, Shots shots, PhotoLook look, PhotoGroup group);

private:
    struct Composed {
        QList<QByteArray> photos;
        QByteArray print;
    };
    struct Ahead {
        Template design;
        Shots shots; // who asks may be the guest before
        PhotoLook look;
        async::Shared<Composed> composed;
    };

    QCoro::Task<Composed> composeAhead(Template design, Shots shots, PhotoLook look);
    QCoro::Task<Composed> compose(Template design, Shots shots, PhotoLook look, PhotoGroup group);
    QCoro::Task<std::optional<PhotoNumber>> number(PhotoGroup group);

    PrintComposer &composer_;
    SessionFolder &folder_;
    PhotoNumbering &numbering_;
    std::optional<Ahead> ahead_;
};
