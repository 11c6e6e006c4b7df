import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// The size of the photo on its paper: typed, one per cent more or less, or with the slider.
ColumnLayout {
    id: control

    required property int value

    readonly property bool valid: isScale(field.text)
    readonly property int current: valid ? Number(field.text) : limited(value)

    signal changed(int value)

    function isScale(text: string): bool {
        return /^\d+$/.test(text) && Number(text) >= 50 && Number(text) <= 150;
    }
    function limited(number): int {
        return Math.max(50, Math.min(Math.round(number), 150));
    }
    function set(number) {
        field.text = limited(number);
        changed(limited(number));
    }

    spacing: 0

    RowLayout {
        AppText {
            Layout.fillWidth: true
            text: Texts.get("scale_label")
        }
        IconButton {
            objectName: "print-profile-scale-minus"
            enabled: !control.valid || control.current > 50
            icon.name: "minus"
            text: Texts.get("scale_less")
            onClicked: control.set(control.current - 1)
        }
        SyncedTextField {
            id: field

            objectName: "print-profile-scale-input"
            implicitWidth: 76
            value: control.value
            maximumLength: 3
            inputMethodHints: Qt.ImhDigitsOnly
            problem: control.valid ? "" : "50–150"
            onEdited: text => {
                if (control.isScale(text))
                    control.changed(Number(text));
            }
        }
        AppText {
            text: "%"
        }
        IconButton {
            objectName: "print-profile-scale-plus"
            enabled: !control.valid || control.current < 150
            icon.name: "plus"
            text: Texts.get("scale_more")
            onClicked: control.set(control.current + 1)
        }
    }
    ValueSlider {
        objectName: "print-profile-scale"
        Layout.fillWidth: true
        from: 50
        to: 150
        stepSize: 1
        value: control.limited(control.value)
        onMoved: control.set(value)
    }
}
