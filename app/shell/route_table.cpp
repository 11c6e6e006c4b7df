#include "shell/route_table.h"

#include <QDebug>

RouteTable::RouteTable()
    : routes_{
          {Navigator::startPage, {}},
          {"/capture", {"page_camera_test"}},
          {"/compose", {"compose_title", Guests}},
          {"/events", {}},
          {"/session-flow", {"nav_camera", Guests}},
          {"/template-select", {"page_template_select", Guests}},
          {"/settings", {}},
          {"/print-queue", {}},
          {"/beauty-filter", {}},
          {"/beauty", {"beauty_title"}}, // the same for one photo; closes with its settings
          {"/enhance", {"enhance_title"}},
          {"/gallery", {}},
          {"/kiosk-gallery", {"gallery_title", Guests}},
          {"/photo-group", {"group_detail_title", FullWindow}},
          {"/session-history", {}},
          {"/hardware-test", {"page_hardware_test"}},
          {"/print-result", {"page_print_result", Guests}},
          {"/template-library", {}},
          {"/cloud-templates", {}},
          {"/cloud-album", {}},
          {"/device-center", {}},
          {"/screensaver", {}},
          {"/screen-layout", {"layout_title"}},
          {"/account-center", {"account_center"}},
          {"/support", {}},
          {"/ai-template", {"ai_tpl_title", FullWindow}}, // closes with the id of what was made
          {"/template-full-editor", {"home_edit_template", FullWindow}},
          {"/template-editor", {"home_edit_template", FullWindow}}, // the same for one template
          {"/app-log", {"settings_logs"}},
          {"/schedule", {}},
          {"/business-overview", {}},
      } {}

void RouteTable::setPage(const QString &route, const QString &page, MakeModel makeModel) {
    Route &known = routes_.at(route);
    if (!known.page.isEmpty()) throw std::logic_error("two pages for " + route.toStdString());
    known.page = page;
    known.makeModel = std::move(makeModel);
}

std::set<QString> RouteTable::names() const {
    std::set<QString> names;
    for (const auto &[name, route] : routes_)
        names.insert(name);
    return names;
}

QStringList RouteTable::built() const {
    QStringList built;
    for (const auto &[name, route] : routes_)
        if (!route.page.isEmpty()) built << name;
    return built;
}

QString RouteTable::initialRoute() const {
    const QString wish = Navigator::nameOf(qEnvironmentVariable("SK_ROUTE"));
    if (routes_.contains(wish)) {
        qInfo().noquote() << QStringLiteral("[启动] initialRoute=%1（来自环境变量 SK_ROUTE）").arg(wish);
        return wish;
    }
    if (!wish.isEmpty()) qWarning().noquote() << "[启动] 没有这个页面，SK_ROUTE 被忽略:" << wish;
    qInfo("[启动] initialRoute=/dashboard（默认欢迎屏）");
    return Navigator::startPage;
}
