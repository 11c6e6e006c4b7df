import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.PrintScreens

// Ordinary prints, or panoramas of one length, which only a DS620 can make.
ColumnLayout {
    id: choice

    required property PrinterProfileEditorModel model

    spacing: 12

    AppText {
        role: AppText.Strong
        text: Texts.get("print_mode")
    }
    OptionSelector {
        objectName: "printer-panorama"
        options: choice.model.isDs620 ? [1, 2, 3] : [1]
        labels: ({
                1: Texts.get("mode_standard"),
                2: Texts.get("print_mode_panorama", {
                    paper: "6×14"
                }),
                3: Texts.get("print_mode_panorama", {
                    paper: "6×20"
                })
            })
        value: choice.model.panels
        onChosen: panels => choice.model.panels = panels
    }
    NoteBox {
        visible: choice.model.isDs620 || choice.model.isPanorama
        text: {
            const active = choice.model.isPanorama;
            const size = choice.model.panoramaMm;
            const first = !active ? Texts.get("panorama_sizes") : Texts.get("panorama_size", {
                width: size.width.toFixed(1),
                height: size.height.toFixed(1),
                panels: choice.model.panels
            });
            return [first, Texts.get("panorama_needs"), Texts.get("panorama_queue")].concat(active ? [Texts.get("panorama_fixed")] : []).join("\n");
        }
    }
}
