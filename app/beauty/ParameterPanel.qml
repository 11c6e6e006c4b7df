import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.Beauty

// Everything that can be set, a tab for each subject, with the buttons that keep it.
Rectangle {
    id: panel

    required property BeautyPageModel model

    readonly property var sections: ["preset", "smoothing", "faceShape", "skinTone", "image", "wrinkle", "filter", "body"]
    property int tab: 1

    radius: Theme.cardRadius
    color: Theme.surface
    border.color: Theme.outline

    ColumnLayout {
        anchors.fill: parent
        anchors.margins: 1
        spacing: 0

        RowLayout {
            Layout.leftMargin: 16
            Layout.rightMargin: 8
            Layout.topMargin: 6
            Layout.bottomMargin: 6
            spacing: 8

            Icon {
                name: "face"
                color: Theme.brand
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Strong
                text: Texts.get("beauty_panel")
                elide: Text.ElideRight
            }
            AppButton {
                objectName: "restoreDefaults"
                kind: AppButton.Plain
                icon.name: "backup-restore"
                text: Texts.get("beauty_restore_defaults")
                onClicked: panel.model.restoreDefaults()
            }
        }
        Line {}
        Flickable {
            id: strip

            Layout.fillWidth: true
            Layout.leftMargin: 16
            implicitHeight: tabs.height
            contentWidth: tabs.implicitWidth - tabs.gap + 16
            clip: true
            boundsBehavior: Flickable.StopAtBounds

            TabStrip {
                id: tabs

                objectName: "beautyTab"
                gap: 14 // so that all find room
                width: Math.max(implicitWidth, strip.width)
                tabs: panel.sections.map(section => Texts.get("beauty_tab_" + section))
                current: panel.tab
                onChosen: index => {
                    loader.active = false; // each tab's section is made anew: folding one folds no other
                    panel.tab = index;
                    loader.active = true;
                    toTab.to = Math.max(0, strip.contentWidth - strip.width) * index / (tabs.tabs.length - 1);
                    toTab.restart();
                }
            }
            NumberAnimation {
                id: toTab

                target: strip
                property: "contentX"
                duration: 220
                easing.type: Easing.OutCubic
            }
        }
        Flickable {
            id: content

            Layout.fillWidth: true
            Layout.fillHeight: true
            contentHeight: loader.height
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}

            NumberAnimation {
                id: toTop

                target: content
                property: "contentY"
                to: 0
                duration: 220
                easing.type: Easing.OutCubic
            }
            Loader {
                id: loader

                readonly property string section: panel.sections[panel.tab]

                width: content.width
                sourceComponent: section === "preset" ? presets : section === "filter" ? filters : parameters
            }
        }
        Line {}
        PanelButtons {
            Layout.fillWidth: true
            Layout.margins: 12
            model: panel.model
        }
    }

    Component {
        id: presets

        PresetsTab {
            model: panel.model
        }
    }
    Component {
        id: filters

        FilterTab {
            model: panel.model.filters
            onFilmChosen: toTop.restart()
        }
    }
    Component {
        id: parameters

        ParameterTab {
            model: panel.model
            section: loader.section
        }
    }
}
