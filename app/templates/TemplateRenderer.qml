import QtQuick
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.Templates

// A template as its print will be laid out, as large as the place allows.
Item {
    id: renderer

    required property templatePreview preview
    property bool samplePhotos: false
    property bool showPhotoCount: false
    property bool showFavourite: false
    property bool isFavourite: false
    property real radius: 8

    signal favouriteClicked

    implicitWidth: 200
    implicitHeight: 200

    TemplatePicture {
        id: picture

        anchors.fill: parent
        preview: renderer.preview
        samplePhotos: renderer.samplePhotos
        radius: renderer.radius
    }
    Rectangle {
        visible: renderer.showPhotoCount
        x: picture.canvasRect.right - width - 6
        y: picture.canvasRect.top + 6
        width: count.implicitWidth + 12
        height: count.implicitHeight + 6
        radius: 4
        color: "#8C000000"

        Text {
            id: count

            anchors.centerIn: parent
            text: Texts.get("template_shots", {
                count: picture.photoCount
            })
            font.pixelSize: 9
            font.weight: Font.Bold
            color: "white"
        }
    }
    T.AbstractButton {
        objectName: "favouriteStar"
        visible: renderer.showFavourite
        x: picture.canvasRect.left - 4
        y: picture.canvasRect.top - 4
        width: 44 // a finger needs more than it sees
        height: 44
        text: Texts.get("template_favourite")
        onClicked: renderer.favouriteClicked()

        Accessible.role: Accessible.CheckBox
        Accessible.checked: renderer.isFavourite

        Rectangle {
            anchors.centerIn: parent
            width: 24
            height: 24
            radius: 12
            color: "#59000000"
            border.width: parent.visualFocus ? 2 : 0
            border.color: "white"

            Icon {
                anchors.centerIn: parent
                name: renderer.isFavourite ? "star" : "star-outline"
                size: 14
                color: renderer.isFavourite ? "#FFC107" : "#B3FFFFFF"
            }
        }
    }
}
