/*
 * Keeps one page for each route name and chooses the first one shown, from the environment or by
 * default.
 */
#include "shell/route_table.h"

#include <QDebug>

void RouteTable::setPage(const QString &route, const Page &page, MakeModel makeModel) {
    // emplace leaves an existing entry alone, so after the throw the first page still stands.
    const bool isFirst = routes_.emplace(route, Route{page, std::move(makeModel)}).second;
    if (!isFirst) throw std::logic_error("two pages for " + route.toStdString());
}

std::set<QString> RouteTable::names() const {
    std::set<QString> names;
    for (const auto &[name, route] : routes_)
        names.insert(name);
    return names;
}

QString RouteTable::initialRoute() const {
    const QString wish = Navigator::nameOf(qEnvironmentVariable("SK_ROUTE"));
    if (routes_.contains(wish)) {
        qInfo().noquote() << QStringLiteral("[启动] initialRoute=%1（来自环境变量 SK_ROUTE）").arg(wish);
        return wish;
    }
    // An empty wish is no mistake and gets no warning; both cases go on to the start page.
    if (!wish.isEmpty()) qWarning().noquote() << "[启动] 没有这个页面，SK_ROUTE 被忽略:" << wish;
    qInfo("[启动] initialRoute=/dashboard（默认欢迎屏）");
    return Navigator::startPage;
}
