import QtQuick
import QtQuick.Layouts
import Kiosk.AiStyles
import Kiosk.Ui

// All styles of the AI, each by what it makes of the same face. Besides them "none", and "follow" for the template's own.
Dialog {
    id: picker

    property string title
    property string hint
    property bool offersTemplate: false
    property string current

    signal chosen(string style)
    signal browsed // somebody is still choosing

    function ask(current: string) {
        picker.current = current;
        open();
        grid.positionViewAtIndex(Math.max(0, grid.model.indexOf(current)), GridView.Contain);
    }

    widest: 820
    height: Math.min(680, room.height)

    contentItem: ColumnLayout {
        spacing: 16

        RowLayout {
            spacing: 14

            Icon {
                name: "auto-fix"
                size: 32
                color: Theme.brand
            }
            ColumnLayout {
                spacing: 2

                AppText {
                    Layout.fillWidth: true
                    role: AppText.Title
                    text: picker.title
                }
                AppText {
                    Layout.fillWidth: true
                    visible: text !== ""
                    color: Theme.textSecondary
                    wrapMode: Text.Wrap
                    text: picker.hint
                }
            }
            AppButton {
                objectName: "closeStylesButton"
                Layout.alignment: Qt.AlignTop
                implicitWidth: 56
                implicitHeight: 56
                kind: AppButton.Plain
                font.pixelSize: 24
                icon.name: "close"
                onClicked: picker.close()
            }
        }
        GridView {
            id: grid

            readonly property int columns: Math.max(1, Math.min(5, Math.floor(width / 160)))

            objectName: "styles"
            Layout.fillWidth: true
            Layout.fillHeight: true
            Layout.rightMargin: -12 // the last column's gap
            cellWidth: Math.floor(width / columns)
            cellHeight: Math.round((cellWidth - 12) / 1.07) + 12
            clip: true
            onMovementStarted: picker.browsed()
            boundsBehavior: Flickable.StopAtBounds
            model: (picker.offersTemplate ? ["follow"] : []).concat("none", AiStyles.all)
            delegate: AiStyleTile {
                width: grid.cellWidth - 12
                height: grid.cellHeight - 12
                selected: modelData === picker.current
                onClicked: {
                    picker.close();
                    picker.chosen(modelData);
                }
            }

            FlickStop {
                list: grid
            }
        }
    }
}
