import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// How much paper a printer has left, by what has been printed since somebody counted.
PlainCard {
    id: card

    required property PaperStockModel model

    readonly property var media: model.media
    readonly property Ds620Model ds620: model.ds620

    objectName: "paper-card-" + model.printerId
    spacing: 8

    AppText {
        Layout.fillWidth: true
        role: AppText.Section
        text: Texts.get("stock_title", {
            printer: card.model.printerName
        })
        elide: Text.ElideRight
    }
    Loader {
        Layout.fillWidth: true
        active: (card.ds620?.doubt ?? "") !== ""
        visible: active
        sourceComponent: Ds620Doubt {
            printer: card.ds620
        }
    }
    NoteBox {
        visible: card.model.problem !== ""
        danger: true
        text: Texts.get("stock_unreadable", {
            reason: card.model.problem
        })
    }
    RowLayout {
        spacing: 16

        DropDown {
            objectName: "paper-stock-media"
            Layout.preferredWidth: 170
            model: card.media.map(media => Texts.get("stock_unit", {
                        media: media.replace(/x/g, "×")
                    }))
            currentIndex: card.media.indexOf(card.model.chosen)
            onActivated: index => card.model.chosen = card.media[index]
        }
        AppText {
            objectName: "paper-stock-remaining"
            Layout.fillWidth: true
            role: AppText.Heading
            text: card.model.remaining < 0 ? Texts.get("stock_uncounted") : Texts.get("stock_remaining", {
                count: card.model.remaining
            })
        }
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Secondary
        text: Texts.get("stock_consumed", {
            count: card.model.consumed
        }) + " · " + Texts.get("stock_uncertain", {
            count: card.model.uncertain
        })
        color: card.model.uncertain > 0 ? Theme.danger : Theme.textSecondary
        wrapMode: Text.Wrap
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        text: card.model.source
        wrapMode: Text.Wrap
    }
    AppText {
        Layout.fillWidth: true
        visible: text !== ""
        role: AppText.Small
        text: card.model.remark
        wrapMode: Text.Wrap
    }
    AppText {
        Layout.fillWidth: true
        visible: card.ds620 !== null
        role: AppText.Small
        text: Texts.get("ds620_units")
        wrapMode: Text.Wrap
    }
    WrappingRow {
        AppButton {
            objectName: "readPaperOfDevice"
            visible: card.ds620 !== null
            kind: AppButton.Outlined
            icon.name: "sync"
            busy: card.ds620?.reading ?? false
            text: busy ? Texts.get("ds620_reading") : Texts.get("ds620_read_paper")
            onClicked: card.ds620.readPaper(true)
        }
        AppButton {
            objectName: "calibratePaper"
            kind: AppButton.Outlined
            icon.name: "pencil"
            text: Texts.get("stock_calibrate")
            onClicked: dialog.ask(false)
        }
        AppButton {
            objectName: "addPaper"
            kind: AppButton.Outlined
            icon.name: "plus"
            text: Texts.get("stock_add")
            onClicked: if (card.model.canAdd())
                dialog.ask(true)
        }
    }
    Timer {
        interval: 30000
        repeat: true
        triggeredOnStart: true
        running: card.ds620 !== null && card.visible
        onTriggered: card.ds620.readPaper(false)
    }
    PaperStockDialog {
        id: dialog

        model: card.model
    }
}
