import QtQuick
import QtQuick.Layouts
import Kiosk.ConsoleScreens
import Kiosk.Ui

// Changes the letters with which photo numbers begin.
Dialog {
    id: dialog

    required property PhotoPrefixModel model

    readonly property var sources: ["desktop", "photographer", "cloud", "composed"]

    function save() {
        const typed = [];
        for (let source = 0; source < sources.length; ++source)
            typed.push(fields.itemAt(source).text);
        model.save(typed);
    }

    widest: 460
    onAboutToShow: {
        model.problem = "";
        for (let source = 0; source < sources.length; ++source)
            fields.itemAt(source).text = model.prefixes[source];
    }

    Connections {
        target: dialog.model

        function onSaved() {
            dialog.close();
        }
    }

    contentItem: ColumnLayout {
        spacing: 14

        AppText {
            role: AppText.Heading
            text: Texts.get("prefix_title")
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: Texts.get("prefix_intro")
            wrapMode: Text.Wrap
        }
        LayoutRepeater {
            id: fields

            model: dialog.sources
            delegate: InputField {
                id: field

                required property string modelData

                objectName: "photo-prefix-" + modelData
                Layout.fillWidth: true
                enabled: !dialog.model.saving
                maximumLength: 8
                label: Texts.get("prefix_" + modelData)
                onAccepted: dialog.save()

                AppText {
                    anchors.right: parent.right
                    anchors.rightMargin: 12
                    anchors.bottom: parent.bottom
                    anchors.bottomMargin: 12
                    role: AppText.Small
                    text: Texts.get("prefix_example", {
                        number: field.text.trim().toUpperCase() + "0001"
                    })
                }
            }
        }
        AppText {
            Layout.fillWidth: true
            visible: dialog.model.problem !== ""
            role: AppText.Secondary
            text: dialog.model.problem === "" ? "" : Texts.get(dialog.model.problem)
            color: Theme.danger
            wrapMode: Text.Wrap
        }
        RowLayout {
            Layout.alignment: Qt.AlignRight
            spacing: 10

            AppButton {
                kind: AppButton.Plain
                enabled: !dialog.model.saving
                text: Texts.get("action_cancel")
                onClicked: dialog.close()
            }
            AppButton {
                objectName: "savePrefixes"
                enabled: !dialog.model.saving
                text: Texts.get("prefix_save")
                onClicked: dialog.save()
            }
        }
    }
}
