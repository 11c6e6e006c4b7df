import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// The camera's colour temperature: typed, drawn, or one of the usual ones.
ColumnLayout {
    id: card

    required property int kelvin // 0: unknown
    required property bool kelvinMode
    required property bool usable

    readonly property bool active: usable && kelvin > 0

    signal chosen(int kelvin)

    function reset() {
        field.text = card.kelvin > 0 ? card.kelvin : "";
        field.problem = "";
        slider.value = card.kelvin;
    }
    function apply() {
        const wished = parseInt(field.text.trim(), 10);
        const isRight = wished >= 2500 && wished <= 10000 && wished % 100 === 0;
        field.problem = isRight ? "" : Texts.get("kelvin_wrong");
        if (isRight)
            card.chosen(wished);
    }

    spacing: 10
    onKelvinChanged: reset()
    onUsableChanged: if (usable)
        reset()
    Component.onCompleted: reset()

    RowLayout {
        Icon {
            name: "thermometer"
            size: 18
            color: Theme.brand
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Label
            text: Texts.get("kelvin_heading")
            elide: Text.ElideRight
        }
        AppText {
            role: AppText.Label
            text: card.kelvin > 0 ? card.kelvin + " K" : Texts.get("param_unread")
        }
    }
    AppText {
        Layout.fillWidth: true
        role: AppText.Small
        text: Texts.get(card.kelvin <= 0 ? "kelvin_unread" : card.kelvinMode ? "kelvin_used" : "kelvin_stored")
        wrapMode: Text.Wrap
    }
    RowLayout {
        spacing: 8

        InputField {
            id: field

            objectName: "camera-kelvin-input"
            Layout.fillWidth: true
            Layout.alignment: Qt.AlignTop
            implicitWidth: 100
            enabled: card.active
            placeholder: Texts.get("kelvin_value")
            inputMethodHints: Qt.ImhDigitsOnly
            validator: RegularExpressionValidator {
                regularExpression: /[0-9]{0,6}/
            }
            onAccepted: card.apply()
        }
        AppText {
            Layout.alignment: Qt.AlignTop
            Layout.topMargin: 11
            role: AppText.Secondary
            text: "K"
        }
        AppButton {
            objectName: "camera-kelvin-apply"
            Layout.alignment: Qt.AlignTop
            minimumWidth: 64
            enabled: card.active
            text: Texts.get("action_apply")
            onClicked: card.apply()
        }
    }
    ValueSlider {
        id: slider

        objectName: "camera-kelvin-slider"
        Layout.fillWidth: true
        implicitHeight: 44
        visible: card.kelvin > 0
        enabled: card.active
        from: 2500
        to: 10000
        stepSize: 100
        snapMode: ValueSlider.SnapAlways
        onMoved: {
            field.text = Math.round(value);
            field.problem = "";
        }
        onSettled: card.chosen(Math.round(value))
    }
    WrappingRow {
        spacing: 6

        Repeater {
            model: [3200, 4000, 5000, 5200, 5500, 6500, 8000]

            AppButton {
                required property int modelData

                objectName: "camera-kelvin-" + modelData
                implicitHeight: 44
                minimumWidth: 64
                horizontalPadding: 10
                font.pixelSize: 13
                kind: AppButton.Outlined
                enabled: card.active
                text: modelData + " K"
                onClicked: card.chosen(modelData)
            }
        }
    }
}
