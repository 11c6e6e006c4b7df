import QtQuick
import QtQuick.Layouts

// A card with a heading; `trailing` is a control at the right of it.
Rectangle {
    id: card

    property string title
    property string subtitle
    property string icon
    property Component trailing
    default property alias content: column.data

    width: parent?.width ?? 0
    Layout.fillWidth: true
    implicitWidth: column.implicitWidth + 40
    implicitHeight: column.implicitHeight + 40
    radius: Theme.cardRadius
    color: Theme.surface
    border.color: Theme.outline

    ColumnLayout {
        id: column

        anchors.fill: parent
        anchors.margins: 20
        spacing: 16

        RowLayout {
            spacing: 12

            Icon {
                visible: card.icon !== ""
                name: card.icon
                size: 22
                color: Theme.brand
            }
            ColumnLayout {
                spacing: 2

                AppText {
                    Layout.fillWidth: true
                    role: AppText.Section
                    text: card.title
                    elide: Text.ElideRight
                }
                AppText {
                    Layout.fillWidth: true
                    visible: text !== ""
                    role: AppText.Small
                    text: card.subtitle
                    elide: Text.ElideRight
                }
            }
            Loader {
                sourceComponent: card.trailing
            }
        }
    }
}
