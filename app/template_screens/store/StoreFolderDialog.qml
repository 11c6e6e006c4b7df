import QtQuick
import QtQuick.Layouts
import Kiosk.TemplateScreens
import Kiosk.Ui

// The templates of one folder in the cloud. A tap shows one large, a double tap opens it in the editor.
Dialog {
    id: dialog

    required property TemplateStoreModel store

    widest: 1000
    height: Math.min(680, room.height)
    padding: 20

    contentItem: ColumnLayout {
        spacing: 16

        FolderTitle {
            series: dialog.store.opened.series ?? ""
            name: dialog.store.opened.name ?? ""
            count: dialog.store.opened.count ?? 0
            onCloseAsked: dialog.close()
        }
        StoreGrid {
            objectName: "openedTemplates"
            Layout.fillWidth: true
            Layout.fillHeight: true
            store: dialog.store
            model: dialog.store.openedRows
            editable: true
            onEditAsked: (templateId, name) => {
                if (dialog.store.isHere(templateId))
                    dialog.store.edit(templateId);
                else
                    download.ask(templateId, name);
            }
        }
    }
    ConfirmDialog {
        id: download

        property string templateId
        property string name

        function ask(id: string, shownName: string): void {
            templateId = id;
            name = shownName;
            open();
        }

        title: Texts.get("store_not_here")
        message: Texts.get("store_not_here_hint", {
            name: download.name
        })
        confirmLabel: Texts.get("store_install_and_edit")
        onConfirmed: dialog.store.edit(templateId)
    }
}
