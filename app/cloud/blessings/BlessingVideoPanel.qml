import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.Ui

// How an event's guests send their blessings: the code for all of them at the right, those for the tables at the left.
Item {
    id: panel

    required property BlessingCodesModel model // null while the event isn't saved

    readonly property bool wide: width >= 760
    readonly property real share: 5 / 11
    readonly property bool loading: model !== null && model.loading
    readonly property bool open: model !== null && model.guestUrl !== ""

    component Counter: ColumnLayout {
        id: counter

        property int value
        property string label

        Layout.fillWidth: true
        Layout.preferredWidth: 1
        spacing: 2

        AppText {
            objectName: counter.objectName
            Layout.fillWidth: true
            role: AppText.Section
            font.pixelSize: 20
            text: counter.value
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: counter.label
            elide: Text.ElideRight
        }
    }
    component Words: AppText { // beside the code
        width: parent?.width ?? 0
        role: AppText.Small
        color: Theme.guestHint
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Text.Wrap
    }
    component Note: NoteBox {
        color: "#FFF7E6"
        border.color: "#FFE0A3"
    }

    function makeCodes(): void {
        model.makeTableCodes(count.text, prefix.text);
    }

    Component.onCompleted: model?.load()

    PageColumn {
        x: 24
        y: panel.wide ? 16 : side.y + side.height + 16
        width: (panel.wide ? panel.share * parent.width : parent.width) - 28
        widest: width - 20
        height: parent.height - y
        clip: true

        AppText {
            role: AppText.Heading
            text: Texts.get("blessing_title")
        }
        AppText {
            width: parent.width
            role: AppText.Secondary
            text: Texts.get("blessing_hint")
            wrapMode: Text.Wrap
        }
        Note {
            objectName: "blessingUnsaved"
            visible: panel.model === null
            text: Texts.get("blessing_save_first")
        }
        Item {
            width: parent.width
            height: 124
            visible: panel.loading

            BusySpinner {
                anchors.centerIn: parent
            }
        }
        PlainCard {
            visible: panel.model !== null && !panel.loading

            RowLayout {
                spacing: 10

                TagBadge {
                    objectName: "blessingState"
                    colour: panel.open ? Theme.success : Theme.danger
                    text: panel.open ? Texts.get("blessing_on") : Texts.get("blessing_off")
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Label
                    text: panel.model?.eventName ?? ""
                    elide: Text.ElideRight
                }
            }
            RowLayout {
                Counter {
                    objectName: "blessingCount"
                    value: panel.model?.videos ?? 0
                    label: Texts.get("blessing_title")
                }
                Counter {
                    objectName: "tableCodeCount"
                    value: panel.model?.tableCodes ?? 0
                    label: Texts.get("blessing_tables")
                }
                Counter {
                    value: panel.model?.usedCodes ?? 0
                    label: Texts.get("blessing_tables_used")
                }
            }
        }
        Note {
            objectName: "blessingProblem"
            visible: !panel.loading && text !== ""
            text: panel.model?.problem ?? ""
        }
        Column {
            width: parent.width
            visible: panel.model !== null && !panel.loading
            spacing: 12

            AppText {
                role: AppText.Caption
                text: Texts.get("blessing_tables_make")
            }
            RowLayout {
                width: parent.width
                spacing: 12
                Keys.onReturnPressed: panel.makeCodes() // and the editor stays open
                Keys.onEnterPressed: panel.makeCodes()

                InputField {
                    id: count

                    objectName: "tableCodeNumber"
                    Layout.fillWidth: true
                    implicitWidth: 100
                    label: Texts.get("blessing_tables_number")
                    text: "20"
                }
                InputField {
                    id: prefix

                    objectName: "tableCodePrefix"
                    Layout.fillWidth: true
                    implicitWidth: 100
                    label: Texts.get("blessing_tables_prefix")
                }
            }
            AppButton {
                objectName: "makeTableCodes"
                width: parent.width
                implicitHeight: 44
                enabled: panel.open && !panel.model.saving
                busy: panel.model?.making ?? false
                icon.name: "qrcode"
                text: busy ? Texts.get("blessing_tables_making") : Texts.get("blessing_tables_do")
                onClicked: panel.makeCodes()
            }
        }
        Column {
            width: parent.width
            visible: panel.model !== null && !panel.loading
            enabled: panel.open
            opacity: enabled ? 1 : 0.45
            spacing: 8

            AppText {
                role: AppText.Caption
                text: Texts.get("blessing_ways")
            }
            SettingsNavRow {
                objectName: "saveTableCodes"
                enabled: panel.open && !panel.model.saving && !panel.model.making
                icon.name: "qrcode"
                text: Texts.get("blessing_tables_save")
                subtitle: panel.model?.saving ? Texts.get("blessing_tables_saving") : Texts.get("blessing_tables_save_hint")
                onClicked: panel.model.saveTableCodes()
            }
            SettingsNavRow {
                objectName: "saveBlessingCode"
                icon.name: "download"
                text: Texts.get("blessing_code_save")
                subtitle: Texts.get("blessing_code_save_hint")
                onClicked: panel.model.saveCode()
            }
            SettingsNavRow {
                objectName: "printTableCodes"
                icon.name: "printer"
                text: Texts.get("blessing_print_page")
                subtitle: Texts.get("blessing_print_page_hint")
                onClicked: panel.model.openPrintPage()
            }
            SettingsNavRow {
                icon.name: "link-variant"
                text: Texts.get("blessing_guest_link")
                subtitle: panel.model?.guestUrl ?? ""
                onClicked: panel.model.copy(subtitle, Texts.get("blessing_guest_link_copied"))
            }
            SettingsNavRow {
                icon.name: "image-multiple"
                text: Texts.get("blessing_wall_link")
                subtitle: panel.model?.wallUrl ?? ""
                onClicked: panel.model.copy(subtitle, Texts.get("blessing_wall_link_copied"))
            }
        }
        AppButton {
            objectName: "refreshBlessings"
            anchors.right: parent.right
            visible: panel.model !== null
            enabled: !panel.loading
            kind: AppButton.Plain
            icon.name: "refresh"
            text: Texts.get("blessing_refresh")
            onClicked: panel.model.retry()
        }
    }
    Rectangle {
        id: side

        anchors.right: parent.right
        anchors.rightMargin: 16
        y: 16
        width: panel.wide ? (1 - panel.share) * parent.width - 32 : parent.width - 32
        height: panel.wide ? parent.height - 32 : 420
        radius: Theme.cardRadius
        color: "#1C1E26"

        Column {
            anchors.centerIn: parent
            visible: !panel.open
            spacing: 12

            Icon {
                anchors.horizontalCenter: parent.horizontalCenter
                name: "qrcode"
                size: 46
                color: "#40FFFFFF"
            }
            AppText {
                role: AppText.Small
                color: Theme.guestHint
                text: panel.model === null ? Texts.get("blessing_code_unsaved") : panel.loading ? Texts.get("blessing_code_making") : Texts.get("blessing_off")
            }
        }
        Column {
            anchors.centerIn: parent
            width: parent.width - 48
            visible: panel.open
            spacing: 10

            Words {
                font.weight: Font.DemiBold
                text: Texts.get("blessing_code")
            }
            QrCodeView {
                objectName: "blessingCode"
                anchors.horizontalCenter: parent.horizontalCenter
                code: panel.model?.code
            }
            Words {
                role: AppText.Label
                color: Theme.guestText
                text: panel.model?.eventName || Texts.get("blessing_event")
            }
            Words {
                text: Texts.get("blessing_code_hint")
            }
            Words {
                text: Texts.get("blessing_code_short", {
                    code: panel.model?.shortCode ?? ""
                })
            }
        }
    }
}
