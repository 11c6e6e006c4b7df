#include "shell/route_table.h"

#include <QDebug>

RouteTable::RouteTable()
    : routes_{
          {Navigator::startPage, {"nav_dashboard", "工作台"}},
          {"/capture", {"page_camera_test", "相机测试"}},
          {"/compose", {"compose_title", "合成预览", Guests}},
          {"/events", {"nav_events", "活动"}},
          {"/session-flow", {"nav_camera", "拍摄", Guests}},
          {"/template-select", {"page_template_select", "选择模板", Guests}},
          {"/settings", {"nav_settings", "设置"}},
          {"/print-queue", {"nav_print", "打印中心"}},
          {"/beauty-filter", {"nav_beauty", "美颜与滤镜"}},
          // To come: no room has set their pages yet.
          {"/hardware-test", {"page_hardware_test", "闭环测试"}},
          {"/print-result", {"page_print_result", "打印结果", Guests}},
          {"/template-library", {"nav_templates", "模板库"}},
          {"/cloud-templates", {"nav_cloud_templates", "云模板"}},
          {"/gallery", {"nav_gallery", "相册"}},
          {"/cloud-album", {"nav_cloud_album", "云相册"}},
          {"/device-center", {"nav_devices", "设备"}},
          {"/screensaver", {"nav_screensaver", "屏保与欢迎页"}},
          {"/screen-layout", {"layout_title", "屏幕布局"}},
          {"/account-center", {"account_center", "账户中心"}},
          {"/support", {"nav_support", "反馈与日志"}},
          {"/session-history", {"nav_history", "拍摄记录"}},
          {"/enhance", {"enhance_title", "滤镜"}},
          {"/template-full-editor", {"home_edit_template", "模板编辑器", FullWindow}},
          {"/template-editor", {"home_edit_template", "模板编辑器", FullWindow}}, // the same for one template
          {"/app-log", {"settings_logs", "运行日志"}},
          {"/schedule", {"nav_schedule", "档期管理"}},
          {"/business-overview", {"nav_business", "经营概览"}},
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
