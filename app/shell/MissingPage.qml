import QtQuick

// Stands behind a route whose page isn't there.
Item {
    id: page

    required property string title
    required property bool broken

    signal closePage(var result)

    Column {
        anchors.centerIn: parent
        spacing: 16

        Text {
            anchors.horizontalCenter: parent.horizontalCenter
            text: page.title
            font.pixelSize: 26
            font.weight: Font.DemiBold
        }
        Text {
            anchors.horizontalCenter: parent.horizontalCenter
            text: page.broken ? "这个页面打不开，原因见运行日志。" : "这个页面还没有做好。"
        }
    }
}
