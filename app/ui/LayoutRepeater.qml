import QtQuick

// The Repeater for RowLayout, ColumnLayout and GridLayout. These keep the rows that they had until the window is drawn
// anew, and would look at them once more if something moves or resizes the layout when the rows are gone.
Repeater {
    function forgetRows() {
        parent?.ensurePolished();
    }

    // That comes before the rows are deleted.
    onItemRemoved: Qt.callLater(forgetRows) // qmllint disable
}
