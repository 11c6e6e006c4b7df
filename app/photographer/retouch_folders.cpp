/*
 * Refuses settings with which the retouching program's two folders would meet each other or an
 * inbox.
 */
#include "photographer/retouch_folders.h"

#include "base/problem.h"
#include "base/real_path.h"
#include "photos/outside_inbox.h"

namespace {

// Asked both ways, since isWithin() looks in one direction: /a and /a/b overlap, whichever comes
// first.
bool overlap(const QString &one, const QString &other) { return isWithin(one, other) || isWithin(other, one); }

} // namespace

void checkRetouchFolders(const QString &handedOut, const QString &returned, const QString &inbox) {
    if (handedOut.trimmed().isEmpty() || returned.trimmed().isEmpty())
        throw Problem("请先配置第三方修图的导出目录和回片目录");
    const QString out = realPath(handedOut), back = realPath(returned);
    if (overlap(out, back)) throw Problem("导出目录与回片目录必须分开，不能相同或互相包含");
    // Without an inbox, only the two folders are compared here; the check below is made anyway.
    if (!inbox.isEmpty()) {
        const QString photographers = realPath(inbox);
        if (overlap(out, photographers) || overlap(back, photographers))
            throw Problem("第三方修图目录不能放在摄影师收件箱内，也不能包含收件箱");
    }
    for (const QString &folder : {out, back}) // earlier inboxes are watched, too
        checkOutsideInbox(folder);
}
