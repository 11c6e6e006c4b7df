import QtQuick
import QtQuick.Layouts
import Kiosk.EventScreens
import Kiosk.Templates
import Kiosk.Ui

// How guests will be welcomed, while the operator types.
Rectangle {
    id: preview

    required property eventDraft words
    required property url picture // empty: the usual page with the live camera
    required property var templates // TemplatePreviews: what comes out of the booth

    readonly property bool hasPicture: background.status === Image.Ready || background.status === Image.Loading

    component Words: AppText {
        width: parent?.width ?? 0
        wrapMode: Text.Wrap
        elide: Text.ElideRight
    }

    color: "#F4F2ED"

    ColumnLayout {
        anchors.fill: parent
        anchors.margins: 20
        spacing: 12

        RowLayout {
            spacing: 8

            Icon {
                name: "monitor"
                size: 18
                color: Theme.textSecondary
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Label
                text: Texts.get("event_preview")
            }
            AppText {
                role: AppText.Small
                text: "16:9"
            }
        }
        Item {
            id: room

            Layout.fillWidth: true
            Layout.preferredHeight: Math.min(width * 9 / 16, preview.height - 140)

            Rectangle {
                id: canvas

                width: 960
                height: 540
                x: (room.width - width * scale) / 2
                scale: Math.min(room.width / width, room.height / height)
                transformOrigin: Item.TopLeft
                color: "#EBEDE4"
                clip: true

                Image {
                    id: background

                    anchors.fill: parent
                    source: preview.picture
                    sourceSize.width: 1600
                    fillMode: Image.PreserveAspectCrop
                    autoTransform: true
                    asynchronous: true
                }
                Rectangle {
                    anchors.fill: parent
                    visible: preview.hasPicture
                    color: "#55000000"
                }
                Column {
                    visible: preview.hasPicture
                    x: 80
                    y: 145
                    width: 800
                    spacing: 14

                    Words {
                        horizontalAlignment: Text.AlignHCenter
                        maximumLineCount: 1
                        font.pixelSize: 17
                        font.letterSpacing: 4
                        color: Theme.guestHint
                        text: preview.words.titleEn
                    }
                    Words {
                        horizontalAlignment: Text.AlignHCenter
                        maximumLineCount: 2
                        font.pixelSize: 55
                        font.weight: Font.Bold
                        color: Theme.guestText
                        text: preview.words.titleZh
                    }
                    Words {
                        horizontalAlignment: Text.AlignHCenter
                        maximumLineCount: 2
                        font.pixelSize: 20
                        color: Theme.guestHint
                        text: preview.words.sloganZh
                    }
                }
                TemplateCardStack {
                    visible: !preview.hasPicture
                    x: 460
                    y: 60
                    width: 470
                    height: 380
                    cards: preview.templates
                    card: Component {
                        TemplateRenderer {
                            preview: modelData // of the stack's place
                            samplePhotos: true
                        }
                    }
                }
                Column {
                    visible: !preview.hasPicture
                    x: 40
                    y: 50
                    width: 380

                    Words {
                        font.pixelSize: 19
                        font.weight: Font.Bold
                        bottomPadding: 12
                        text: "晴岚映像"
                    }
                    Words {
                        maximumLineCount: 2
                        font.pixelSize: 10
                        color: Theme.textSecondary
                        bottomPadding: 40
                        text: preview.words.titleEn === "TIME MACHINE" ? "SNAP KIOSK / MAKE A MEMORY" : preview.words.titleEn
                    }
                    Words {
                        maximumLineCount: 3
                        font.pixelSize: 36
                        font.weight: Font.Bold
                        bottomPadding: 20
                        text: preview.words.titleZh === "时光机" ? "相聚这一刻，\n值得好好拍。" : preview.words.titleZh
                    }
                    Words {
                        maximumLineCount: 2
                        font.pixelSize: 14
                        color: Theme.textSecondary
                        text: preview.words.sloganZh
                    }
                }
                Rectangle {
                    x: preview.hasPicture ? 320 : 40
                    anchors.bottom: parent.bottom
                    anchors.bottomMargin: preview.hasPicture ? 65 : 85
                    width: Math.min(button.implicitWidth + 48, 400)
                    height: button.implicitHeight + 28
                    radius: 10
                    color: Theme.brand

                    RowLayout {
                        id: button

                        anchors.fill: parent
                        anchors.leftMargin: 24
                        anchors.rightMargin: 24
                        spacing: 14

                        Icon {
                            name: "camera"
                            size: 26
                            color: Theme.brandText
                        }
                        ColumnLayout {
                            spacing: 0

                            AppText {
                                Layout.fillWidth: true
                                font.pixelSize: 18
                                font.weight: Font.Bold
                                color: Theme.brandText
                                text: preview.words.buttonLabel
                                elide: Text.ElideRight
                            }
                            AppText {
                                Layout.fillWidth: true
                                font.pixelSize: 9
                                color: Theme.guestHint
                                text: preview.words.buttonLabelEn
                                elide: Text.ElideRight
                            }
                        }
                    }
                }
                Row {
                    anchors.horizontalCenter: parent.horizontalCenter
                    anchors.bottom: parent.bottom
                    anchors.bottomMargin: 20
                    spacing: 24

                    Repeater {
                        model: [[preview.words.quickStart, "3秒快速启动"], [preview.words.autoPrint, "自动打印"], [preview.words.offline, "离线可用"]]

                        delegate: AppText {
                            required property var modelData

                            visible: modelData[0]
                            role: AppText.Small
                            color: preview.hasPicture ? Theme.guestHint : Theme.textSecondary
                            text: modelData[1]
                        }
                    }
                }
            }
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: preview.hasPicture ? Texts.get("event_preview_picture") : Texts.get("event_preview_usual")
            wrapMode: Text.Wrap
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            color: Theme.textMuted
            text: Texts.get("event_preview_hint")
            wrapMode: Text.Wrap
        }
        Item {
            Layout.fillHeight: true
        }
    }
}
