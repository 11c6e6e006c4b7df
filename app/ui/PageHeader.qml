import QtQuick
import QtQuick.Layouts

// The title block at the top of an operator's page. What is put into it are its chips and buttons: beside the title on
// wide windows, below it on narrow ones.
GridLayout {
    id: header

    property string title
    property string subtitle
    property Component leading
    default property alias actions: actionRow.data

    property real wideFrom: 1050 // a page with few buttons has room for them earlier
    readonly property bool wide: width >= wideFrom

    width: parent?.width ?? 0
    Layout.fillWidth: true
    columns: wide ? 2 : 1
    columnSpacing: 24
    rowSpacing: 16

    RowLayout {
        Layout.fillWidth: true
        Layout.preferredWidth: 1
        spacing: 10

        Loader {
            visible: header.leading !== null
            sourceComponent: header.leading
        }
        ColumnLayout {
            spacing: 6

            AppText {
                Layout.fillWidth: true
                role: AppText.Title
                text: header.title
                elide: Text.ElideRight
            }
            AppText {
                Layout.fillWidth: true
                visible: text !== ""
                role: AppText.Secondary
                text: header.subtitle
                color: Theme.text
                elide: Text.ElideRight
            }
        }
    }
    WrappingRow {
        id: actionRow

        Layout.preferredWidth: 2
        visible: children.length > 0
        layoutDirection: header.wide ? Qt.RightToLeft : Qt.LeftToRight
    }
}
