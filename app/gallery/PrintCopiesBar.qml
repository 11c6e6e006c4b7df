import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.Gallery

// How many copies of the shown photo, and the button that prints them. A tap on the number offers the usual ones.
Row {
    id: bar

    required property PhotoViewerModel model

    spacing: 10

    AppButton {
        objectName: "gallery-fullscreen-print"
        anchors.verticalCenter: parent.verticalCenter
        implicitHeight: 52
        minimumWidth: 150
        font.pixelSize: 16
        enabled: !bar.model.printing
        icon.name: bar.model.printing ? "timer-sand" : "printer"
        text: Texts.get(bar.model.printing ? "gallery_printing" : "gallery_print")
        onClicked: bar.model.print()
    }
    Rectangle {
        anchors.verticalCenter: parent.verticalCenter
        width: 1
        height: 28
        color: Theme.guestHint
    }
    ViewerButton {
        objectName: "fewerCopies"
        enabled: !bar.model.printing && bar.model.copies > 1
        icon.name: "minus"
        text: Texts.get("gallery_fewer")
        onClicked: --bar.model.copies
    }
    T.AbstractButton {
        id: number

        objectName: "chooseCopies"
        width: 56
        height: 48
        enabled: !bar.model.printing
        text: bar.model.copies
        onClicked: picker.opened ? picker.close() : picker.open()

        contentItem: AppText {
            horizontalAlignment: Text.AlignHCenter
            verticalAlignment: Text.AlignVCenter
            role: AppText.Heading
            text: number.text
            color: Theme.guestText
        }
        background: Rectangle {
            radius: Theme.radius
            color: number.down ? Theme.guestBar : "transparent"
            border.width: number.visualFocus ? 2 : 0
            border.color: Theme.gold
        }

        MenuPopup {
            id: picker

            x: (number.width - width) / 2
            y: -height - 12
            padding: 16
            closePolicy: T.Popup.CloseOnEscape | T.Popup.CloseOnPressOutsideParent

            contentItem: Column {
                spacing: 12

                AppText {
                    role: AppText.Label
                    text: Texts.get("gallery_select_copies")
                }
                Row {
                    spacing: 8

                    Repeater {
                        model: [1, 2, 3, 5]
                        delegate: GalleryFilterChip {
                            required property int modelData

                            objectName: "copies-" + modelData
                            width: 56
                            horizontalPadding: 22
                            text: modelData
                            selected: bar.model.copies === modelData
                            onClicked: bar.model.copies = modelData
                        }
                    }
                }
                Row {
                    anchors.horizontalCenter: parent.horizontalCenter

                    IconButton {
                        enabled: bar.model.copies > 1
                        icon.name: "minus"
                        onClicked: --bar.model.copies
                    }
                    AppText {
                        anchors.verticalCenter: parent.verticalCenter
                        width: 90
                        horizontalAlignment: Text.AlignHCenter
                        text: Texts.get("gallery_n_copies", {
                            count: bar.model.copies
                        })
                    }
                    IconButton {
                        enabled: bar.model.copies < bar.model.mostCopies
                        icon.name: "plus"
                        onClicked: ++bar.model.copies
                    }
                }
            }
        }
    }
    ViewerButton {
        objectName: "moreCopies"
        enabled: !bar.model.printing && bar.model.copies < bar.model.mostCopies
        icon.name: "plus"
        text: Texts.get("gallery_more")
        onClicked: ++bar.model.copies
    }
}
