#include "shell/route_table.h"

#include <QDebug>

RouteTable::RouteTable()
    : routes_{
          {"/", {"工作台"}},
          {"/dashboard", {"工作台"}},
          {"/hardware-test", {"闭环测试"}},
          {"/capture", {"相机测试"}},
          {"/compose", {"合成预览", FullWindow}},
          {"/print-result", {"打印结果", FullWindow}},
          {"/events", {"活动"}},
          {"/session-flow", {"拍摄", FullWindow}},
          {"/template-select", {"选择模板", FullWindow}},
          {"/template-library", {"模板库"}},
          {"/cloud-templates", {"云模板"}},
          {"/gallery", {"相册"}},
          {"/cloud-album", {"云相册"}},
          {"/device-center", {"设备"}},
          {"/screensaver", {"屏保与欢迎页"}},
          {"/settings", {"设置"}},
          {"/screen-layout", {"屏幕布局"}},
          {"/account-center", {"账户中心"}},
          {"/support", {"反馈与日志"}},
          {"/session-history", {"拍摄记录"}},
          {"/print-queue", {"打印中心"}},
          {"/enhance", {"滤镜"}},
          {"/beauty-filter", {"美颜与滤镜"}},
          {"/template-full-editor", {"模板编辑器", FullWindow}},
          {"/template-editor", {"模板编辑器", FullWindow}}, // the same for one template
          {"/app-log", {"运行日志"}},
          {"/schedule", {"档期管理"}},
          {"/business-overview", {"经营概览"}},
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
