import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Templates
import Kiosk.TemplateScreens
import Kiosk.Ui

// The templates of one folder. A tap shows one large, a double tap opens it in the editor.
Dialog {
    id: dialog

    required property TemplateLibraryModel model

    widest: 960
    height: Math.min(660, room.height)
    padding: 20

    contentItem: ColumnLayout {
        spacing: 12

        FolderTitle {
            series: dialog.model.opened.series ?? ""
            name: dialog.model.opened.name ?? ""
            count: grid.count
            onCloseAsked: dialog.close()
        }
        GridView {
            id: grid

            Layout.fillWidth: true
            Layout.fillHeight: true
            Layout.rightMargin: -16
            cellWidth: Math.floor(width / (dialog.width < 700 ? 2 : 4))
            cellHeight: Math.floor((cellWidth - 16) / 0.75) + 16
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}
            model: dialog.model.openedCards
            delegate: TemplateCard {
                width: grid.cellWidth - 16
                height: grid.cellHeight - 16
                selecting: dialog.model.selecting
                patient: true
                onTapped: selecting ? dialog.model.toggle(card.id) : large.show(card)
                onOpened: {
                    dialog.model.edit(card.id);
                    dialog.close(); // and this card is gone
                }
                onFavouriteAsked: favourite => dialog.model.setFavourite(card.id, favourite)
            }
        }
    }
    Dialog {
        id: large

        property var card: null

        function show(template: var): void {
            card = template;
            open();
        }

        widest: 648

        contentItem: ColumnLayout {
            spacing: 10

            RowLayout {
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Strong
                    text: large.card?.name ?? ""
                    elide: Text.ElideRight
                }
                IconButton {
                    objectName: "closeLarge"
                    icon.name: "close"
                    text: Texts.get("action_close")
                    onClicked: large.close()
                }
            }
            Loader {
                Layout.fillWidth: true
                Layout.preferredHeight: 420
                active: large.card !== null
                sourceComponent: TemplateRenderer {
                    preview: large.card.preview
                }
            }
        }
    }
}
