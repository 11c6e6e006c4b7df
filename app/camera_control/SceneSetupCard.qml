import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// For a new place: measure its light with a test shot, and see something where it is dark.
Rectangle {
    id: card

    required property bool connected
    required property bool busy
    required property bool brightened
    required property bool canBrighten
    required property string status
    property bool panelForm: false // narrow, with its explanation folded away

    readonly property bool usable: connected && !busy

    signal calibrate
    signal brighten(bool on)

    implicitHeight: column.implicitHeight + 28
    radius: 10
    color: Theme.brandTint

    ColumnLayout {
        id: column

        anchors.left: parent.left
        anchors.right: parent.right
        anchors.verticalCenter: parent.verticalCenter
        anchors.margins: 14
        spacing: 8

        AppText {
            visible: !card.panelForm
            role: AppText.Strong
            text: Texts.get("scene_title")
        }
        AppText {
            Layout.fillWidth: true
            visible: !card.panelForm
            role: AppText.Secondary
            text: Texts.get("scene_hint")
            wrapMode: Text.Wrap
        }
        AppButton {
            objectName: "scene-auto-calibrate"
            Layout.fillWidth: card.panelForm
            implicitHeight: 44
            enabled: card.connected && (card.usable || busy)
            busy: card.busy
            icon.name: "auto-fix"
            text: {
                if (card.busy)
                    return Texts.get(card.panelForm ? "scene_working" : "scene_analysing");
                return Texts.get(card.panelForm ? "scene_shoot" : "scene_measure");
            }
            onClicked: card.calibrate()
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get(card.panelForm ? "scene_shoot_hint" : "scene_measure_hint")
            horizontalAlignment: card.panelForm ? Text.AlignHCenter : Text.AlignLeft
            wrapMode: Text.Wrap
        }
        AppText {
            objectName: card.panelForm ? "scene-setup-status" : ""
            Layout.fillWidth: true
            visible: card.panelForm && text !== ""
            role: AppText.Secondary
            text: card.status
            color: Theme.brandDark
            wrapMode: Text.Wrap
        }
        SettingRow {
            label: Texts.get("bright_preview_title")
            subtitle: card.panelForm ? "" : Texts.get(card.canBrighten ? "bright_preview_hint" : "bright_preview_missing")

            SettingsSwitch {
                objectName: "flash-bright-preview"
                enabled: card.usable && card.canBrighten
                value: card.brightened
                onChangeAsked: on => card.brighten(on)
            }
        }
        CollapsibleSection {
            objectName: "camera-quick-help"
            visible: card.panelForm
            color: "transparent"
            icon: "help-circle-outline"
            title: Texts.get("scene_help")

            AppText {
                Layout.fillWidth: true
                role: AppText.Small
                text: Texts.get(card.canBrighten ? "scene_help_text" : "scene_help_dark")
                wrapMode: Text.Wrap
            }
        }
        AppText {
            objectName: card.panelForm ? "" : "scene-setup-status"
            Layout.fillWidth: true
            visible: !card.panelForm && text !== ""
            role: AppText.Secondary
            text: card.status
            color: Theme.brandDark
            wrapMode: Text.Wrap
        }
    }
}
