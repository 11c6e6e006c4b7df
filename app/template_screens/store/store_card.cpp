/*
 * Fills a store card from a cloud entry and what is installed here, with layout, size and date
 * already in the form that is shown.
 */
#include "template_screens/store/store_card.h"

#include "templates/template_json.h"

// The cloud may know layouts that this version doesn't.
static QString shownLayout(const QString &name) {
    const std::optional<TemplateLayout> layout = layoutNamed(name);
    return layout ? layoutLabel(*layout) : name;
}

// The time is made local before it is cut to a day. No installed version becomes -1.
StoreCard::StoreCard(const CloudTemplate &entry, std::optional<int> installedVersion, bool isInstalling)
    : id(entry.id), name(entry.name), layout(shownLayout(entry.layout)), series(entry.series), version(entry.version),
      photos(entry.photoCount), assets(entry.assetCount), size(shownSize(entry.fileSize)),
      date(entry.updatedAt.toLocalTime().toString("yyyy-MM-dd")), installed(installedVersion.value_or(-1)),
      installing(isInstalling) {}

// The unit is chosen before rounding: 1023 gives "1023 B", 1024 gives "1 KB" and 1572864 gives
// "1.5 MB".
QString shownSize(qint64 bytes) {
    constexpr double kilo = 1024, mega = kilo * kilo;
    if (double(bytes) < kilo) return QString::number(bytes) + " B";
    if (double(bytes) < mega) return QString::number(double(bytes) / kilo, 'f', 0) + " KB";
    return QString::number(double(bytes) / mega, 'f', 1) + " MB";
}
