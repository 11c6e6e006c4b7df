import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// A numbered step of the form.
ColumnLayout {
    id: section

    required property string number
    required property string title
    required property string hint
    property color hintColour: Theme.textSecondary
    default property alias content: body.data

    spacing: 12

    RowLayout {
        spacing: 10

        Rectangle {
            implicitWidth: 32
            implicitHeight: 32
            radius: Theme.radius
            color: Theme.brandTint

            AppText {
                anchors.centerIn: parent
                role: AppText.Label
                text: section.number
                color: Theme.brandDark
            }
        }
        ColumnLayout {
            spacing: 2

            AppText {
                Layout.fillWidth: true
                role: AppText.Strong
                text: section.title
                elide: Text.ElideRight
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Small
                text: section.hint
                color: section.hintColour
                wrapMode: Text.Wrap
            }
        }
    }
    ColumnLayout {
        id: body

        spacing: 10
    }
}
