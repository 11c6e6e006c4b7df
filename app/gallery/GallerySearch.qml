import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Ui
import Kiosk.Gallery

// Finds a print by the number on it, and chooses the order.
RowLayout {
    id: row

    required property GalleryList list

    readonly property var orders: [[GalleryList.NumberAsc, "number_asc"], [GalleryList.NumberDesc, "number_desc"], [GalleryList.PrintAsc, "print_asc"], [GalleryList.Newest, "newest"]]

    spacing: 10

    InputField {
        id: field

        objectName: "gallery-number-search"
        Layout.fillWidth: true
        Layout.maximumWidth: 520
        placeholder: Texts.get("gallery_search")
        icon: "magnify"
        input.rightPadding: 44
        onEdited: text => row.list.query = text

        IconButton {
            objectName: "gallery-search-clear"
            anchors.right: parent.right
            y: -1
            visible: field.text !== ""
            icon.name: "close"
            text: Texts.get("gallery_search_clear")
            onClicked: {
                field.text = "";
                row.list.query = "";
                field.input.forceActiveFocus();
            }
        }
    }
    AppButton {
        id: sortButton

        objectName: "gallery-sort"
        kind: AppButton.Outlined
        icon.name: "sort"
        text: Texts.get("gallery_sort_" + row.orders[row.list.order][1])
        onClicked: menu.open()

        Hint {
            visible: sortButton.hovered && !menu.visible
            text: Texts.get("gallery_sort")
        }
        MenuPopup {
            id: menu

            y: sortButton.height + 4
            width: 220

            contentItem: Column {
                Repeater {
                    model: row.orders
                    delegate: T.AbstractButton {
                        id: entry

                        required property var modelData

                        objectName: "gallery-sort-" + modelData[1]
                        width: 212
                        height: 48
                        onClicked: {
                            menu.close();
                            row.list.order = modelData[0];
                        }

                        contentItem: AppText {
                            leftPadding: 12
                            verticalAlignment: Text.AlignVCenter
                            role: AppText.Secondary
                            text: Texts.get("gallery_order_" + entry.modelData[1])
                            color: row.list.order === entry.modelData[0] ? Theme.brand : Theme.text
                        }
                        background: Rectangle {
                            radius: Theme.radius
                            color: entry.down || entry.hovered || entry.visualFocus ? Theme.page : "transparent"
                        }
                    }
                }
            }
        }
    }
    Item {
        Layout.fillWidth: true
    }
    AppText {
        role: AppText.Secondary
        text: Texts.get("gallery_count", {
            count: row.list.count
        })
    }
}
