import QtQuick
import QtQuick.Layouts
import Kiosk.CameraControl
import Kiosk.Ui

// Whatever the camera's own driver offers, by its maker's words.
ColumnLayout {
    id: page

    required property BrandParamsModel model

    spacing: 14

    AppText {
        objectName: "brandMessage"
        Layout.fillWidth: true
        visible: text !== ""
        role: AppText.Secondary
        text: page.model.message
        color: Theme.brandDark
        wrapMode: Text.Wrap
    }
    AppText {
        Layout.fillWidth: true
        visible: !page.model.loading && page.model.rows.length === 0 && page.model.message === ""
        role: AppText.Secondary
        text: Texts.get("brand_empty")
        wrapMode: Text.Wrap
    }
    LayoutRepeater {
        model: page.model.rows

        SettingRow {
            id: row

            required property var modelData // a BrandParamRow

            label: modelData.label
            subtitle: modelData.writable ? "" : Texts.get("brand_read_only")

            DropDown {
                objectName: "brand-" + row.modelData.name
                implicitWidth: 180
                implicitHeight: 44
                enabled: !page.model.loading && row.modelData.writable && row.modelData.choices.length > 0
                model: row.modelData.choices
                currentIndex: row.modelData.index
                displayText: row.modelData.index < 0 ? row.modelData.hint : row.modelData.choices[row.modelData.index]
                onActivated: index => page.model.choose(row.modelData.name, index)
            }
        }
    }
    AppButton {
        objectName: "refreshBrand"
        Layout.alignment: Qt.AlignRight
        kind: AppButton.Plain
        implicitHeight: 44
        busy: page.model.loading
        icon.name: "refresh"
        text: Texts.get("brand_refresh")
        onClicked: page.model.refresh()
    }
}
