pragma Singleton
import QtQuick
import Kiosk.Ui

// Months as the page's language writes them.
QtObject {
    readonly property var names: Texts.get("schedule_month_names").split(" ")

    // `key` is the form; {name} stands in it where months aren't written in digits.
    function text(key: string, year: int, month: int, day: int): string {
        return Texts.get(key, {
            year: year,
            month: month,
            day: day,
            name: names[month - 1]
        });
    }
}
