import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.PrintScreens

// A guest holds out a print: the operator types what stands on it and orders more copies.
Dialog {
    id: dialog

    required property QuickReprintModel model

    widest: 728
    onAboutToShow: {
        field.text = "";
        model.query = "";
        model.copies = 1;
        model.open();
        field.input.forceActiveFocus();
    }

    contentItem: ColumnLayout {
        spacing: 12

        RowLayout {
            AppText {
                Layout.fillWidth: true
                role: AppText.Heading
                text: Texts.get("reprint_title")
            }
            IconButton {
                objectName: "closeReprint"
                icon.name: "close"
                text: Texts.get("action_close")
                onClicked: dialog.close()
            }
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: Texts.get("reprint_hint")
            wrapMode: Text.Wrap
        }
        InputField {
            id: field

            objectName: "print-quick-search"
            Layout.fillWidth: true
            placeholder: Texts.get("reprint_search")
            icon: "magnify"
            onEdited: text => dialog.model.query = text
        }
        WrappingRow {
            spacing: 6

            AppText {
                height: 44
                verticalAlignment: Text.AlignVCenter
                role: AppText.Secondary
                text: Texts.get("reprint_copies")
            }
            IconButton {
                objectName: "print-quick-copies-minus"
                enabled: dialog.model.copies > 1
                icon.name: "minus"
                onClicked: --dialog.model.copies
            }
            AppText {
                objectName: "print-quick-copies-value"
                width: 56
                height: 44
                horizontalAlignment: Text.AlignHCenter
                verticalAlignment: Text.AlignVCenter
                role: AppText.Label
                text: Texts.get("reprint_count", {
                    count: dialog.model.copies
                })
            }
            IconButton {
                objectName: "print-quick-copies-plus"
                enabled: dialog.model.copies < 99
                icon.name: "plus"
                onClicked: ++dialog.model.copies
            }
            Repeater {
                model: [1, 2, 3, 4, 6, 10]
                delegate: AppButton {
                    required property int modelData

                    objectName: "print-quick-copies-" + modelData
                    kind: dialog.model.copies === modelData ? AppButton.Filled : AppButton.Outlined
                    minimumWidth: 56
                    horizontalPadding: 8
                    text: Texts.get("reprint_count", {
                        count: modelData
                    })
                    onClicked: dialog.model.copies = modelData
                }
            }
        }
        ListView {
            id: list

            Layout.fillWidth: true
            implicitHeight: Math.max(120, Math.min(400, dialog.room.height * 0.4))
            clip: true
            spacing: 8
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}
            model: dialog.model
            delegate: QuickReprintRow {
                width: list.width - 12
                copies: dialog.model.copies
                onAsked: {
                    dialog.model.reprint(index);
                    dialog.close();
                }
            }

            AppText {
                objectName: "noReprint"
                anchors.centerIn: parent
                visible: list.count === 0
                role: AppText.Secondary
                text: Texts.get("reprint_none")
            }
        }
        AppText {
            visible: dialog.model.hasMore
            role: AppText.Small
            text: Texts.get("reprint_more")
        }
    }
}
