import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.EventScreens
import Kiosk.Ui

// How photographers' photos are retouched before they are printed, and how far they are.
PhotographerCard {
    id: card

    required property EventEditorModel model

    readonly property string mode: model.draft.retouchMode

    component ModeButton: T.AbstractButton {
        id: button

        readonly property bool selected: card.mode === objectName.split("-")[1]
        readonly property color accent: selected ? Theme.brand : Theme.textSecondary

        Layout.fillWidth: true
        Layout.preferredWidth: 1 // all three the same
        implicitHeight: 44
        horizontalPadding: 6
        onClicked: card.model.draft.retouchMode = objectName.split("-")[1]

        Accessible.role: Accessible.RadioButton
        Accessible.checked: selected

        background: Rectangle {
            radius: Theme.radius
            color: button.selected || button.down ? Theme.brandTint : Theme.page
            border.width: button.selected || button.visualFocus ? 1.5 : 1
            border.color: button.visualFocus ? Theme.brandDark : button.selected ? Theme.brand : Theme.outline
        }
        contentItem: Item {
            Row {
                anchors.centerIn: parent
                spacing: 5

                Icon {
                    id: icon

                    anchors.verticalCenter: parent.verticalCenter
                    name: button.icon.name
                    size: 16
                    color: button.accent
                }
                AppText {
                    width: Math.min(implicitWidth, button.availableWidth - icon.width - parent.spacing)
                    role: AppText.Small
                    font.weight: Font.DemiBold
                    color: button.selected ? Theme.brand : Theme.text
                    text: button.text
                    elide: Text.ElideRight
                }
            }
        }
    }
    component ModeNote: Rectangle {
        id: note

        property string icon
        property string text

        Layout.fillWidth: true
        implicitHeight: row.implicitHeight + 20
        radius: 10
        color: Theme.page

        RowLayout {
            id: row

            anchors.fill: parent
            anchors.margins: 10
            spacing: 8

            Icon {
                Layout.alignment: Qt.AlignTop
                name: note.icon
                size: 16
                color: Theme.textSecondary
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Small
                text: note.text
                wrapMode: Text.Wrap
            }
        }
    }

    icon: "auto-fix"
    title: Texts.get("photographer_retouch")

    AppText {
        objectName: "setupPending"
        Layout.fillWidth: true
        visible: card.model.photographer.isSetupPending
        role: AppText.Small
        color: Theme.brand
        text: Texts.get("photographer_setup_pending")
        wrapMode: Text.Wrap
    }
    Remark {
        visible: text !== ""
        text: card.model.photographer.cloudStatus
    }
    RowLayout {
        spacing: 8

        ModeButton {
            objectName: "retouch-off"
            icon.name: "flash"
            text: Texts.get("photographer_retouch_off")
        }
        ModeButton {
            objectName: "retouch-local"
            icon.name: "star"
            text: Texts.get("photographer_retouch_local")
        }
        ModeButton {
            objectName: "retouch-thirdParty"
            icon.name: "open-in-new"
            text: Texts.get("photographer_retouch_other")
        }
    }
    ModeNote {
        visible: card.mode === "off"
        icon: "flash"
        text: Texts.get("photographer_retouch_off_hint")
    }
    ModeNote {
        visible: card.mode === "local"
        icon: "star"
        text: Texts.get("photographer_retouch_local_hint")
    }
    Loader {
        Layout.fillWidth: true
        active: card.mode === "thirdParty"
        visible: active
        sourceComponent: OutsideRetouchPanel {
            model: card.model
        }
    }
    Remark {
        visible: text !== ""
        text: card.model.photographer.retouchStatus
    }
    Remark {
        objectName: "photographerStatus"
        visible: text !== ""
        text: card.model.photographer.status
    }
    AppButton {
        objectName: "retryPhotos"
        Layout.leftMargin: -12
        kind: AppButton.Plain
        font.pixelSize: 12
        icon.name: "refresh"
        text: Texts.get("photographer_retry")
        onClicked: card.model.photographer.retry()
    }
}
