import QtQuick
import QtQuick.Layouts
import Kiosk.ConsoleScreens
import Kiosk.Ui

// What the booth is, its documents, its log, and the maker's support.
SectionCard {
    id: card

    required property AboutModel model

    readonly property var documents: [
        ["agreement", "file-document-box"],
        ["privacy", "shield"],
        ["ai", "auto-fix"],
        ["permissions", "security"],
        ["licences", "format-text"]
    ]

    icon: "information-outline"
    title: Texts.get("settings_about_title")
    subtitle: "ABOUT"

    RowLayout {
        spacing: 14

        Rectangle {
            implicitWidth: 52
            implicitHeight: 52
            radius: Theme.cardRadius
            color: Theme.brand

            Icon {
                anchors.centerIn: parent
                name: "camera"
                size: 28
                color: Theme.brandText
            }
        }
        ColumnLayout {
            spacing: 2

            AppText {
                role: AppText.Section
                text: Texts.get("about_name")
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Secondary
                text: Texts.get("about_product") + " · " + card.model.version
                elide: Text.ElideRight
            }
        }
    }
    LayoutRepeater {
        model: card.documents
        delegate: Column {
            id: entry

            required property var modelData

            Layout.fillWidth: true
            spacing: 12

            Line {
                width: parent.width
            }
            SettingsNavRow {
                objectName: "document-" + entry.modelData[0]
                icon.name: entry.modelData[1]
                colour: entry.modelData[0] === "privacy" ? Theme.success : Theme.brand
                text: Texts.get("legal_" + entry.modelData[0])
                subtitle: Texts.get("legal_" + entry.modelData[0] + "_hint")
                onClicked: {
                    const id = entry.modelData[0];
                    const dialog = viewer.make() as DocumentDialog;
                    dialog.openLegal(id, id === "licences" ? card.model.licences() : card.model.documentText(id));
                }
            }
        }
    }
    Line {}
    SettingsNavRow {
        objectName: "openLog"
        icon.name: "receipt"
        text: Texts.get("settings_logs")
        subtitle: Texts.get("settings_logs_hint")
        onClicked: card.model.openLog()
    }
    Line {}
    SettingsNavRow {
        objectName: "openFeedback"
        icon.name: "headset"
        text: Texts.get("settings_feedback")
        subtitle: Texts.get("settings_feedback_hint")
        onClicked: card.model.openFeedback()
    }
    DialogOnDemand {
        id: viewer

        sourceComponent: DocumentDialog {}
    }
}
