import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T

// A group of controls that can be folded away. `count` tells how many of them are changed.
Rectangle {
    id: section

    property string icon
    property string title
    property string subtitle
    property int count: 0
    property bool resettable: false
    property bool expanded: false
    default property alias content: body.data

    signal resetAsked
    signal toggled(bool expanded)

    width: parent?.width ?? 0
    Layout.fillWidth: true
    implicitWidth: 320
    implicitHeight: column.implicitHeight
    color: Theme.surface
    clip: true

    ColumnLayout {
        id: column

        width: parent.width
        spacing: 0

        T.AbstractButton {
            id: header

            objectName: section.objectName + "Header"
            Layout.fillWidth: true
            implicitHeight: 48
            horizontalPadding: 14
            text: section.title
            onClicked: {
                section.expanded = !section.expanded;
                section.toggled(section.expanded);
            }

            background: Rectangle {
                color: header.down ? Theme.page : "transparent"
                border.width: header.visualFocus ? 2 : 0
                border.color: Theme.brandDark
            }
            contentItem: RowLayout {
                spacing: 10

                Icon {
                    name: section.icon
                    size: 18
                    color: Theme.textSecondary
                }
                AppText {
                    role: AppText.Secondary
                    text: section.title
                    font.weight: Font.DemiBold
                    color: Theme.text
                }
                TagBadge {
                    visible: section.count > 0
                    text: section.count
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Small
                    text: section.subtitle
                    elide: Text.ElideRight
                }
                AppButton {
                    objectName: section.objectName + "Reset"
                    visible: section.count > 0 && section.resettable
                    kind: AppButton.Plain
                    text: Texts.get("action_reset")
                    onClicked: section.resetAsked()
                }
                Icon {
                    name: section.expanded ? "chevron-up" : "chevron-down"
                    color: Theme.textSecondary
                }
            }
        }
        ColumnLayout {
            id: body

            Layout.fillWidth: true
            Layout.leftMargin: 14
            Layout.rightMargin: 14
            Layout.bottomMargin: 12
            visible: section.expanded
        }
        Rectangle {
            Layout.fillWidth: true
            implicitHeight: 1
            color: Theme.outline
        }
    }
}
