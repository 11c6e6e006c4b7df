import QtQuick
import Kiosk.Ui

// The shared dialogs, bars and effects, for the people who build pages. The other controls are in ControlGallery.
Rectangle {
    id: gallery

    property var model // pages have one; this one shows only itself

    color: Theme.page

    component Sample: Rectangle {
        width: 120
        height: 90
        gradient: Gradient {
            GradientStop {
                position: 0
                color: Theme.brand
            }
            GradientStop {
                position: 1
                color: Theme.success
            }
        }
    }

    StandingTopBar {
        id: top

        width: parent.width
    }
    Column {
        anchors.top: top.bottom
        anchors.topMargin: 20
        x: 20
        width: 400
        spacing: 20

        Row {
            spacing: 12

            WindowControls {
                canMaximize: true
            }
            PreviewScaleMenu {
                chosen: 0
            }
        }
        TopBarStrip {
            width: 200 // the rest can be scrolled to

            Repeater {
                model: ["网格", "对齐", "图层", "保存模板"]
                delegate: TopBarButton {
                    required property string modelData

                    text: modelData
                }
            }
        }
        DetailRow {
            width: parent.width
            icon: "battery"
            label: "电量"
            value: "80 %"
        }
        Row {
            spacing: 12

            RevealClip {
                width: 120
                height: 90

                Sample {}
            }
            ColorMatrixBox {
                width: 120
                height: 90
                colors: [0.3, 0.6, 0.1, 0, 0, 0.3, 0.6, 0.1, 0, 0, 0.3, 0.6, 0.1, 0, 0, 0, 0, 0, 1, 0]

                Sample {}
            }
            PopInEntrance {
                Sample {}
            }
        }
    }
    Item {
        id: right

        anchors.top: top.bottom
        anchors.bottom: bottom.top
        anchors.right: parent.right
        width: 800
    }
    ConfirmDialog {
        parent: right
        y: 20
        visible: true
        modal: false
        title: "删除活动"
        message: "照片会保留在文件夹中。"
        danger: true
    }
    DocumentDialog {
        parent: right
        y: 220
        height: 400
        visible: true
        modal: false
        document: ({
                title: "用户协议",
                version: "1.0",
                date: "2026-01-01",
                body: "第一条　照片属于拍摄的人。\n第二条　……"
            })
    }
    BottomNavBar {
        id: bottom

        anchors.bottom: parent.bottom
        width: parent.width
        route: "/events"
    }
}
