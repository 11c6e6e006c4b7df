import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// Above the templates of one folder.
RowLayout {
    id: title

    required property string series
    required property string name
    required property int count

    signal closeAsked

    spacing: 10

    Icon {
        name: "folder"
        color: Theme.brand
    }
    ColumnLayout {
        spacing: 0

        AppText {
            Layout.fillWidth: true
            role: AppText.Strong
            text: title.name
            elide: Text.ElideRight
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Small
            text: title.series + " · " + Texts.get("lib_folder_hint", {
                count: title.count
            })
            elide: Text.ElideRight
        }
    }
    IconButton {
        objectName: "closeFolder"
        icon.name: "close"
        text: Texts.get("action_close")
        onClicked: title.closeAsked()
    }
}
