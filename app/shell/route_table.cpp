#include "shell/route_table.h"

#include <QDebug>

RouteTable::RouteTable()
    : routes_{
          {"/", {"nav_dashboard"}},
          {"/dashboard", {"nav_dashboard"}},
          {"/hardware-test", {"page_hardware_test"}},
          {"/capture", {"page_camera_test"}},
          {"/compose", {"compose_title", FullWindow}},
          {"/print-result", {"page_print_result", FullWindow}},
          {"/events", {"nav_events"}},
          {"/session-flow", {"nav_camera", FullWindow}},
          {"/template-select", {"page_template_select", FullWindow}},
          {"/template-library", {"nav_templates"}},
          {"/cloud-templates", {"nav_cloud_templates"}},
          {"/gallery", {"nav_gallery"}},
          {"/cloud-album", {"nav_cloud_album"}},
          {"/device-center", {"nav_devices"}},
          {"/screensaver", {"nav_screensaver"}},
          {"/settings", {"nav_settings"}},
          {"/screen-layout", {"layout_title"}},
          {"/account-center", {"account_center"}},
          {"/support", {"nav_support"}},
          {"/session-history", {"nav_history"}},
          {"/print-queue", {"nav_print"}},
          {"/enhance", {"enhance_title"}},
          {"/beauty-filter", {"nav_beauty"}},
          {"/template-full-editor", {"home_edit_template", FullWindow}},
          {"/template-editor", {"home_edit_template", FullWindow}}, // the same for one template
          {"/app-log", {"settings_logs"}},
          {"/schedule", {"nav_schedule"}},
          {"/business-overview", {"nav_business"}},
      } {}

void RouteTable::setPage(const QString &route, const QString &page, MakeModel makeModel) {
    Route &known = routes_.at(route);
    known.page = page;
    known.makeModel = std::move(makeModel);
}

std::set<QString> RouteTable::names() const {
    std::set<QString> names;
    for (const auto &[name, route] : routes_)
        names.insert(name);
    return names;
}

QString RouteTable::initialRoute() const {
    const QString wish = qEnvironmentVariable("SK_ROUTE");
    if (routes_.contains(wish)) {
        qInfo().noquote() << QStringLiteral("[启动] initialRoute=%1（来自环境变量 SK_ROUTE）").arg(wish);
        return wish;
    }
    if (!wish.isEmpty()) qWarning().noquote() << "[启动] 没有这个页面，SK_ROUTE 被忽略:" << wish;
    qInfo("[启动] initialRoute=/dashboard（默认欢迎屏）");
    return "/dashboard";
}
