import QtQuick
import QtQuick.Layouts
import Kiosk.GuestScreens
import Kiosk.Ui

// "/screensaver": what invites guests at every event that has no picture of its own.
Rectangle {
    id: page

    required property ScreensaverModel model

    readonly property bool wide: width >= 850

    color: Theme.page

    component Chosen: SettingRow {
        id: row

        property bool value

        signal changeAsked(bool value)

        SettingsSwitch {
            objectName: row.objectName + "Switch"
            value: row.value
            onChangeAsked: value => row.changeAsked(value)
        }
    }

    ColumnLayout {
        anchors.fill: parent
        spacing: Theme.gap

        PageHeader {
            title: Texts.get("screensaver_title")
            subtitle: Texts.get("screensaver_hint")
            leading: BackButton {
                onClicked: page.model.back()
            }

            AppButton {
                objectName: "addPictures"
                enabled: !page.model.isImporting
                busy: page.model.isImporting
                icon.name: "upload"
                text: busy ? Texts.get("screensaver_importing") : Texts.get("screensaver_add")
                onClicked: files.ask()
            }
            AppButton {
                objectName: "toggleCarousel"
                kind: AppButton.Outlined
                icon.name: page.model.isEnabled ? "pause" : "play"
                text: page.model.isEnabled ? Texts.get("screensaver_pause") : Texts.get("screensaver_play")
                onClicked: page.model.isEnabled = !page.model.isEnabled
            }
        }
        PageColumn {
            Layout.fillWidth: true
            Layout.fillHeight: true

            Grid {
                width: parent.width
                columns: page.wide ? 2 : 1
                spacing: page.wide ? 20 : Theme.gap

                Column {
                    width: page.wide ? (parent.width - 20) * 3 / 5 : parent.width
                    spacing: Theme.gap

                    ThemeCard {
                        model: page.model
                    }
                    CarouselCard {
                        model: page.model
                        onAddAsked: files.ask()
                        onRemoveAsked: picture => removal.ask(picture)
                    }
                }
                SectionCard {
                    width: page.wide ? (parent.width - 20) * 2 / 5 : parent.width
                    icon: "tune"
                    title: Texts.get("screensaver_playback")
                    subtitle: Texts.get("screensaver_playback_hint")

                    Chosen {
                        objectName: "carouselEnabled"
                        label: Texts.get("screensaver_enabled")
                        subtitle: Texts.get("screensaver_enabled_hint")
                        value: page.model.isEnabled
                        onChangeAsked: value => page.model.isEnabled = value
                    }
                    SettingRow {
                        label: Texts.get("screensaver_seconds")

                        AppText {
                            role: AppText.Label
                            text: Texts.get("screensaver_second_count", {
                                count: page.model.seconds
                            })
                        }
                    }
                    ValueSlider {
                        objectName: "carouselSeconds"
                        Layout.fillWidth: true
                        from: 2
                        to: 30
                        stepSize: 1
                        value: page.model.seconds
                        onMoved: page.model.seconds = Math.round(value)
                    }
                    AppText {
                        text: Texts.get("screensaver_transition")
                    }
                    WrappingRow {
                        spacing: 8

                        Repeater {
                            model: ["fade", "left", "right", "zoom"]

                            delegate: AppButton {
                                required property string modelData
                                required property int index

                                objectName: "transition-" + modelData
                                kind: page.model.transition === index ? AppButton.Filled : AppButton.Outlined
                                text: Texts.get("screensaver_transition_" + modelData)
                                onClicked: page.model.transition = index
                            }
                        }
                    }
                    Chosen {
                        objectName: "carouselClock"
                        label: Texts.get("screensaver_clock")
                        subtitle: Texts.get("screensaver_clock_hint")
                        value: page.model.showsClock
                        onChangeAsked: value => page.model.showsClock = value
                    }
                    Chosen {
                        objectName: "carouselBrand"
                        label: Texts.get("screensaver_brand")
                        subtitle: Texts.get("screensaver_brand_hint")
                        value: page.model.showsBrand
                        onChangeAsked: value => page.model.showsBrand = value
                    }
                    NoteBox {
                        text: Texts.get("screensaver_order")
                    }
                }
            }
        }
    }
    FileChooser {
        id: files

        title: Texts.get("screensaver_add")
        wanted: FileChooserModel.Files
        endings: ["png", "jpg", "jpeg", "webp"]
        onChosen: paths => page.model.add(paths)
    }
    ConfirmDialog {
        id: removal

        property string pictureId

        function ask(picture: var): void {
            pictureId = picture.id;
            message = Texts.get("screensaver_remove_effect") + "\n" + picture.name;
            open();
        }

        title: Texts.get("screensaver_remove_question")
        confirmLabel: Texts.get("screensaver_remove")
        onConfirmed: page.model.remove(pictureId)
    }
}
