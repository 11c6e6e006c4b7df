import QtQuick
import Kiosk.Ui
import Kiosk.Beauty

// The whole photo in the whole window, with its look as it will be printed.
Dialog {
    id: dialog

    required property LargePhoto photo
    required property PagePreview preview // until the large one is there

    property bool showsOriginal: true
    property bool showsResult: true // beside each other if it shows both

    function show(original: bool, result: bool) {
        if (!preview.original)
            return;
        showsOriginal = original;
        showsResult = result;
        open();
        photo.make(result);
    }

    widest: Infinity
    width: parent ? parent.width / scale : 0
    height: parent ? parent.height / scale : 0
    padding: 0
    dark: true
    onClosed: photo.drop()

    background: Rectangle {
        color: "black"
    }
    contentItem: Item {
        ZoomablePicture {
            objectName: "largeOriginal"
            width: dialog.showsResult ? parent.width / 2 - 1 : parent.width
            height: parent.height
            visible: dialog.showsOriginal
            picture: dialog.photo.original ?? dialog.preview.original
            label: Texts.get("compare_original")
        }
        ZoomablePicture {
            objectName: "largeResult"
            x: dialog.showsOriginal ? parent.width / 2 + 1 : 0
            width: parent.width - x
            height: parent.height
            visible: dialog.showsResult
            picture: dialog.photo.result ?? dialog.preview.result
            label: Texts.get("compare_result")
        }
        Rectangle {
            x: 16
            y: parent.height - height - 16
            visible: dialog.photo.state !== ""
            width: Math.min(state.implicitWidth, parent.width / 2) + 24
            height: state.implicitHeight + 16
            radius: 8
            color: Theme.guestBar

            AppText {
                id: state

                objectName: "largeState"
                anchors.centerIn: parent
                width: parent.width - 24
                role: AppText.Small
                text: dialog.photo.state ? Texts.get(dialog.photo.state) : ""
                color: Theme.guestText
                elide: Text.ElideRight
            }
        }
        IconButton {
            objectName: "closeLarge"
            x: parent.width - width - 16
            y: 16
            implicitWidth: 56
            implicitHeight: 56
            icon.name: "close"
            text: Texts.get("action_close")
            color: Theme.guestText
            onClicked: dialog.close()

            background: Rectangle {
                radius: width / 2
                color: Theme.guestBar
            }
        }
    }
}
