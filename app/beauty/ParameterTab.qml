import QtQuick
import QtQuick.Layouts
import Kiosk.Ui
import Kiosk.Beauty

// The sliders of one subject.
CollapsibleSection {
    id: tab

    required property BeautyPageModel model
    required property string section

    readonly property var icons: ({
            smoothing: "blur",
            faceShape: "face",
            skinTone: "palette",
            image: "tune",
            wrinkle: "blur-linear",
            body: "human"
        })

    objectName: "section-" + section
    icon: icons[section] ?? ""
    title: Texts.get("beauty_section_" + section)
    count: model.counts[section] ?? 0
    resettable: true
    expanded: model.isOpen(section)
    onToggled: open => model.setOpen(section, open)
    onResetAsked: model.resetSection(section)

    AppText {
        Layout.fillWidth: true
        visible: tab.section === "body"
        role: AppText.Small
        text: Texts.get("beauty_body_note")
        wrapMode: Text.Wrap
    }
    LayoutRepeater {
        model: tab.model.parameters(tab.section)

        delegate: ColumnLayout {
            id: row

            required property var modelData

            Layout.fillWidth: true

            Line {
                Layout.topMargin: 8
                visible: row.modelData.key === "cheekbone"
            }
            AppText {
                Layout.topMargin: 8
                visible: row.modelData.key === "cheekbone"
                role: AppText.Label
                text: Texts.get("beauty_fine_face")
            }
            RowLayout {
                spacing: 12

                ParameterSlider {
                    key: row.modelData.key
                    value: tab.model.places[key]
                    neutral: row.modelData.neutral
                    bipolar: row.modelData.bipolar
                    hint: row.modelData.hint ? Texts.get("beauty_" + key + "_hint") : ""
                    onMoved: value => tab.model.setPlace(key, value)
                }
                Loader {
                    active: row.modelData.key === "acneSpotRemoval"
                    visible: active
                    sourceComponent: moles
                }
            }
        }
    }
    AppText {
        Layout.fillWidth: true
        visible: tab.section === "smoothing"
        role: AppText.Small
        text: Texts.get("beauty_smoothing_note")
        wrapMode: Text.Wrap
    }
    Component {
        id: moles

        Rectangle {
            implicitWidth: keep.implicitWidth + 20
            implicitHeight: 48
            radius: Theme.radius
            color: Theme.track

            Row {
                id: keep

                anchors.centerIn: parent
                spacing: 8

                AppText {
                    anchors.verticalCenter: parent.verticalCenter
                    role: AppText.Secondary
                    text: Texts.get("beauty_keep_moles")
                    color: Theme.text
                }
                SettingsSwitch {
                    objectName: "keepMoles"
                    value: tab.model.keepMoles
                    onChangeAsked: keep => tab.model.setKeepMoles(keep)

                    Accessible.name: Texts.get("beauty_keep_moles")
                }
            }
        }
    }
    FoundNote {
        visible: tab.section === "faceShape" || tab.section === "body"
        preview: tab.model.preview
        bodies: tab.section === "body"
    }
}
