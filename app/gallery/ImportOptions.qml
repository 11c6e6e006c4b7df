import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.Gallery

// How the import's prints are made.
Rectangle {
    id: box

    required property ImportPreviewModel model

    implicitHeight: column.implicitHeight + 16
    radius: Theme.radius
    color: Theme.brandTint

    ColumnLayout {
        id: column

        anchors.left: parent.left
        anchors.right: parent.right
        anchors.margins: 12
        anchors.verticalCenter: parent.verticalCenter
        spacing: 4

        WrappingRow {
            AppText {
                visible: box.model.composed
                height: 40
                verticalAlignment: Text.AlignVCenter
                role: AppText.Secondary
                text: Texts.get("import_layer")
            }
            Repeater {
                model: box.model.composed ? ["original", "bottom", "top"] : []
                delegate: GalleryFilterChip {
                    required property string modelData
                    required property int index

                    objectName: "layer-" + modelData
                    text: Texts.get("import_layer_" + modelData)
                    selected: box.model.layer === index
                    onClicked: box.model.layer = index
                }
            }
            CheckOption {
                objectName: "importBeauty"
                text: Texts.get("import_beauty")
                checked: box.model.beauty
                onToggled: box.model.beauty = checked
            }
            Row {
                visible: box.model.busy
                height: 40
                spacing: 8

                BusySpinner {
                    anchors.verticalCenter: parent.verticalCenter
                    size: 16
                }
                AppText {
                    anchors.verticalCenter: parent.verticalCenter
                    visible: box.model.count > 1
                    role: AppText.Secondary
                    text: box.model.ready + " / " + box.model.count
                }
            }
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get(box.model.composed ? "import_layer_hint" : "import_beauty_hint")
            wrapMode: Text.Wrap
        }
        RowLayout {
            visible: box.model.problem !== ""

            AppText {
                objectName: "importProblem"
                Layout.fillWidth: true
                role: AppText.Secondary
                text: box.model.problem
                color: Theme.danger
                wrapMode: Text.Wrap
            }
            AppButton {
                objectName: "retryImport"
                kind: AppButton.Plain
                text: Texts.get("action_retry")
                onClicked: box.model.retry()
            }
        }
    }
}
