import QtQuick
import Kiosk.Templates
import Kiosk.TemplateScreens
import Kiosk.Ui

// A template in the cloud as its print will be laid out, as soon as its bundle is here.
Item {
    id: picture

    required property TemplateStoreModel store
    required property string templateId
    property int urgency: BundleView.Seen
    property int spinner: 24
    property int failedSize: 32
    property string failedText
    property real radius: 8

    BundleView {
        id: bundle

        store: picture.store
        templateId: picture.templateId
        urgency: picture.urgency
    }
    BusySpinner {
        anchors.centerIn: parent
        visible: !bundle.ready && bundle.problem === ""
        size: picture.spinner
    }
    Loader {
        anchors.fill: parent
        active: bundle.ready
        sourceComponent: TemplateRenderer {
            readonly property var facts: bundle // its preview has a type of another module

            preview: facts.preview
            samplePhotos: true
            radius: picture.radius
        }
    }
    Column {
        anchors.centerIn: parent
        visible: bundle.problem !== ""
        spacing: 6

        Icon {
            anchors.horizontalCenter: parent.horizontalCenter
            name: "image-broken-variant"
            size: picture.failedSize
            color: Theme.textMuted
        }
        AppText {
            visible: text !== ""
            role: AppText.Small
            text: picture.failedText
        }
    }
}
