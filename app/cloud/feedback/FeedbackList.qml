import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.Ui

// The store's questions to the support, a page at a time.
SectionCard {
    id: card

    required property FeedbackModel model

    icon: "message-text-outline"
    title: Texts.get("support_list")
    trailing: AppButton {
        objectName: "supportRefresh"
        kind: AppButton.Plain
        busy: card.model.listLoading
        icon.name: "refresh"
        text: Texts.get("support_refresh")
        onClicked: card.model.refresh()
    }

    AppText {
        visible: card.model.total === 0 && !card.model.listLoading
        role: AppText.Secondary
        text: Texts.get("support_none")
    }
    LayoutRepeater {
        model: card.model.rows
        delegate: SettingsNavRow {
            id: row

            required property var modelData
            required property int index

            objectName: "supportRow-" + index
            icon.name: modelData.answered ? "message-reply-text" : "message-text-outline"
            colour: modelData.answered ? Theme.success : Theme.brand
            text: modelData.title
            subtitle: Texts.get("support_row", {
                time: row.modelData.time,
                status: row.modelData.status,
                id: row.modelData.id
            })
            onClicked: card.model.open(modelData.id)
        }
    }
    RowLayout {
        visible: card.model.total > 0
        Layout.alignment: Qt.AlignRight
        spacing: 8

        AppText {
            role: AppText.Secondary
            text: Texts.get("support_pages", {
                total: card.model.total,
                page: card.model.page
            })
        }
        AppButton {
            objectName: "supportBefore"
            once: false
            kind: AppButton.Plain
            enabled: card.model.page > 1 && !card.model.listLoading
            text: Texts.get("support_page_before")
            onClicked: card.model.turnPage(-1)
        }
        AppButton {
            objectName: "supportNext"
            once: false
            kind: AppButton.Plain
            enabled: card.model.hasNextPage && !card.model.listLoading
            text: Texts.get("support_page_next")
            onClicked: card.model.turnPage(1)
        }
    }
    FeedbackDialog {
        id: viewer
    }
    Connections {
        target: card.model

        function onOpened(feedback: var) {
            viewer.feedback = feedback;
            viewer.open();
        }
    }
}
