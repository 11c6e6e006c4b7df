import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.TemplateScreens
import Kiosk.Ui

// The openings that were found in a designed picture: the operator corrects them and sees the picture without them.
Dialog {
    id: dialog

    required property SlotEditor model

    signal finished(bool apply)

    widest: 1120
    height: Math.min(Math.max(parent ? parent.height - 32 : 800, 300), 850)
    padding: 20
    closePolicy: Dialog.NoAutoClose
    onClosed: finished(false)

    contentItem: ColumnLayout {
        spacing: 12
        Keys.onEscapePressed: dialog.finished(false)

        RowLayout {
            spacing: 10

            Icon {
                name: "crop"
                color: Theme.brand
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Section
                text: Texts.get("slot_title")
                elide: Text.ElideRight
            }
            IconButton {
                objectName: "closeSlots"
                enabled: !dialog.model.busy
                icon.name: "close"
                text: Texts.get("action_cancel")
                onClicked: dialog.finished(false)
            }
        }
        NoteBox {
            objectName: "slotProblem"
            visible: dialog.model.problem !== ""
            danger: true
            icon: "alert-circle-outline"
            text: dialog.model.problem
        }
        GridLayout {
            readonly property bool wide: dialog.width >= 760

            columns: wide ? 2 : 1
            columnSpacing: 16
            rowSpacing: 12

            ColumnLayout {
                Layout.fillWidth: true
                Layout.fillHeight: true
                Layout.preferredHeight: 3
                spacing: 8

                RowLayout {
                    AppText {
                        Layout.fillWidth: true
                        role: AppText.Secondary
                        text: Texts.get("slot_size", {
                            width: dialog.model.width,
                            height: dialog.model.height
                        })
                    }
                    AppButton {
                        objectName: "showSource"
                        kind: AppButton.Plain
                        enabled: !dialog.model.busy && dialog.model.showsResult
                        text: Texts.get("slot_show_source")
                        onClicked: dialog.model.showsResult = false
                    }
                    AppButton {
                        objectName: "showResult"
                        kind: AppButton.Plain
                        enabled: !dialog.model.busy && dialog.model.hasResult && !dialog.model.showsResult
                        text: Texts.get("slot_show_result")
                        onClicked: dialog.model.showsResult = true
                    }
                }
                MarkingCanvas {
                    objectName: "markingCanvas"
                    Layout.fillWidth: true
                    Layout.fillHeight: true
                    aspect: dialog.model.width / dialog.model.height
                    picture: dialog.model.picture
                    regions: dialog.model.regions
                    selected: dialog.model.selected
                    drawing: dialog.model.drawing
                    editable: !dialog.model.busy && !dialog.model.showsResult
                    checkered: dialog.model.showsResult
                    onDrawn: (from, to) => dialog.model.draw(from, to)
                    onGrabbed: region => dialog.model.grab(region)
                    onDragged: (dx, dy, resizes) => dialog.model.drag(dx, dy, resizes)
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Small
                    text: dialog.model.showsResult ? Texts.get("slot_result_hint") : Texts.get("slot_source_hint")
                    wrapMode: Text.Wrap
                }
            }
            Flickable {
                Layout.preferredWidth: parent.wide ? 320 : -1
                Layout.fillWidth: !parent.wide
                Layout.fillHeight: true
                Layout.preferredHeight: 2
                contentHeight: settings.implicitHeight
                clip: true
                boundsBehavior: Flickable.StopAtBounds
                T.ScrollBar.vertical: ScrollHandle {}

                SlotSettings {
                    id: settings

                    width: parent.width - 14
                    enabled: !dialog.model.busy
                    model: dialog.model
                }
            }
        }
        WrappingRow {
            layoutDirection: Qt.RightToLeft

            AppButton {
                objectName: "applySlots"
                enabled: dialog.model.canApply
                text: dialog.model.cutsOut ? Texts.get("slot_apply") : Texts.get("slot_create_only")
                onClicked: dialog.finished(true)
            }
            AppButton {
                objectName: "previewSlots"
                visible: dialog.model.cutsOut
                kind: dialog.model.canApply ? AppButton.Outlined : AppButton.Filled
                busy: dialog.model.busy
                enabled: dialog.model.regions.length > 0
                text: dialog.model.busy ? Texts.get("slot_previewing") : Texts.get("slot_preview")
                onClicked: dialog.model.cutOut()
            }
            AppButton {
                kind: AppButton.Plain
                enabled: !dialog.model.busy
                text: Texts.get("action_cancel")
                onClicked: dialog.finished(false)
            }
        }
    }
}
