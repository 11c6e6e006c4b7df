import QtQuick
import Kiosk.Ui
import Kiosk.Beauty

// The whole photo in the whole window, with its look as it will be printed.
Dialog {
    id: dialog

    required property PagePreview preview

    property bool showsOriginal: true
    property bool showsResult: true // beside each other if it shows both

    function show(original: bool, result: bool) {
        if (!preview.original)
            return;
        showsOriginal = original;
        showsResult = result;
        open();
        preview.makeLarge(result);
    }

    widest: Infinity
    width: parent ? parent.width / scale : 0
    height: parent ? parent.height / scale : 0
    padding: 0
    dark: true
    onClosed: preview.dropLarge()

    background: Rectangle {
        color: "black"
    }
    contentItem: Item {
        ZoomablePicture {
            objectName: "largeOriginal"
            width: dialog.showsResult ? parent.width / 2 - 1 : parent.width
            height: parent.height
            visible: dialog.showsOriginal
            picture: dialog.preview.largeOriginal ?? dialog.preview.original
            label: Texts.get("compare_original")
        }
        ZoomablePicture {
            objectName: "largeResult"
            x: dialog.showsOriginal ? parent.width / 2 + 1 : 0
            width: parent.width - x
            height: parent.height
            visible: dialog.showsResult
            picture: dialog.preview.large ?? dialog.preview.result
            label: Texts.get("compare_result")
        }
        Rectangle {
            x: 16
            y: parent.height - height - 16
            visible: dialog.preview.largeState !== ""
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
                text: dialog.preview.largeState ? Texts.get(dialog.preview.largeState) : ""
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
