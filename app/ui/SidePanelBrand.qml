import QtQuick
import QtQuick.Templates as T

// The booth's name and whose it is; leads to the account.
T.AbstractButton {
    id: brand

    required property string storeName

    objectName: "account-brand-entry"
    implicitHeight: 72

    contentItem: Item {
        Rectangle {
            id: logo

            x: 16
            anchors.verticalCenter: parent.verticalCenter
            width: 36
            height: 36
            radius: 10
            color: Theme.brand

            Text {
                anchors.centerIn: parent
                text: "晴"
                font.pixelSize: 18
                font.weight: Font.DemiBold
                color: Theme.brandText
            }
        }
        Column {
            anchors.left: logo.right
            anchors.leftMargin: 10
            anchors.right: arrow.left
            anchors.verticalCenter: parent.verticalCenter
            spacing: 2

            AppText {
                width: parent.width
                role: AppText.Strong
                text: Texts.get("brand_name")
                elide: Text.ElideRight
            }
            AppText {
                width: parent.width
                role: AppText.Caption
                color: Theme.text
                text: brand.storeName || Texts.get("account_sign_in")
                elide: Text.ElideRight
            }
        }
        Icon {
            id: arrow

            anchors.right: parent.right
            anchors.rightMargin: 10
            anchors.verticalCenter: parent.verticalCenter
            name: "chevron-right"
            size: 16
            color: Theme.textMuted
        }
    }
}
