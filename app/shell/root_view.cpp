#include "shell/root_view.h"

void RootView::toggleWindow() {
    async::detach(this, window_.toggleKiosk(), [](const QString &) {});
}
