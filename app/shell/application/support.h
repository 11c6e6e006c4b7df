#pragma once

#include "shell/application/account.h"
#include "shell/application/beauty.h"

// The page on which the operator writes to the maker's support.
struct SupportRoom {
    SupportRoom(Core &core, AccountRoom &account, BeautyRoom &beauty);
};
