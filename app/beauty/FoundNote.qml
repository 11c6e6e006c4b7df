import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.Beauty

// What was found in the photo: without faces or bodies their shapes stay as they are.
Rectangle {
    id: note

    required property PagePreview preview
    property bool bodies: false

    readonly property int faces: preview.faces
    readonly property var bodyNotes: preview.bodyNotes
    readonly property color ink: bodies || faces < 0 ? Theme.textSecondary : faces > 0 ? Theme.success : Theme.danger

    Layout.fillWidth: true
    implicitWidth: 300
    implicitHeight: row.implicitHeight + 20
    radius: Theme.radius
    color: bodies || faces < 0 ? Theme.track : faces > 0 ? Theme.successTint : Theme.brandTint

    RowLayout {
        id: row

        anchors.fill: parent
        anchors.margins: 10
        spacing: 8

        Icon {
            Layout.alignment: Qt.AlignTop
            name: note.bodies || note.faces < 0 ? "information-outline" : note.faces > 0 ? "check-circle" : "alert-outline"
            size: 16
            color: note.ink
        }
        AppText {
            objectName: "foundNote"
            Layout.fillWidth: true
            role: AppText.Small
            color: Theme.text
            wrapMode: Text.Wrap
            text: note.bodies ? note.bodyNotes.map(one => Texts.get(one.key, Object.assign({
                    parts: one.parts.map(part => Texts.get(part)).join("、")
                }, one.values))).join("") : note.faces < 0 ? Texts.get("beauty_faces_busy") : note.faces === 0 ? Texts.get("beauty_faces_none") : Texts.get("beauty_faces_found", {
                count: note.faces
            })
        }
    }
}
