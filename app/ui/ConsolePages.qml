pragma Singleton
import QtQuick

// The pages of the operator's menu in its order: the route, the icon, and the name's key.
QtObject {
    readonly property var all: [
        ["/dashboard", "view-dashboard", "nav_dashboard"],
        ["/events", "calendar-text", "nav_events"],
        ["/schedule", "calendar", "nav_schedule"],
        ["/business-overview", "chart-bar", "nav_business"],
        ["/template-library", "view-quilt", "nav_templates"],
        ["/cloud-templates", "cloud-download", "nav_cloud_templates"],
        ["/print-queue", "printer", "nav_print"],
        ["/gallery", "image-multiple", "nav_gallery"],
        ["/cloud-album", "cloud", "nav_cloud_album"],
        ["/session-history", "history", "nav_history"],
        ["/device-center", "cellphone-link", "nav_devices"],
        ["/screensaver", "image-album", "nav_screensaver"],
        ["/beauty-filter", "face", "nav_beauty"],
        ["/settings", "settings", "nav_settings"],
        ["/support", "headset", "nav_support"]
    ]

    function named(routes: var): var {
        return routes.map(route => all.find(page => page[0] === route));
    }
}
