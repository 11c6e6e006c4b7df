import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// A printed photo as large as the window allows; its preview if the photo itself can't be read.
Dialog {
    id: dialog

    property string title
    property url picture
    property url preview

    function show(name: string, photo: url, small: url) {
        title = name;
        picture = photo;
        preview = small;
        open();
    }

    dark: true
    widest: 900
    height: room.height * 0.9

    contentItem: ColumnLayout {
        spacing: 12

        RowLayout {
            AppText {
                Layout.fillWidth: true
                role: AppText.Strong
                color: Theme.guestText
                text: dialog.title
                elide: Text.ElideRight
            }
            IconButton {
                objectName: "closePhoto"
                icon.name: "close"
                color: Theme.guestText
                text: Texts.get("action_close")
                onClicked: dialog.close()
            }
        }
        Item {
            Layout.fillWidth: true
            Layout.fillHeight: true

            Image {
                id: photo

                objectName: status === Image.Ready ? "enlargedPhoto" : ""
                anchors.fill: parent
                asynchronous: true
                autoTransform: true
                fillMode: Image.PreserveAspectFit
                source: dialog.visible ? dialog.picture : ""
                sourceSize.width: 2048
                sourceSize.height: 2048
            }
            Image {
                id: substitute

                anchors.fill: parent
                asynchronous: true
                fillMode: Image.PreserveAspectFit
                source: photo.status === Image.Error || dialog.picture == "" ? dialog.preview : ""
            }
            AppText {
                anchors.centerIn: parent
                width: Math.min(implicitWidth, parent.width)
                visible: photo.status === Image.Error && substitute.status !== Image.Ready
                color: Theme.guestText
                text: Texts.get("photo_unreadable")
                wrapMode: Text.Wrap
            }
        }
    }
}
