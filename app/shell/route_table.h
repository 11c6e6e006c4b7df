#pragma once

#include "core/page_handle.h"

#include <functional>
#include <map>
#include <memory>
#include <set>

// Every page of the booth by its route name. All routes exist from the start; the rooms say what opens behind theirs.
class RouteTable {
public:
    // The view model of one opened page. It dies with the page, before its handle.
    using MakeModel = std::function<std::unique_ptr<QObject>(PageHandle &page)>;
    enum Frame { Console, FullWindow, Guests }; // beside the side panel, or alone in the window

    struct Route {
        QString title = {}; // its key among the texts; empty for a page of the operator's menu, which names it
        Frame frame = Console;
        QString page = {}; // such as "EventScreens/EventListPage"; empty: not built yet
        MakeModel makeModel = {};
    };

    RouteTable();

    // Once for each route.
    void setPage(const QString &route, const QString &page, MakeModel makeModel);

    const Route &at(const QString &route) const { return routes_.at(route); }
    std::set<QString> names() const;
    QStringList built() const; // those with a page behind them

    // Where the booth opens: SK_ROUTE if it names a page.
    QString initialRoute() const;

private:
    std::map<QString, Route> routes_;
};
