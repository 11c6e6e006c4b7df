import QtQuick
import Kiosk.Cloud
import Kiosk.Ui

// Which kinds of photos go to the cloud.
WrappingRow {
    id: row

    required property VendorCloudModel model

    spacing: 8

    Repeater {
        model: row.model.kinds

        delegate: FilterChip {
            required property string modelData

            objectName: "upload-" + modelData
            selected: row.model.chosenKinds.includes(modelData)
            text: Texts.get("settings_upload_" + modelData)
            onClicked: row.model.chooseKind(modelData, !selected)

            Accessible.role: Accessible.CheckBox
        }
    }
}
