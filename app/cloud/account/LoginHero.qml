import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// What the booth is, beside its login; `compact` below it on narrow windows.
ColumnLayout {
    id: hero

    required property url picture
    property bool compact: false

    spacing: 16

    RowLayout {
        spacing: 14

        Rectangle {
            implicitWidth: 54
            implicitHeight: 54
            radius: 15
            color: Theme.brand

            Text {
                anchors.centerIn: parent
                text: "晴"
                font.pixelSize: 26
                font.weight: Font.DemiBold
                color: Theme.brandText
            }
        }
        ColumnLayout {
            spacing: 2

            AppText {
                font.pixelSize: 20
                font.weight: Font.Bold
                text: Texts.get("brand_name")
            }
            AppText {
                role: AppText.Caption
                text: "SNAP KIOSK  /  DESKTOP"
            }
        }
    }
    AppText {
        role: AppText.Caption
        font.letterSpacing: 2.2
        color: Theme.brand
        text: "ONE WORKSPACE. EVERY MEMORY."
    }
    Text {
        Layout.fillWidth: true
        text: Texts.get("login_headline", {
            end: "<font color='" + Theme.brand + "'>" + Texts.get("login_headline_end") + "</font>"
        })
        textFormat: Text.StyledText
        font.pixelSize: hero.compact ? 34 : 46
        font.weight: Font.Bold
        color: Theme.text
        wrapMode: Text.Wrap
    }
    AppText {
        Layout.fillWidth: true
        Layout.maximumWidth: hero.compact ? Infinity : 440
        color: Theme.textSecondary
        text: Texts.get("login_promise") + (hero.compact ? "" : "\n" + Texts.get("login_promise_more"))
        wrapMode: Text.Wrap
    }
    Rectangle {
        Layout.fillWidth: true
        Layout.maximumWidth: hero.compact ? Infinity : 590
        implicitHeight: width / (hero.compact ? 2.2 : 1.72)
        radius: Theme.cardRadius
        color: Theme.surface
        border.color: Theme.outline

        Image {
            anchors.fill: parent
            anchors.margins: 8
            asynchronous: true
            source: hero.picture
            sourceSize.width: 1200
            fillMode: Image.PreserveAspectCrop
        }
        Rectangle {
            x: 22
            y: parent.height - height - 20
            width: words.implicitWidth + 28
            height: 34
            radius: 17
            color: Theme.guestBar

            Row {
                id: words

                anchors.centerIn: parent
                spacing: 8

                Icon {
                    anchors.verticalCenter: parent.verticalCenter
                    name: "auto-fix"
                    size: 16
                    color: Theme.guestText
                }
                Text {
                    anchors.verticalCenter: parent.verticalCenter
                    text: Texts.get("login_steps")
                    textFormat: Text.PlainText
                    font.pixelSize: 13
                    color: Theme.guestText
                }
            }
        }
    }
    RowLayout {
        visible: !hero.compact
        spacing: 24

        Repeater {
            model: [["camera", "login_feature_shoot"], ["image-multiple", "login_feature_compose"], ["printer", "login_feature_print"], ["cloud-outline", "login_feature_deliver"]]
            delegate: RowLayout {
                id: feature

                required property var modelData

                spacing: 6

                Icon {
                    name: feature.modelData[0]
                    size: 15
                    color: Theme.brand
                }
                AppText {
                    role: AppText.Small
                    text: Texts.get(feature.modelData[1])
                }
            }
        }
    }
}
