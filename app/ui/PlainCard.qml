import QtQuick
import QtQuick.Layouts

// A white card around what is put into it, one below the other.
// Pages stack their cards in a Column: nested layouts give up on texts that find their height late.
Rectangle {
    id: card

    default property alias content: column.data
    property alias spacing: column.spacing
    property int padding: 20

    width: parent?.width ?? 0
    Layout.fillWidth: true
    implicitWidth: column.implicitWidth + 2 * padding
    implicitHeight: column.implicitHeight + 2 * padding
    radius: Theme.cardRadius
    color: Theme.surface
    border.color: Theme.outline

    ColumnLayout {
        id: column

        anchors.fill: parent
        anchors.margins: card.padding
        spacing: 12
    }
}
