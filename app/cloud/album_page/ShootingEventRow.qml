import QtQuick
import QtQuick.Layouts
import Kiosk.Ui

// One event with its photos, and how far these are on their way to the cloud.
GridLayout {
    id: row

    required property var event // a SharedEvent

    readonly property string upload: event?.upload.state ?? ""
    readonly property bool wide: width >= 560

    signal codeAsked(var event)
    signal blessingsAsked(var event)
    signal albumAsked
    signal retryAsked

    Layout.fillWidth: true
    columns: wide ? 2 : 1
    columnSpacing: 12
    rowSpacing: 0

    ColumnLayout {
        Layout.minimumHeight: 44
        spacing: 2

        AppText {
            Layout.fillWidth: true
            role: AppText.Strong
            text: row.event?.name || row.event?.time || ""
            elide: Text.ElideRight
        }
        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: Texts.get("album_event_facts", {
                time: row.event?.time ?? "",
                count: row.event?.photos ?? 0
            })
            elide: Text.ElideRight
        }
    }
    RowLayout {
        Layout.alignment: Qt.AlignRight
        spacing: 4

        BusySpinner {
            visible: row.upload === "uploading"
            size: 16
        }
        Icon {
            visible: row.upload === "success"
            name: "cloud-check"
            size: 18
            color: Theme.success
        }
        AppText {
            visible: row.upload !== "" && row.upload !== "failed"
            rightPadding: 8
            role: AppText.Secondary
            color: row.upload === "success" ? Theme.success : Theme.textSecondary
            text: row.upload === "uploading" ? Math.floor(row.event.upload.progress * 100) + " %" : row.upload === "success" ? Texts.get("album_synced") : Texts.get("album_partly_synced")
        }
        AppButton {
            objectName: row.objectName + "Retry"
            implicitHeight: 44
            visible: row.upload === "failed"
            kind: AppButton.Plain
            danger: true
            icon.name: "alert-circle"
            text: Texts.get("album_sync_failed")
            onClicked: row.retryAsked()
        }
        AppButton {
            objectName: row.objectName + "Open"
            kind: AppButton.Outlined
            text: Texts.get("album_event_open")
            onClicked: row.albumAsked()
        }
        ShootingEventMenu {
            objectName: row.objectName + "More"
            event: row.event
            onCodeAsked: event => row.codeAsked(event)
            onBlessingsAsked: event => row.blessingsAsked(event)
        }
    }
}
