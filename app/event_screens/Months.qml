pragma Singleton
import QtQuick
import Kiosk.Ui

// Months as the page's language writes them.
QtObject {
    readonly property var names: Texts.get("schedule_month_names").split(" ")

    // `key` is the form. A Chinese one has the 月 behind the number itself.
    function text(key: string, year: int, month: int, day: int): string {
        return Texts.get(key, {
            year: year,
            month: names[month - 1].replace("月", ""),
            day: day
        });
    }
}
