import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui

// One strength from 0 to 100, or from -100 to 100 with a neutral middle. Its figure brings it back when it is changed.
ColumnLayout {
    id: row

    required property string key
    required property real value
    required property real neutral
    property bool bipolar: false
    property string hint

    readonly property int figure: bipolar ? Math.round((slider.value - 0.5) * 200) : Math.round(slider.value * 100)
    readonly property bool isChanged: Math.abs(slider.value - neutral) > 0.005

    signal moved(real value)

    Layout.fillWidth: true
    spacing: 0

    RowLayout {
        spacing: 6

        AppText {
            role: AppText.Secondary
            text: Texts.get("beauty_" + row.key)
            color: Theme.text
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: row.hint ? "· " + row.hint : ""
            verticalAlignment: Text.AlignVCenter
            maximumLineCount: 2
            wrapMode: Text.Wrap
            elide: Text.ElideRight
        }
        T.AbstractButton {
            id: chip

            objectName: row.key + "Figure"
            implicitWidth: Math.max(52, implicitContentWidth + 16)
            implicitHeight: 36
            topInset: 6
            bottomInset: 6
            enabled: row.isChanged
            text: row.figure > 0 && row.bipolar ? "+" + row.figure : row.figure
            onClicked: row.moved(row.neutral)

            Accessible.description: Texts.get("action_reset")

            background: Rectangle {
                radius: 6
                color: row.isChanged ? Theme.brandTint : Theme.track
                border.width: chip.visualFocus ? 2 : 0
                border.color: Theme.brandDark
            }
            contentItem: Item {
                implicitWidth: figure.implicitWidth

                Row {
                    id: figure

                    anchors.centerIn: parent
                    spacing: 4

                    AppText {
                        anchors.verticalCenter: parent.verticalCenter
                        role: AppText.Small
                        text: chip.text
                        color: row.isChanged ? Theme.brandDark : Theme.textSecondary
                    }
                    Icon {
                        anchors.verticalCenter: parent.verticalCenter
                        visible: row.isChanged
                        name: "replay"
                        size: 12
                        color: Theme.brandDark
                    }
                }
            }
        }
    }
    ValueSlider {
        id: slider

        objectName: row.key
        Layout.fillWidth: true
        value: row.value
        onMoved: row.moved(value)

        Accessible.name: Texts.get("beauty_" + row.key)
    }
}
