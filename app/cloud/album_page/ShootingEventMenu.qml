import QtQuick
import Kiosk.Ui

// The codes of an event. It stays with the one for which it was opened, whatever its row shows by then.
IconButton {
    id: menu

    required property var event // a SharedEvent
    property var asked

    signal codeAsked(var event)
    signal blessingsAsked(var event)

    component Choice: AppButton {
        width: 240
        height: 48
        kind: AppButton.Plain
    }

    highlighted: choices.item?.visible ?? false
    icon.name: "dots-vertical"
    text: Texts.get("album_event_more")
    onClicked: {
        asked = event;
        (choices.make() as MenuPopup).open();
    }

    DialogOnDemand { // a list has many events, and few of them are asked
        id: choices

        sourceComponent: MenuPopup {
            id: popup

            parent: menu
            x: menu.width - width
            y: menu.height
            width: 248
            height: column.implicitHeight + 8
            focus: true

            contentItem: Column {
                id: column

                Choice {
                    objectName: "albumEventCode"
                    icon.name: "qrcode"
                    text: Texts.get("album_event_code")
                    onClicked: {
                        popup.close();
                        menu.codeAsked(menu.asked);
                    }
                }
                Choice {
                    objectName: "albumEventBlessings"
                    icon.name: "filmstrip"
                    text: Texts.get("blessing_open_code")
                    onClicked: {
                        popup.close();
                        menu.blessingsAsked(menu.asked);
                    }
                }
            }
        }
    }
}
