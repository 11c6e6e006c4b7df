import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.GuestScreens

// All looks, the strength, and what happens with the choice.
PlainCard {
    id: panel

    required property EnhanceModel model

    padding: 24

    Rectangle {
        Layout.fillWidth: true
        implicitHeight: 4
        radius: 2
        color: Theme.brand
    }
    RowLayout {
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: "001"
        }
        TagBadge {
            text: Texts.get("enhance_count", {
                count: panel.model.filters.length
            })
        }
    }
    AppText {
        role: AppText.Heading
        text: Texts.get("enhance_filters")
    }
    Flickable {
        id: list

        Layout.fillWidth: true
        implicitHeight: 330
        contentHeight: tiles.height
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        T.ScrollBar.vertical: ScrollHandle {}

        Flow {
            id: tiles

            width: parent.width - 12
            spacing: 10

            Repeater {
                model: panel.model.filters

                delegate: T.AbstractButton {
                    id: tile

                    required property var modelData
                    readonly property bool selected: modelData.id === panel.model.chosen
                    readonly property color ink: selected ? "white" : Theme.textSecondary

                    objectName: "enhance-" + modelData.id
                    width: 72
                    height: 72
                    padding: 4
                    text: modelData.isCustom ? modelData.name : Texts.get("look_" + modelData.id)
                    onClicked: panel.model.choose(modelData.id)

                    Accessible.role: Accessible.RadioButton
                    Accessible.checked: selected

                    background: Rectangle {
                        radius: Theme.cardRadius
                        color: tile.selected ? Theme.brand : Theme.track
                        border.width: tile.selected || tile.visualFocus ? 2 : 1
                        border.color: tile.selected || tile.visualFocus ? Theme.brandDark : Theme.outline
                    }
                    contentItem: Item {
                        Icon {
                            y: 6
                            width: parent.width
                            name: tile.modelData.icon
                            color: tile.ink
                        }
                        AppText {
                            y: 32
                            width: parent.width
                            role: AppText.Small
                            font.pixelSize: 11
                            text: tile.text
                            color: tile.ink
                            horizontalAlignment: Text.AlignHCenter
                            maximumLineCount: 2
                            lineHeight: 1 // two lines just fit
                            wrapMode: Text.Wrap
                            elide: Text.ElideRight
                        }
                    }
                }
            }
        }
    }
    AppText {
        role: AppText.Caption
        text: Texts.get("enhance_strength")
    }
    RowLayout {
        spacing: 12

        ValueSlider {
            objectName: "enhanceSlider"
            Layout.fillWidth: true
            stepSize: 0.01
            value: panel.model.strength
            onMoved: panel.model.strength = value
        }
        TagBadge {
            text: Math.round(panel.model.strength * 100) + "%"
        }
    }
    RowLayout {
        spacing: 12

        AppButton {
            objectName: "enhanceReset"
            Layout.fillWidth: true
            Layout.preferredWidth: 1
            kind: AppButton.Outlined
            text: Texts.get("action_cancel")
            onClicked: panel.model.reset(Texts.get("enhance_reset_done"))
        }
        AppButton {
            objectName: "enhanceKeep"
            Layout.fillWidth: true
            Layout.preferredWidth: 1
            text: Texts.get("action_save")
            onClicked: panel.model.keep(text)
        }
        AppButton {
            objectName: "enhancePrint"
            Layout.fillWidth: true
            Layout.preferredWidth: 1
            icon.name: "printer"
            text: Texts.get("print_queue")
            onClicked: panel.model.print(text)
        }
    }
}
