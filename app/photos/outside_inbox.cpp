#include "photos/outside_inbox.h"

#include "base/problem.h"
#include "base/real_path.h"
#include "photos/photo_search.h"

// By its name alone: which inbox is watched changes with the disks and the operator's choice.
void checkOutsideInbox(const QString &folder) {
    if ((realPath(folder) + "/").contains("/" + inboxName + "/"))
        throw Problem("不能使用摄影师收件箱内的文件夹，请选择其他位置", folderTaken);
}
