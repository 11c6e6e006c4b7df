import QtQuick
import QtQuick.Layouts
import Kiosk.AiStyles
import Kiosk.Ui
import Kiosk.GuestScreens

// The moment in which guests see their picture. It is as large as the window allows; all else keeps quiet.
Rectangle {
    id: page

    required property ComposePreviewModel model

    readonly property real zoom: Math.max(1, Theme.guestZoom(page)) // guests stand two metres away
    readonly property bool waits: model.composing && !model.painting // there is nothing to look at
    readonly property bool failed: !model.composing && model.error !== ""
    readonly property bool ready: !waits && !failed
    readonly property bool wide: body.width >= 850 && body.width > body.height
    readonly property int sideWidth: wide ? Math.max(396, 0.3 * body.width) : -1

    function chooseStyleOf(photo: int) {
        page.model.startReturn();
        (frames.make() as FrameStyleDialog).ask(photo, page.model.framesOf(photo));
    }

    color: Theme.page

    Item {
        id: canvas

        width: page.width / page.zoom
        height: page.height / page.zoom
        scale: page.zoom
        transformOrigin: Item.TopLeft

        ComposeHeader {
            id: header

            x: 24
            y: 16
            width: parent.width - 56
            secondsLeft: page.model.secondsLeft
            showsReturn: !page.model.composing && !page.model.submitting
            onBack: page.model.finish()
        }
        Item {
            id: body

            anchors.fill: parent
            anchors.margins: 32
            anchors.topMargin: header.y + header.height + 8

            ComposeProgress {
                anchors.centerIn: parent
                visible: page.waits
                onLeave: page.model.finish()
            }
            ComposeFailure {
                anchors.centerIn: parent
                width: Math.min(parent.width, 640)
                visible: page.failed
                onRetry: page.model.recompose()
                onLeave: page.model.finish()
            }
            GridLayout {
                anchors.fill: parent
                visible: page.ready
                columns: page.wide ? 2 : 1
                columnSpacing: 32
                rowSpacing: 24

                FinishedPrint {
                    Layout.fillWidth: true
                    Layout.fillHeight: true
                    Layout.rowSpan: page.wide ? 2 : 1
                    picture: page.model.print
                    onShown: page.model.printShown()

                    PaintingNote {
                        anchors.horizontalCenter: parent.horizontalCenter
                        anchors.bottom: parent.bottom
                        anchors.bottomMargin: 40
                        visible: page.model.painting
                        onLeave: page.model.finish()
                    }
                }
                SessionPhotos {
                    Layout.fillHeight: page.wide
                    Layout.fillWidth: !page.wide
                    Layout.preferredWidth: page.sideWidth
                    Layout.preferredHeight: page.wide ? -1 : 88
                    vertical: page.wide
                    photos: page.model.photos
                    styled: page.model.styledPhotos
                    onOpened: photo => {
                        page.model.startReturn();
                        dialog.show(photo);
                    }
                    onAiEffect: photo => page.chooseStyleOf(photo)
                }
                ComposeResultPanel {
                    Layout.fillWidth: !page.wide
                    Layout.preferredWidth: page.sideWidth
                    copies: page.model.copies
                    mostCopies: page.model.mostCopies
                    submitting: page.model.submitting
                    canPrint: page.model.canPrint
                    hasCode: page.model.hasCode
                    aiStyle: page.model.aiStyle
                    onCopiesChosen: copies => page.model.setCopies(copies)
                    onPrint: page.model.orderPrint()
                    onCodeAsked: page.model.showCode()
                    onRetake: page.model.retakeAll()
                    onAiEffect: {
                        page.model.startReturn();
                        (styles.make() as AiStylePicker).ask(page.model.generalStyle);
                    }
                    onRecompose: page.model.recompose()
                    onHome: page.model.finish()
                }
            }
        }
    }
    PhotoDialog {
        id: dialog

        zoom: page.zoom
        photos: page.model.photos
        onClosed: page.model.startReturn()
        onRetake: photo => page.model.retake(photo)
        onAiEffect: photo => page.chooseStyleOf(photo)
    }
    DialogOnDemand {
        id: styles

        sourceComponent: AiStylePicker {
            zoom: page.zoom
            title: Texts.get("ai_styles_title")
            hint: Texts.get("ai_styles_all_hint")
            offersTemplate: true
            onClosed: page.model.startReturn()
            onBrowsed: page.model.startReturn()
            onChosen: style => page.model.chooseStyle(style)
        }
    }
    DialogOnDemand {
        id: frames

        sourceComponent: FrameStyleDialog {
            zoom: page.zoom
            onClosed: page.model.startReturn()
            onBrowsed: page.model.startReturn()
            onChosen: (frame, style) => page.model.chooseFrameStyle(frame, style)
        }
    }
}
