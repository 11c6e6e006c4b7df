import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// Adds elements to the template, and does what concerns the selected one as a whole.
Rectangle {
    id: bar

    required property TemplateEditorModel model

    readonly property bool hasSelection: model.element.id !== undefined
    readonly property SlotSearch search: model.slotSearch

    function findSlots(): void {
        const place = search.start();
        if (place === "background")
            source.open();
        else if (place === "file")
            slotFile.ask();
    }

    implicitHeight: column.implicitHeight + 20
    color: Theme.surface

    component Add: TopBarButton {
        required property string type

        objectName: "add-" + type
        text: Texts.get("tpl_add_" + type)
        onClicked: bar.model.add(type)
    }

    ColumnLayout {
        id: column

        x: 12
        y: 10
        width: parent.width - 24
        spacing: 8

        WrappingRow {
            spacing: 6

            Add {
                type: "photo"
                icon.name: "image-filter-frames"
            }
            Add {
                type: "text"
                icon.name: "format-text"
            }
            Add {
                type: "rect"
                icon.name: "checkbox-blank-outline"
            }
            Add {
                type: "circle"
                icon.name: "checkbox-blank-circle-outline"
            }
            Add {
                type: "line"
                icon.name: "minus"
            }
            Add {
                type: "icon"
                icon.name: "star-outline"
            }
            TopBarButton {
                objectName: "add-image"
                icon.name: "image"
                text: Texts.get("tpl_add_image")
                onClicked: pictureFile.ask()
            }
            Add {
                type: "qr"
                icon.name: "qrcode"
            }
            TopBarButton {
                objectName: "findSlots"
                icon.name: "crop-free"
                text: bar.search.status !== "" ? Texts.get("tpl_working") : Texts.get("tpl_find_slots")
                enabled: !bar.search.busy
                onClicked: bar.findSlots()
            }
        }
        RowLayout {
            visible: bar.search.status !== ""
            spacing: 8

            BusySpinner {
                size: 14
            }
            AppText {
                role: AppText.Small
                text: bar.search.status === "" ? "" : Texts.get(bar.search.status)
            }
        }
        WrappingRow {
            spacing: 6

            TopBarButton {
                objectName: "duplicateElement"
                enabled: bar.hasSelection
                icon.name: "content-copy"
                text: Texts.get("tpl_duplicate")
                onClicked: bar.model.duplicate()
            }
            TopBarButton {
                objectName: "toFront"
                enabled: bar.hasSelection
                icon.name: "arrange-bring-to-front"
                text: Texts.get("tpl_to_front")
                onClicked: bar.model.moveToEnd(true)
            }
            TopBarButton {
                objectName: "toBack"
                enabled: bar.hasSelection
                icon.name: "arrange-send-to-back"
                text: Texts.get("tpl_to_back")
                onClicked: bar.model.moveToEnd(false)
            }
            TopBarButton {
                objectName: "deleteElement"
                enabled: bar.hasSelection
                danger: true
                icon.name: "delete"
                text: Texts.get("tpl_delete_element")
                onClicked: bar.model.remove()
            }
            TopBarButton {
                objectName: "addPhotoNumber"
                icon.name: "numeric"
                text: Texts.get("tpl_photo_number")
                onClicked: bar.model.addPhotoNumber()
            }
            TopBarButton {
                objectName: "template-print-test"
                enabled: !bar.model.printing.testing
                icon.name: enabled ? "printer" : "timer-sand"
                text: enabled ? Texts.get("tpl_test") : Texts.get("tpl_test_preparing")
                onClicked: bar.model.printing.prepareTest()
            }
        }
    }
    Line {
        anchors.bottom: parent.bottom
    }
    FileChooser {
        id: pictureFile

        title: Texts.get("tpl_add_image")
        endings: ["png", "jpg", "jpeg", "webp"]
        onChosen: paths => bar.model.files.addPicture(paths[0])
    }
    FileChooser {
        id: slotFile

        title: Texts.get("tpl_find_slots")
        endings: ["png", "jpg", "jpeg", "webp"]
        onChosen: paths => bar.search.searchFile(paths[0])
    }
    Dialog {
        id: source

        contentItem: ColumnLayout {
            spacing: 16

            AppText {
                role: AppText.Section
                text: Texts.get("tpl_slot_source")
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Secondary
                text: Texts.get("tpl_slot_source_hint")
                wrapMode: Text.Wrap
            }
            WrappingRow {
                layoutDirection: Qt.RightToLeft

                AppButton {
                    objectName: "searchBackground"
                    text: Texts.get("tpl_slot_background")
                    onClicked: {
                        source.close();
                        bar.search.searchBackground();
                    }
                }
                AppButton {
                    objectName: "searchFile"
                    kind: AppButton.Outlined
                    text: Texts.get("tpl_slot_file")
                    onClicked: {
                        source.close();
                        slotFile.ask();
                    }
                }
                AppButton {
                    kind: AppButton.Plain
                    text: Texts.get("action_cancel")
                    onClicked: source.close()
                }
            }
        }
    }
}
