import QtQuick
import Kiosk.GuestScreens
import Kiosk.Ui

// The scenes that ship with the booth, each as guests would see it.
SectionCard {
    id: card

    required property ScreensaverModel model

    icon: "auto-fix"
    title: Texts.get("screensaver_themes")
    subtitle: Texts.get("screensaver_themes_hint")

    Grid {
        id: grid

        readonly property real cell: (card.width - 40 - (columns - 1) * spacing) / columns

        columns: card.width >= 900 ? 3 : 2
        spacing: 12

        Repeater {
            model: card.model.themes

            delegate: Column {
                id: theme

                required property var modelData

                width: grid.cell
                spacing: 8

                Rectangle {
                    width: parent.width
                    height: width * 9 / 16
                    radius: Theme.radius
                    color: Theme.track

                    Icon {
                        anchors.centerIn: parent
                        visible: preview.status === Image.Error
                        name: "image-broken"
                        size: 32
                        color: Theme.textMuted
                    }
                    Image {
                        id: preview

                        anchors.fill: parent
                        source: theme.modelData.preview
                        sourceSize.width: 480
                        fillMode: Image.PreserveAspectCrop
                        asynchronous: true
                    }
                }
                Item {
                    width: parent.width
                    height: 42

                    AppText {
                        anchors.verticalCenter: parent.verticalCenter
                        width: apply.x - 8
                        role: AppText.Label
                        text: Texts.get("screensaver_theme_" + theme.modelData.id)
                        elide: Text.ElideRight
                    }
                    AppButton {
                        id: apply

                        objectName: "apply-" + theme.modelData.id
                        anchors.right: parent.right
                        minimumWidth: 72
                        kind: theme.modelData.isApplied ? AppButton.Filled : AppButton.Outlined
                        icon.name: theme.modelData.isApplied ? "check" : ""
                        text: Texts.get("screensaver_apply")
                        onClicked: card.model.apply(theme.modelData.id)
                    }
                }
            }
        }
    }
    AppText {
        width: card.width - 40
        role: AppText.Small
        text: Texts.get("screensaver_themes_remark")
        wrapMode: Text.Wrap
    }
}
