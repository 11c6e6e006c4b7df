import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// The shared controls in their states, for the people who build pages. Dialogs, bars and effects are in FrameGallery.
Rectangle {
    id: gallery

    property var model // pages have one; this one shows only itself

    color: Theme.page

    Row {
        anchors.fill: parent
        anchors.margins: 20
        spacing: 16

        Column {
            width: (parent.width - 32) / 3
            spacing: 12

            PageHeader {
                title: "控件一览"
                subtitle: "所有页面共用"

                HeaderChip {
                    icon.name: "information"
                    text: "版本 1.0"
                }
            }
            WrappingRow {
                Repeater {
                    model: [AppButton.Filled, AppButton.Outlined, AppButton.Plain]

                    delegate: Row {
                        id: kinds

                        required property int modelData

                        spacing: 8

                        AppButton {
                            kind: kinds.modelData
                            icon.name: "camera"
                            text: "拍摄"
                        }
                        AppButton {
                            kind: kinds.modelData
                            danger: true
                            text: "删除"
                        }
                        AppButton {
                            kind: kinds.modelData
                            busy: true
                            text: "保存"
                        }
                    }
                }
                AppButton {
                    enabled: false
                    text: "不可用"
                }
                IconButton {
                    icon.name: "refresh"
                }
                TopBarButton {
                    icon.name: "grid"
                    text: "网格"
                    selected: true
                }
                TopBarButton {
                    primary: true
                    text: "保存模板"
                }
                TopBarButton {
                    danger: true
                    text: "移除"
                }
                TagBadge {
                    text: "推荐"
                }
                StatusPill {
                    text: "已就绪"
                }
            }
            OptionSelector {
                options: ["浅色", "深色", "自动"]
                value: "浅色"
            }
            TabStrip {
                width: parent.width
                tabs: ["全部", "进行中", "已结束"]
            }
            RowLayout {
                width: parent.width

                CheckOption {
                    checked: true
                    text: "双面"
                }
                CheckOption {
                    text: "无边距"
                }
                ProgressLine {
                    Layout.fillWidth: true
                    value: 0.6
                }
                BusySpinner {}
            }
            ValueSlider {
                width: parent.width
                value: 0.4
            }
            NoteBox {
                text: "请先连接相机，再开始拍摄。"
            }
        }
        Column {
            width: (parent.width - 32) / 3
            spacing: 12

            PlainCard {
                InputField {
                    Layout.fillWidth: true
                    label: "活动名称"
                    placeholder: "例如：林先生与陈女士的婚礼"
                }
                InputField {
                    Layout.fillWidth: true
                    text: "12:75"
                    problem: "时间无效"
                }
                SyncedTextField {
                    Layout.fillWidth: true
                    value: "新婚快乐"
                }
                PercentField {
                    label: "缩放比例"
                    value: 33.333
                }
                DecimalField {
                    Layout.fillWidth: true
                    name: "X"
                    value: 12
                }
                DropDown {
                    Layout.fillWidth: true
                    model: ["4×6 英寸", "6×8 英寸"]
                }
            }
            Rectangle {
                width: parent.width
                height: 160
                radius: Theme.cardRadius
                color: Theme.text

                ColumnLayout {
                    anchors.fill: parent
                    anchors.margins: 12

                    OptionRow {
                        option: ({
                                id: "cam-1",
                                name: "Canon EOS R6",
                                detail: "USB"
                            })
                        selected: true
                    }
                    OptionRow {
                        option: ({
                                id: "cam-2",
                                name: "摄像头",
                                detail: "内置"
                            })
                    }
                }
            }
        }
        Column {
            width: (parent.width - 32) / 3
            spacing: 12

            SectionCard {
                icon: "printer"
                title: "打印"
                subtitle: "Printing"

                SettingRow {
                    label: "自动打印"
                    subtitle: "拍完后直接打印"

                    SettingsSwitch {
                        value: true
                    }
                }
                SettingRow {
                    label: "提示音"

                    SettingsSwitch {}
                }
                SettingsNavRow {
                    icon.name: "camera"
                    text: "相机"
                    subtitle: "连接与参数"
                }
            }
            DeviceStatusCard {
                text: "Canon EOS R6"
                prefix: "USB"
                kind: "相机"
                status: DeviceStatusCard.Online
                selected: true
                details: [
                    {
                        icon: "battery",
                        label: "电量",
                        value: "80 %"
                    }
                ]
            }
            CollapsibleSection {
                icon: "image-filter"
                title: "滤镜"
                count: 2
                resettable: true
                expanded: true

                AppText {
                    text: "胶片"
                }
            }
            EmptyStatePanel {
                anchors.horizontalCenter: parent.horizontalCenter
                icon: "calendar"
                title: "还没有活动"
                actionLabel: "新建活动"
            }
        }
    }
}
