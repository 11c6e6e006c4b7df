import QtQuick
import QtQuick.Templates as T

// One choice of several that don't fit side by side.
T.ComboBox {
    id: control

    property var icons: [] // beside the entries, if there are any
    property int heading: -1 // an entry that only names those below it

    implicitWidth: 220
    implicitHeight: 42
    leftPadding: 12
    rightPadding: 36
    opacity: enabled ? 1 : 0.5

    contentItem: Text {
        text: control.displayText
        textFormat: Text.PlainText
        font.pixelSize: 14
        color: Theme.text
        verticalAlignment: Text.AlignVCenter
        elide: Text.ElideRight
    }
    indicator: Icon {
        x: control.width - width - 10
        height: control.height
        name: "chevron-down"
        color: Theme.textSecondary
    }
    background: Rectangle {
        radius: 10
        color: Theme.surface
        border.width: control.visualFocus || control.popup.visible ? 1.2 : 1
        border.color: control.visualFocus || control.popup.visible ? Theme.brand : Theme.outline
    }
    delegate: T.ItemDelegate {
        id: entry

        required property var model
        required property int index

        width: ListView.view ? ListView.view.width : 0
        height: 42
        text: model[control.textRole || "modelData"]
        enabled: index !== control.heading
        highlighted: enabled && control.highlightedIndex === index

        contentItem: Text {
            leftPadding: icon.visible ? 38 : 12
            text: entry.text
            textFormat: Text.PlainText
            font.pixelSize: entry.enabled ? 13 : 11
            color: !entry.enabled ? Theme.textSecondary : control.currentIndex === entry.index ? Theme.brand : Theme.text
            verticalAlignment: Text.AlignVCenter
            elide: Text.ElideRight

            Icon {
                id: icon

                x: 12
                height: parent.height
                visible: name !== ""
                name: control.icons[entry.index] ?? ""
                size: 16
                color: Theme.textSecondary
            }
        }
        background: Rectangle {
            color: entry.highlighted ? Theme.page : "transparent"
        }
    }
    popup: MenuPopup {
        y: control.height + 4
        width: control.width
        height: Math.min(contentItem.implicitHeight + 8, 320)

        contentItem: ListView {
            clip: true
            implicitHeight: contentHeight
            model: control.popup.visible ? control.delegateModel : null
            currentIndex: control.highlightedIndex
            T.ScrollBar.vertical: ScrollHandle {}
        }
    }
}
