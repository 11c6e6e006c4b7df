import QtQuick
import QtQuick.Layouts
import QtQuick.Window
import Kiosk.Ui
import Kiosk.Beauty

// The photo as the settings make it, beside or instead of what it was.
Rectangle {
    id: card

    enum Mode { Original, Compare, Result }

    required property BeautyPageModel model

    property int mode: PreviewCard.Compare
    readonly property PagePreview preview: model.preview
    readonly property bool awaitsResult: mode === PreviewCard.Result && preview.busy

    radius: Theme.cardRadius
    color: Theme.surface
    border.color: Theme.outline

    Connections {
        function onPhotoChanged() { // who brings a photo wants to see what becomes of it
            if (card.mode === PreviewCard.Original)
                card.mode = PreviewCard.Result;
        }

        target: card.model
    }
    ColumnLayout {
        anchors.fill: parent
        anchors.margins: 16
        spacing: 10

        Rectangle {
            id: area

            function measure() {
                card.preview.setShownSize(width * Theme.pageScale * Screen.devicePixelRatio, height * Theme.pageScale * Screen.devicePixelRatio);
            }

            Layout.fillWidth: true
            Layout.fillHeight: true
            radius: 8
            color: Theme.track
            clip: true
            onWidthChanged: measure()
            onHeightChanged: measure()

            BeforeAfterCompare {
                objectName: "compare"
                anchors.fill: parent
                visible: card.mode === PreviewCard.Compare
                original: card.preview.original
                processed: card.preview.result
            }
            PictureView {
                objectName: "previewPicture"
                anchors.fill: parent
                visible: card.mode !== PreviewCard.Compare && !card.awaitsResult
                picture: card.mode === PreviewCard.Result ? card.preview.result : card.preview.original
            }
            CompareLabel {
                x: 12
                y: 12
                visible: card.mode !== PreviewCard.Compare
                text: Texts.get(card.mode === PreviewCard.Result ? "compare_result" : "compare_original")
                colour: card.mode === PreviewCard.Result ? Theme.success : Theme.text
            }
            Column {
                anchors.centerIn: parent
                visible: card.preview.busy
                spacing: 12

                BusySpinner {
                    anchors.horizontalCenter: parent.horizontalCenter
                    size: 36
                }
                AppText {
                    visible: card.awaitsResult || !card.preview.original
                    role: AppText.Secondary
                    text: Texts.get(card.preview.original || card.model.ownPhoto ? "beauty_processing" : "beauty_loading_sample")
                }
            }
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: Texts.get(card.model.ownPhoto ? "beauty_own_photo" : "beauty_sample")
            elide: Text.ElideRight
        }
        AppText {
            objectName: "previewProblem"
            Layout.fillWidth: true
            visible: card.preview.problem !== ""
            role: AppText.Small
            text: card.preview.problem ? Texts.get(card.preview.problem) : ""
            color: Theme.danger
            wrapMode: Text.Wrap
        }
        WrappingRow {
            spacing: 8

            OptionSelector {
                objectName: "previewMode"
                options: [PreviewCard.Original, PreviewCard.Compare, PreviewCard.Result]
                labels: [Texts.get("compare_original"), Texts.get("beauty_compare"), Texts.get("compare_result")]
                value: card.mode
                onChosen: mode => card.mode = mode
            }
            AppButton {
                objectName: "enlarge"
                implicitHeight: 44
                kind: AppButton.Plain
                icon.name: "magnify-plus"
                text: Texts.get("beauty_enlarge")
                onClicked: largeView.show(card.mode !== PreviewCard.Result, card.mode !== PreviewCard.Original)
            }
            AppButton {
                objectName: "restoreSample"
                implicitHeight: 44
                visible: card.model.ownPhoto && !card.model.forOnePhoto
                kind: AppButton.Plain
                text: Texts.get("beauty_restore_sample")
                onClicked: card.model.showSample()
            }
        }
    }

    LargePhotoDialog {
        id: largeView

        preview: card.preview
        photo: card.model.large
    }
}
