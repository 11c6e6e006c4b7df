import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Templates
import Kiosk.TemplateScreens
import Kiosk.Ui

// The templates beside the canvas, in their series.
Rectangle {
    id: column

    required property TemplateEditorModel model
    readonly property EditorLibrary library: model.library

    color: Theme.surface

    component Chip: ChoiceChip {
        required property string series

        objectName: "series-" + series
        selected: column.library.filter === series
        onClicked: column.library.filter = series
    }

    ColumnLayout {
        anchors.fill: parent
        spacing: 0

        RowLayout {
            Layout.margins: 12
            spacing: 8

            Icon {
                name: "view-dashboard"
                size: 18
                color: Theme.brand
            }
            AppText {
                Layout.fillWidth: true
                role: AppText.Label
                text: Texts.get("tpl_library")
            }
            TagBadge {
                text: column.library.total
            }
        }
        RowLayout {
            Layout.leftMargin: 12
            spacing: 0

            TopBarStrip {
                Layout.fillWidth: true
                implicitHeight: 44

                Chip {
                    series: ""
                    text: Texts.get("tpl_all")
                }
                Repeater {
                    model: column.library.series

                    delegate: Chip {
                        required property var modelData

                        series: modelData.name
                        text: modelData.name
                    }
                }
                Chip {
                    visible: column.library.hasUnsorted
                    series: "__none"
                    text: Texts.get("tpl_unsorted")
                }
            }
            IconButton {
                objectName: "manageSeries"
                icon.name: "settings"
                text: Texts.get("tpl_manage_series")
                onClicked: management.open()
            }
        }
        ListView {
            id: list

            objectName: "editorTemplates"
            Layout.fillWidth: true
            Layout.fillHeight: true
            leftMargin: 12
            rightMargin: 12
            clip: true
            spacing: 8
            reuseItems: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollHandle {}
            model: column.library
            delegate: T.AbstractButton {
                id: row

                required property string templateId
                required property string name
                required property string layout
                required property int photos
                required property string series
                required property templatePreview preview
                required property bool current

                objectName: "template-" + templateId
                width: list.width - 24
                height: 78
                padding: 10
                text: name
                onClicked: column.library.open(templateId)

                background: Rectangle {
                    radius: Theme.radius
                    color: row.current ? Theme.brandTint : Theme.page
                    border.width: row.current || row.visualFocus ? 2 : 1
                    border.color: row.current || row.visualFocus ? Theme.brand : Theme.outline
                }
                contentItem: RowLayout {
                    spacing: 10

                    TemplateRenderer {
                        Layout.preferredWidth: 42
                        Layout.preferredHeight: 58
                        radius: 4
                        preview: row.preview
                    }
                    ColumnLayout {
                        spacing: 2

                        AppText {
                            Layout.fillWidth: true
                            role: AppText.Label
                            font.pixelSize: 12
                            text: row.name
                            color: row.current ? Theme.text : Theme.textSecondary
                            elide: Text.ElideRight
                        }
                        AppText {
                            Layout.fillWidth: true
                            role: AppText.Small
                            font.pixelSize: 10
                            text: row.layout + " · " + Texts.get("tpl_shots", {
                                count: row.photos
                            }) + (row.series === "" ? "" : " · " + row.series)
                            elide: Text.ElideRight
                        }
                    }
                }
            }
        }
        TopBarButton {
            objectName: "createBlank"
            once: true
            Layout.fillWidth: true
            Layout.margins: 12
            icon.name: "plus"
            text: Texts.get("tpl_new")
            onClicked: column.library.createBlank()
        }
    }
    SeriesDialog {
        id: management

        library: column.library
    }
}
