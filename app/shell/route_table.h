#pragma once

#include "core/page_handle.h"

#include <functional>
#include <map>
#include <memory>
#include <set>

// Every page of the booth by its route name, as the rooms bring them.
class RouteTable {
public:
    // The view model of one opened page. It dies with the page, before its handle.
    using MakeModel = std::function<std::unique_ptr<QObject>(PageHandle &page)>;
    enum Frame { Console, FullWindow, Guests }; // beside the side panel, or alone in the window

    struct Page {
        QString file;       // such as "EventScreens/EventListPage"
        QString title = {}; // its key among the texts; none for a page of the operator's menu, which names it
        Frame frame = Console;

        Page(const char *file, const QString &title = {}, Frame frame = Console)
            : file(file), title(title), frame(frame) {}
    };
    struct Route {
        Page page;
        MakeModel makeModel;
    };

    // Once for each route.
    void setPage(const QString &route, const Page &page, MakeModel makeModel);

    const Route &at(const QString &route) const { return routes_.at(route); }
    std::set<QString> names() const;
    // Whether guests stand before this page. They do so on their own pages even if the operator opened them.
    bool isForGuests(const QString &route, const AppModeHolder &mode) const {
        return mode.isKiosk() || (!route.isEmpty() && at(route).page.frame == Guests);
    }

    // Where the booth opens: SK_ROUTE if it names a page.
    QString initialRoute() const;

private:
    std::map<QString, Route> routes_;
};
