import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.TemplateScreens
import Kiosk.Ui

// "/ai-template": the maker's AI turns a print that somebody likes into a template. It closes with the template's id.
Rectangle {
    id: page

    required property AiTemplateModel model
    readonly property bool wide: width >= 1000

    color: Theme.page

    ColumnLayout {
        anchors.fill: parent
        spacing: 0

        AiTopBar {
            Layout.fillWidth: true
            model: page.model
        }
        RowLayout {
            Layout.margins: Theme.gap
            visible: page.wide
            spacing: 20

            PlainCard {
                Layout.preferredWidth: Math.max(360, Math.min(460, page.width / 4))
                Layout.fillWidth: false
                Layout.fillHeight: true
                padding: 0
                spacing: 0

                Flickable {
                    objectName: "aiForm"
                    Layout.fillWidth: true
                    Layout.fillHeight: true
                    contentHeight: formPlace.height + 40
                    clip: true
                    boundsBehavior: Flickable.StopAtBounds
                    T.ScrollBar.vertical: ScrollHandle {}

                    Loader {
                        id: formPlace

                        x: 20
                        y: 20
                        width: parent.width - 40
                        active: page.wide
                        sourceComponent: form
                    }
                }
                Line {}
                Loader {
                    Layout.fillWidth: true
                    active: page.wide
                    sourceComponent: generating
                }
            }
            PlainCard {
                Layout.fillHeight: true

                Loader {
                    Layout.fillWidth: true
                    Layout.fillHeight: true
                    active: page.wide
                    sourceComponent: preview
                }
            }
        }
        Flickable {
            objectName: "aiColumn"
            Layout.fillWidth: true
            Layout.fillHeight: true
            visible: !page.wide
            contentHeight: column.height + 2 * Theme.gap
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}

            Column {
                id: column

                x: Theme.gap
                y: Theme.gap
                width: parent.width - 2 * Theme.gap
                spacing: Theme.gap

                PlainCard {
                    Loader {
                        Layout.fillWidth: true
                        active: !page.wide
                        sourceComponent: form
                    }
                }
                PlainCard {
                    height: 680

                    Loader {
                        Layout.fillWidth: true
                        Layout.fillHeight: true
                        active: !page.wide
                        sourceComponent: preview
                    }
                }
            }
        }
        Rectangle {
            Layout.fillWidth: true
            visible: !page.wide
            implicitHeight: narrowGenerating.height
            color: Theme.surface

            Line {}
            Loader {
                id: narrowGenerating

                width: parent.width
                active: !page.wide
                sourceComponent: generating
            }
        }
    }
    Component {
        id: form

        AiSettingsForm {
            model: page.model
            onReferenceAsked: reference.ask()
        }
    }
    Component {
        id: generating

        AiGenerateArea {
            model: page.model
            onReferenceAsked: reference.ask()
        }
    }
    Component {
        id: preview

        AiPreviewPanel {
            model: page.model
            onReferenceAsked: reference.ask()
        }
    }
    FileChooser {
        id: reference

        title: Texts.get("ai_tpl_choose")
        wanted: FileChooserModel.File
        endings: ["png", "jpg", "jpeg"]
        onChosen: paths => page.model.chooseReference(paths[0])
    }
    Loader {
        active: page.model.crop !== null
        sourceComponent: ReferenceCropDialog {
            model: page.model.crop
            visible: true
            onFinished: apply => page.model.closeCrop(apply)
        }
    }
    Connections {
        function onLeaveAsked() {
            leaving.open();
        }

        target: page.model
    }
    ConfirmDialog {
        id: leaving

        readonly property bool painted: page.model.unsaved && !page.model.pending

        danger: true
        title: Texts.get(painted ? "tpl_unsaved" : "ai_tpl_leaving")
        message: Texts.get(painted ? "ai_tpl_painted" : "ai_tpl_leaving_hint")
        cancelLabel: Texts.get(painted ? "tpl_go_on_editing" : "ai_tpl_go_on_waiting")
        confirmLabel: Texts.get(painted ? "tpl_leave_without" : "ai_tpl_leave")
        onConfirmed: page.model.leave()
    }
}
