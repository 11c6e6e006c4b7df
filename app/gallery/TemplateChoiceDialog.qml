import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Templates
import Kiosk.Ui

// Asks for one of the templates, each a OfferedTemplate.
Dialog {
    id: dialog

    required property var templates
    property string eventName // whose templates they are; empty: the library's

    signal chosen(string id)
    signal cancelled

    property bool isChosen: false

    widest: 508
    onAboutToShow: isChosen = false
    onClosed: if (!isChosen)
        cancelled()

    contentItem: ColumnLayout {
        spacing: 12

        AppText {
            Layout.fillWidth: true
            role: AppText.Heading
            text: Texts.get("template_choice") + (dialog.eventName ? "（" + dialog.eventName + "）" : "")
            elide: Text.ElideRight
        }
        ListView {
            id: list

            objectName: "offeredTemplates"
            Layout.fillWidth: true
            implicitHeight: Math.min(420, dialog.room.height - 160)
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}
            model: dialog.templates
            delegate: T.AbstractButton {
                id: row

                required property var modelData

                objectName: "template-choice-" + modelData.id
                width: list.width - 12
                height: 76
                onClicked: {
                    dialog.isChosen = true;
                    dialog.close();
                    dialog.chosen(modelData.id);
                }

                background: Rectangle {
                    radius: Theme.radius
                    color: row.down || row.hovered ? Theme.page : "transparent"
                    border.width: row.visualFocus ? 2 : 0
                    border.color: Theme.brandDark
                }
                contentItem: RowLayout {
                    spacing: 14

                    TemplateRenderer {
                        Layout.leftMargin: 8
                        Layout.preferredWidth: 56
                        Layout.preferredHeight: 56
                        preview: row.modelData.preview
                        samplePhotos: true
                        radius: 4
                    }
                    Column {
                        Layout.fillWidth: true

                        AppText {
                            width: parent.width
                            role: AppText.Strong
                            text: row.modelData.name
                            elide: Text.ElideRight
                        }
                        AppText {
                            role: AppText.Secondary
                            text: Texts.get("template_choice_photos", {
                                count: row.modelData.photos
                            }) + " · " + row.modelData.paper
                        }
                    }
                }
            }
        }
        AppButton {
            Layout.alignment: Qt.AlignRight
            kind: AppButton.Plain
            text: Texts.get("action_cancel")
            onClicked: dialog.close()
        }
    }
}
