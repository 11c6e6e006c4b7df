#pragma once

#include "core/page_handle.h"

// The page on top, for the test of its model. Opening another one covers it.
struct ShownPage {
    AppModeHolder mode;
    Navigator navigator{mode};
    PageHandle handle;

    ShownPage() : handle(navigator, open()) {}

private:
    const Navigator::Page &open() {
        navigator.setRoutes({"/page", "/other"});
        navigator.openRoute("/page");
        return navigator.pages().last();
    }
};
