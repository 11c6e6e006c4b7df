import QtQuick
import QtQuick.Templates as T
import Kiosk.Templates
import Kiosk.Ui

// One event of the list: what its guests will see, its facts, and what can be done with it. Lists are long, so it is
// made of plain items with places of their own, and what is heavy comes a moment later.
Rectangle {
    id: card

    required property string eventId
    required property string name
    required property string subtitle
    required property string day
    required property string place
    required property string status
    required property bool isOpen
    required property string folder
    required property int shots
    required property int prints
    required property bool isActive
    required property bool isBusy
    required property url picture
    required property var design // its TemplatePreview; undefined: the event has no template
    required property int templateCount
    required property var templates // EventTag
    required property var printers
    required property bool isNarrow

    signal editAsked
    signal deleteAsked
    signal startAsked
    signal codeAsked
    signal statusAsked(Item menu)

    readonly property color accent: isOpen ? Theme.success : Theme.brand

    radius: Theme.cardRadius
    color: Theme.surface
    border.width: isActive ? 2 : 1
    border.color: isActive ? Theme.brand : Theme.outline

    component Fact: Item {
        id: fact

        property string icon
        property alias text: words.text
        property alias elide: words.elide

        height: 20

        Icon {
            anchors.verticalCenter: parent.verticalCenter
            name: fact.icon
            size: 16
            color: Theme.textMuted
        }
        AppText {
            id: words

            x: 22
            anchors.verticalCenter: parent.verticalCenter
            width: parent.width - x
            role: AppText.Secondary
            elide: Text.ElideMiddle
        }
    }
    component Count: Item {
        id: count

        property string icon
        property string label
        property string value

        height: 44

        Icon {
            anchors.verticalCenter: parent.verticalCenter
            name: count.icon
            color: card.accent
        }
        AppText {
            x: 30
            role: AppText.Small
            text: count.label
        }
        AppText {
            x: 30
            y: 20
            role: AppText.Label
            text: count.value
        }
    }
    component Tags: ListView {
        id: tags

        property color colour: card.accent
        property string icon

        height: 28
        orientation: ListView.Horizontal
        spacing: 6
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        delegate: Rectangle {
            id: tag

            required property var modelData

            width: Math.min(label.implicitWidth + label.x + 10, tags.width)
            height: 26
            radius: 13
            color: modelData.isMarked ? Qt.rgba(tags.colour.r, tags.colour.g, tags.colour.b, 0.1) : Theme.surface
            border.color: modelData.isMarked ? tags.colour : Theme.outline

            Icon {
                x: 8
                anchors.verticalCenter: parent.verticalCenter
                name: tags.icon
                size: 14
                color: label.color
            }
            AppText {
                id: label

                x: tags.icon === "" ? 10 : 26
                anchors.verticalCenter: parent.verticalCenter
                width: parent.width - x - 10
                role: AppText.Small
                color: tag.modelData.isMarked ? tags.colour : Theme.textSecondary
                text: tag.modelData.text
                elide: Text.ElideRight
            }
        }
    }

    Rectangle { // what guests will see
        x: 6
        y: 6
        width: parent.width - 12
        height: 134
        radius: 7
        color: Theme.track

        Icon {
            anchors.centerIn: parent
            visible: card.design === undefined && !picture.visible
            name: "calendar-text"
            size: 48
            color: Theme.textMuted
        }
        Loader {
            anchors.fill: parent
            anchors.margins: 6
            asynchronous: true
            active: card.design !== undefined && (picture.status === Image.Null || picture.status === Image.Error)
            sourceComponent: TemplateRenderer {
                preview: card.design
            }
        }
        Image {
            id: picture

            anchors.fill: parent
            visible: status === Image.Ready
            source: card.picture
            sourceSize.width: 640
            fillMode: Image.PreserveAspectCrop
            autoTransform: true
            asynchronous: true
        }
        TagBadge { // not beside the status, which is wide in some languages
            anchors.right: parent.right
            anchors.rightMargin: 12
            y: 12
            visible: card.isActive
            overPicture: true
            text: Texts.get("event_active")
        }
    }
    EventStatusMenu {
        objectName: "event-status-menu-" + card.eventId
        x: 18
        y: 146
        status: card.status
        isOpen: card.isOpen
        enabled: !card.isBusy
        onClicked: card.statusAsked(this)
    }
    TagBadge {
        anchors.right: parent.right
        anchors.rightMargin: 18
        y: 156
        visible: card.templateCount > 1
        colour: Theme.textSecondary
        text: Texts.get("event_template_count", {
            count: card.templateCount
        })
    }
    Column {
        x: 18
        y: 196
        width: parent.width - 36
        spacing: 8

        AppText {
            width: parent.width
            role: AppText.Section
            text: card.name
            elide: Text.ElideRight
        }
        AppText {
            width: parent.width
            visible: text !== ""
            role: AppText.Small
            text: card.subtitle
            elide: Text.ElideRight
        }
        Row {
            spacing: 14

            Fact {
                width: 104
                icon: "calendar"
                text: card.day
            }
            Fact {
                width: card.width - 154
                visible: card.place !== ""
                icon: "map-marker"
                text: card.place
                elide: Text.ElideRight
            }
        }
        Tags {
            width: parent.width
            visible: card.templates.length > 0
            model: card.templates
        }
        Fact {
            width: parent.width
            icon: "folder-outline"
            text: card.folder
        }
    }
    Rectangle {
        id: counts

        x: 12
        anchors.bottom: parent.bottom
        anchors.bottomMargin: card.isNarrow ? 110 : 60 // two rows of buttons, or one
        width: parent.width - 24
        height: 116
        radius: Theme.radius
        color: Theme.page

        Count {
            x: 12
            y: 8
            icon: "camera"
            label: Texts.get("event_shots")
            value: Texts.get("event_sheets", {
                count: card.shots
            })
        }
        Count {
            x: parent.width / 2
            y: 8
            icon: "printer"
            label: Texts.get("event_prints")
            value: Texts.get("event_sheets", {
                count: card.prints
            })
        }
        Fact {
            x: 12
            y: card.printers.length > 0 ? 54 : 74
            width: parent.width - 24
            icon: "printer"
            text: card.printers.length > 0 ? Texts.get("event_printers", {
                count: card.printers.length
            }) : Texts.get("event_printers_none")
        }
        Tags {
            x: 12
            y: 80
            width: parent.width - 24
            visible: card.printers.length > 0
            colour: Theme.brand
            icon: "printer"
            model: card.printers
        }
    }
    Grid { // on a narrow card the main button goes below the others
        anchors.right: parent.right
        anchors.rightMargin: 12
        anchors.top: counts.bottom
        anchors.topMargin: 6
        columns: card.isNarrow ? 1 : 2
        horizontalItemAlignment: Grid.AlignRight
        spacing: 8

        Row {
            spacing: 8

            AppButton {
                objectName: "album-code-" + card.eventId
                kind: AppButton.Plain
                icon.name: "qrcode"
                text: Texts.get("event_album_code")
                onClicked: card.codeAsked()
            }
            AppButton {
                objectName: "edit-" + card.eventId
                kind: AppButton.Plain
                icon.name: "pencil"
                text: Texts.get("event_edit")
                onClicked: card.editAsked()
            }
            AppButton {
                objectName: "delete-" + card.eventId
                kind: AppButton.Plain
                danger: true
                enabled: !card.isBusy
                icon.name: "delete"
                text: Texts.get("event_delete")
                onClicked: card.deleteAsked()
            }
        }
        AppButton {
            objectName: "start-" + card.eventId
            visible: card.isOpen
            enabled: !card.isBusy
            icon.name: "play"
            text: Texts.get("event_start")
            onClicked: card.startAsked()
        }
    }
}
