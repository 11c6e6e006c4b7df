import QtQuick
import QtQuick.Layouts
import Kiosk.PrintScreens
import Kiosk.Ui
import Kiosk.Gallery

// The prints of an import, before they are kept: each can be looked at, and its photos moved in their places.
Dialog {
    id: dialog

    required property ImportPreviewModel model

    readonly property bool adjustable: model.composed && model.places.length > 0
    readonly property bool settled: !model.busy && model.problem === ""

    function confirm(copies: int) {
        model.import(copies);
    }

    widest: Math.max(640, Math.min(1100, room.width * 0.72))
    height: Math.min(room.height, Math.max(520, Math.min(980, room.height * 0.95)))
    padding: 20
    closePolicy: Dialog.CloseOnEscape

    contentItem: ColumnLayout {
        spacing: 12

        Connections {
            target: dialog.model

            function onStarted() {
                dialog.close();
            }
        }
        PrinterPicker {
            model: dialog.model.printerPicker
        }
        Loader {
            visible: false // no place in the layout
            active: dialog.model.effect !== null
            sourceComponent: AiEffectDialog {
                model: dialog.model.effect
                visible: true
                onClosed: dialog.model.closeEffect()
            }
        }
        RowLayout {
            spacing: 10

            AppText {
                role: AppText.Heading
                text: Texts.get("import_preview")
            }
            TagBadge {
                visible: dialog.model.count > 1
                text: Texts.get("import_sheets", {
                    count: dialog.model.count
                })
            }
            AppText {
                Layout.fillWidth: true
                horizontalAlignment: Text.AlignRight
                role: AppText.Secondary
                text: (dialog.model.composed ? Texts.get("import_" + dialog.model.kind) + " · " : "") + dialog.model.subject
                elide: Text.ElideMiddle
            }
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: Texts.get(dialog.adjustable ? "import_adjust_hint" : "import_preview_hint")
            wrapMode: Text.Wrap
        }
        ImportOptions {
            Layout.fillWidth: true
            model: dialog.model
        }
        Rectangle {
            Layout.fillWidth: true
            Layout.fillHeight: true
            radius: 14
            color: Theme.track
            clip: true

            ListView {
                id: pages

                readonly property bool turnable: dialog.model.problem === "" && ((currentItem as ImportSheetView)?.ready ?? false)

                anchors.fill: parent
                anchors.margins: 12
                orientation: ListView.Horizontal
                snapMode: ListView.SnapOneItem
                highlightRangeMode: ListView.StrictlyEnforceRange
                highlightMoveDuration: 220
                interactive: !dialog.adjustable
                clip: true
                model: dialog.model
                onCurrentIndexChanged: if (currentIndex >= 0)
                    dialog.model.current = currentIndex
                delegate: ImportSheetView {
                    width: Math.max(1, pages.width) // else all lie at one place, and the last is the current one
                    height: pages.height
                    model: dialog.model
                    adjustable: dialog.adjustable
                }
            }
        }
        RowLayout {
            Layout.alignment: Qt.AlignHCenter
            visible: dialog.model.count > 1
            spacing: 12

            IconButton {
                objectName: "previousSheet"
                enabled: pages.turnable && pages.currentIndex > 0
                icon.name: "chevron-left"
                text: Texts.get("import_previous")
                onClicked: pages.decrementCurrentIndex()
            }
            AppText {
                objectName: "sheetPlace"
                role: AppText.Label
                text: (pages.currentIndex + 1) + " / " + dialog.model.count
            }
            IconButton {
                objectName: "nextSheet"
                enabled: pages.turnable && pages.currentIndex < dialog.model.count - 1
                icon.name: "chevron-right"
                text: Texts.get("import_next")
                onClicked: pages.incrementCurrentIndex()
            }
        }
        WrappingRow {
            spacing: 8

            AppText {
                height: 44
                verticalAlignment: Text.AlignVCenter
                role: AppText.Secondary
                text: Texts.get("import_copies")
            }
            IconButton {
                objectName: "importFewer"
                enabled: copies.value > 1
                icon.name: "minus"
                text: Texts.get("gallery_fewer")
                onClicked: copies.text = copies.value - 1
            }
            InputField {
                id: copies

                readonly property int value: Math.max(1, Math.min(99, parseInt(text) || 1))

                objectName: "importCopies"
                width: 64
                text: "1"
                maximumLength: 2
                inputMethodHints: Qt.ImhDigitsOnly
                input.horizontalAlignment: TextInput.AlignHCenter
            }
            IconButton {
                objectName: "importMore"
                enabled: copies.value < 99
                icon.name: "plus"
                text: Texts.get("gallery_more")
                onClicked: copies.text = copies.value + 1
            }
            AppButton {
                objectName: "importStyle"
                kind: AppButton.Outlined
                enabled: dialog.settled
                icon.name: "auto-fix"
                text: Texts.get("compose_ai")
                onClicked: dialog.model.style()
            }
            AppButton {
                objectName: "resetPlaces"
                visible: dialog.adjustable
                opacity: dialog.model.moved ? 1 : 0 // in its place from the start: nothing moves under a finger
                enabled: dialog.model.moved
                kind: AppButton.Plain
                text: Texts.get("import_reset_places")
                onClicked: dialog.model.resetPlaces()
            }
            AppButton {
                objectName: "cancelImport"
                kind: AppButton.Plain
                text: Texts.get("action_cancel")
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "importOnly"
                kind: AppButton.Outlined
                enabled: dialog.settled
                text: Texts.get("import_only")
                onClicked: dialog.confirm(0)
            }
            AppButton {
                objectName: "importAndPrint"
                enabled: dialog.settled
                icon.name: "printer"
                text: Texts.get("import_and_print")
                onClicked: dialog.confirm(copies.value)
            }
        }
    }
}
