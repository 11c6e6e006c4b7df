#include "shell/page_stack.h"

#include "shell/qml_item.h"
#include "ui/press.h"

#include <QGuiApplication>
#include <QQuickWindow>
#include <QStyleHints>

// What floats above the pages takes taps beside its dialogs and menus, but a button's hint is in nobody's way.
static bool holdsOnlyHints(const QQuickItem &item, const QList<QQuickItem *> &children) {
    return item.inherits("QQuickOverlay") && std::all_of(children.begin(), children.end(), [](const QQuickItem *child) {
               return !child->isVisible() || (child->parent() && child->parent()->inherits("QQuickToolTip"));
           });
}

// The item that people mean by a tap at this place: also a button that rests, which lets it through to what lies below.
static QQuickItem *itemAt(QQuickItem &item, QPointF place) {
    const bool isInside = item.contains(place);
    if (!item.isVisible() || (item.clip() && !isInside)) return nullptr;
    if (!item.isEnabled()) return isInside && item.property("once").isValid() ? &item : nullptr;
    QList<QQuickItem *> children = item.childItems();
    if (holdsOnlyHints(item, children)) return nullptr;
    std::stable_sort(children.begin(), children.end(), [](auto *one, auto *other) { return one->z() < other->z(); });
    for (auto child = children.rbegin(); child != children.rend(); ++child)
        if (QQuickItem *found = itemAt(**child, item.mapToItem(*child, place))) return found;
    return isInside && item.acceptedMouseButtons() ? &item : nullptr;
}

// Whether a dialog, menu or list was declared in this item, though it stands above all pages. One popup may lie in
// another.
static bool isOf(const QObject *popup, const QQuickItem *owner) {
    while (popup && popup != owner) {
        const auto *const item = qobject_cast<const QQuickItem *>(popup);
        const QObject *const parent = popup->parent();
        const bool isWindow = parent && parent->inherits("QQuickPopup");
        popup = item && item->parentItem() && !isWindow ? item->parentItem() : parent;
    }
    return popup;
}

// One may take others along when it closes.
static QList<QPointer<QObject>> popupsIn(const QQuickItem &overlay) {
    QList<QPointer<QObject>> popups;
    for (const QQuickItem *item : overlay.childItems())
        if (item->parent() && item->parent()->inherits("QQuickPopup")) popups << item->parent();
    return popups;
}

OpenPage::~OpenPage() { delete item_; }

void OpenPage::create(const RouteTable::Route &route, QQuickItem &stack) {
    QQmlEngine &engine = *qmlEngine(&stack);
    try {
        model_ = route.makeModel(handle_);
        item_ = makeItem(engine, route.page.file, {{"model", QVariant::fromValue(model_.get())}}).release();
    } catch (const std::exception &error) {
        qCritical().noquote() << "[Navigator]" << page_.route << error.what();
        const QVariantMap properties{{"route", page_.route}, {"title", route.page.title}};
        item_ = makeItem(engine, "Shell/MissingPage", properties).release();
    }
    item_->setParentItem(&stack);
    item_->setSize(stack.size());
    const QMetaObject &type = *item_->metaObject();
    if (type.indexOfSignal("openRoute(QString,QVariant)") >= 0)
        connect(item_, SIGNAL(openRoute(QString, QVariant)), SLOT(openRoute(QString, QVariant)));
    if (type.indexOfSignal("closePage(QVariant)") >= 0)
        connect(item_, SIGNAL(closePage(QVariant)), SLOT(closePage(QVariant)));
}

void PageStack::show(Navigator &navigator, const RouteTable &routes, const AppModeHolder &mode) {
    navigator_ = &navigator;
    routes_ = &routes;
    mode_ = &mode;
    connect(navigator_, &Navigator::changed, this, &PageStack::update);
    update();
}

void PageStack::update() {
    outdated_ = true;
    if (std::exchange(updating_, true)) return; // a page leads on to another while it opens
    while (std::exchange(outdated_, false))
        showPages(navigator_->pages());
    updating_ = false;
}

void PageStack::showPages(const QList<Navigator::Page> pages) {
    std::vector<std::unique_ptr<OpenPage>> before = std::exchange(open_, {});
    for (const Navigator::Page &page : pages) {
        const auto known =
            std::find_if(before.begin(), before.end(), [&](const auto &open) { return open && open->id() == page.id; });
        if (known != before.end()) {
            open_.push_back(std::move(*known));
        } else {
            auto opened = std::make_unique<OpenPage>(page, *navigator_);
            opened->create(routes_->at(page.route), *this);
            open_.push_back(std::move(opened));
        }
    }
    for (const auto &open : open_)
        open->item()->setVisible(open == open_.back());
    closeDialogs(false);
    if (!open_.empty()) open_.back()->item()->forceActiveFocus();

    // The click that closes a page comes from the page itself, so it must live on for a moment.
    for (auto &closed : before) {
        if (!closed) continue;
        closed->item()->setVisible(false);
        closed.release()->deleteLater();
    }
}

// Dialogs and menus stand over their own page only. What hangs on the window, such as the question before the end, was
// asked for on the page before. Closing is their "no".
void PageStack::closeDialogs(bool coveredOnly) {
    const QQuickItem *const front = open_.empty() ? nullptr : open_.back()->item();
    for (QQuickItem *overlay : window() ? window()->contentItem()->childItems() : QList<QQuickItem *>()) {
        if (!overlay->inherits("QQuickOverlay")) continue;
        connect(overlay, &QQuickItem::childrenChanged, this, &PageStack::countDialogs, Qt::UniqueConnection);
        connect(overlay, &QQuickItem::childrenChanged, this, &PageStack::closeLateDialogs,
                Qt::ConnectionType(Qt::QueuedConnection | Qt::UniqueConnection));
        for (const QPointer<QObject> &popup : popupsIn(*overlay))
            if (popup && !isOf(popup, front) && (!coveredOnly || isOf(popup, this)))
                QMetaObject::invokeMethod(popup, "close");
    }
}

void PageStack::countDialogs() {
    const auto popups = popupsIn(*static_cast<const QQuickItem *>(sender()));
    const auto count = std::count_if(popups.begin(), popups.end(), [](const QPointer<QObject> &popup) {
        return popup->property("modal").toBool(); // menus are none
    });
    if (count > std::exchange(dialogs_, count)) emit dialogOpened();
}

void PageStack::geometryChange(const QRectF &now, const QRectF &before) {
    QQuickItem::geometryChange(now, before);
    for (const auto &open : open_)
        open->item()->setSize(now.size());
}

void PageStack::itemChange(ItemChange change, const ItemChangeData &data) {
    // Not the window's filter: that of the dialogs would come first.
    if (change == ItemSceneChange && data.window) QCoreApplication::instance()->installEventFilter(this);
    QQuickItem::itemChange(change, data);
}

// What a second tap must hit again to count. For the operator that is the page, dialog or menu: there the things may
// change under a double click, as rows do that are made anew. Guests never mean a double click.
const QQuickItem *PageStack::targetAt(QPointF place) const {
    const QQuickItem *item = itemAt(*window()->contentItem(), place);
    if (mode_->isKiosk()) return item;
    for (const QQuickItem *at = item; at; at = at->parentItem())
        if (at->parentItem() == this || (at->parentItem() && at->parentItem()->inherits("QQuickOverlay"))) return at;
    return item;
}

// The control at this place, if a second tap means nothing to it: it says so by a property `once`.
const QQuickItem *PageStack::onceAt(QPointF place) const {
    const QQuickItem *item = itemAt(*window()->contentItem(), place);
    while (item && !item->property("once").isValid())
        item = item->parentItem();
    return item && item->property("once").toBool() ? item : nullptr;
}

static bool isLifted(const QPointerEvent &event) {
    return std::any_of(event.points().begin(), event.points().end(),
                       [](const QEventPoint &point) { return point.state() == QEventPoint::Released; });
}

// Many people tap everything twice. The second tap must neither press what has just appeared under the finger (another
// page, a dialog, the space beside it, the next row of a list) nor order the same thing again, however long they go on.
// `line`: the line of text that Enter finishes.
bool PageStack::isNeedless(QPointF place, quint64 time, bool isSecond, const QQuickItem *line) {
    if (std::exchange(judged_, time) == time) return wasNeedless_; // the same one again, as a double click
    const QQuickItem *const control = onceAt(place);
    const bool isOther = isSecond && targetAt(lastTap_.place) != lastTap_.target;
    const bool isAgain =
        isSecond && ((control && control == onceAt(lastTap_.place)) || (line && line == lastTap_.line));
    wasNeedless_ = isOther || isAgain;
    if (!wasNeedless_)
        lastTap_ = control && !control->isEnabled() ? Tap() : Tap{place, time, targetAt(place), line};
    else if (!isOther)
        lastTap_.time = time;
    return wasNeedless_;
}

bool PageStack::eventFilter(QObject *target, QEvent *event) {
    if (target != window()) return false;
    const auto isNear = [this](QPointF place) { return (place - lastTap_.place).manhattanLength() < 100; };
    const auto isSoon = [this](quint64 time) {
        const int longest = QGuiApplication::styleHints()->mouseDoubleClickInterval() * 3 / 2; // 600 ms
        return time - lastTap_.time < quint64(longest);
    };
    if (const auto place = pressedPlace(*event)) {
        const auto &pointer = static_cast<const QPointerEvent &>(*event);
        const quint64 time = pointer.timestamp();
        // The button under another finger must hear when that is lifted, be it at the same moment.
        return isNeedless(*place, time, isNear(*place) && isSoon(time)) && !isLifted(pointer);
    }
    switch (event->type()) {
    case QEvent::MouseButtonRelease:
    case QEvent::TouchUpdate:
    case QEvent::TouchEnd: // a swipe may move things, and the next one follows soon
        for (const QEventPoint &point : static_cast<const QPointerEvent &>(*event).points())
            if (point.state() == QEventPoint::Released && !isNear(point.position())) lastTap_ = {};
        return false;
    case QEvent::KeyPress: { // space bar and Enter tap what has the focus, wherever that lies
        const auto &key = static_cast<const QKeyEvent &>(*event);
        const bool isEnter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
        const QQuickItem *const focus = window()->activeFocusItem();
        const bool isLine = focus && focus->inherits("QQuickTextInput");
        const bool isButton = focus && focus->inherits("QQuickAbstractButton");
        if (isLine && !isEnter) lastTap_ = {}; // whoever types in between means the next one
        if (!(isEnter && isLine) && !((isEnter || key.key() == Qt::Key_Space) && isButton)) return false;
        return isNeedless(focus->mapToScene(focus->boundingRect().center()), key.timestamp(),
                          isSoon(key.timestamp()) || key.isAutoRepeat(), isLine ? focus : nullptr);
    }
    default:
        return false;
    }
}
