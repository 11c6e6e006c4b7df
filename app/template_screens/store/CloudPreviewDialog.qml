import QtQuick
import QtQuick.Layouts
import Kiosk.Templates
import Kiosk.TemplateScreens
import Kiosk.Ui

// One template in the cloud, large and with its facts, before anything is installed.
Dialog {
    id: dialog

    required property TemplateStoreModel store
    readonly property storeCard card: store.looked
    readonly property var facts: bundle.facts
    readonly property bool standing: width < 700

    component Fact: RowLayout {
        property alias icon: sign.name
        property alias text: words.text

        spacing: 8

        Icon {
            id: sign

            size: 15
            color: Theme.textMuted
        }
        AppText {
            id: words

            Layout.fillWidth: true
            role: AppText.Secondary
            wrapMode: Text.Wrap
        }
    }

    widest: 920
    height: Math.min(standing ? 900 : 640, room.height)
    padding: 20

    contentItem: Item {
        BundleView {
            id: bundle

            store: dialog.store
            templateId: dialog.card.id
            urgency: BundleView.Asked
        }
        BusySpinner {
            objectName: "previewWaits"
            anchors.centerIn: parent
            visible: !bundle.ready && bundle.problem === ""
            size: 36
        }
        EmptyStatePanel {
            objectName: "previewFailed"
            anchors.centerIn: parent
            visible: bundle.problem !== ""
            icon: "cloud-outline-off"
            title: Texts.get("store_preview_failed")
            message: bundle.problem
        }
        GridLayout {
            anchors.fill: parent
            visible: bundle.ready
            columns: dialog.standing ? 1 : 2
            columnSpacing: 20
            rowSpacing: 20

            Rectangle {
                Layout.fillWidth: true
                Layout.fillHeight: true
                Layout.preferredWidth: 3
                radius: 14
                color: "#F6F6F4"
                border.color: Theme.outline

                Loader {
                    anchors.fill: parent
                    anchors.margins: 10
                    active: bundle.ready
                    sourceComponent: TemplateRenderer {
                        readonly property var shown: bundle // its preview has a type of another module

                        preview: shown.preview
                        samplePhotos: true
                        radius: 10
                    }
                }
            }
            ColumnLayout {
                Layout.fillWidth: true
                Layout.fillHeight: !dialog.standing
                Layout.preferredWidth: 2
                spacing: 10

                AppText {
                    Layout.fillWidth: true
                    Layout.preferredHeight: implicitHeight // it changes once the layout knows its width
                    Layout.rightMargin: 32 // beside the cross
                    role: AppText.Heading
                    text: dialog.card.name
                    wrapMode: Text.Wrap
                }
                WrappingRow {
                    spacing: 6

                    TagBadge {
                        text: dialog.card.layout
                    }
                    TagBadge {
                        visible: text !== ""
                        text: dialog.card.series
                    }
                    TagBadge {
                        colour: Theme.success
                        text: "v" + dialog.card.version
                    }
                }
                Fact {
                    Layout.topMargin: 6
                    icon: "image"
                    text: Texts.get("store_fact_photos", dialog.facts)
                }
                Fact {
                    icon: "crop"
                    text: dialog.facts.paper ? Texts.get("store_fact_paper", {
                        paper: Texts.get("tpl_" + dialog.facts.paper),
                        width: dialog.facts.width,
                        height: dialog.facts.height
                    }) : ""
                }
                Fact {
                    icon: "image-multiple"
                    text: Texts.get("store_fact_assets", dialog.facts)
                }
                Fact {
                    icon: "refresh"
                    text: Texts.get("store_updated", {
                        date: dialog.card.date
                    })
                }
                Item {
                    Layout.fillHeight: true
                }
                AppButton {
                    objectName: "installLooked"
                    Layout.fillWidth: true
                    Layout.preferredHeight: 46
                    busy: dialog.card.installing
                    icon.name: !dialog.card.isInstalled ? "download" : dialog.card.isOutdated ? "refresh" : "check"
                    text: !dialog.card.isInstalled ? Texts.get("store_install_here") : dialog.card.isOutdated ? Texts.get("store_update", {
                        version: dialog.card.version
                    }) : Texts.get("store_install_again")
                    onClicked: dialog.store.install(dialog.card.id)
                }
                AppText {
                    Layout.fillWidth: true
                    Layout.preferredHeight: implicitHeight
                    role: AppText.Small
                    text: Texts.get("store_looking_hint")
                    wrapMode: Text.Wrap
                }
            }
        }
        IconButton {
            objectName: "closePreview"
            anchors.right: parent.right
            anchors.top: parent.top
            anchors.margins: -12
            icon.name: "close"
            text: Texts.get("action_close")
            onClicked: dialog.close()
        }
    }
}
