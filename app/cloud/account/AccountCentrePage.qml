import QtQuick
import QtQuick.Layouts
import Kiosk.Cloud
import Kiosk.Ui

// Tells which store is signed in on this booth.
PageColumn {
    id: page

    required property AccountModel model

    widest: 840

    component Fact: RowLayout {
        id: fact

        required property string label
        required property string value

        Layout.minimumHeight: 28
        spacing: 8

        AppText {
            Layout.fillWidth: true
            role: AppText.Secondary
            text: fact.label
        }
        AppText {
            Layout.maximumWidth: 400
            role: AppText.Secondary
            color: Theme.text
            text: fact.value
            elide: Text.ElideMiddle
        }
    }

    PageHeader {
        title: Texts.get("account_title")
        leading: BackButton {
            text: Texts.get("account_back")
            onClicked: page.model.back()
        }
    }
    SectionCard {
        icon: "account-circle"
        title: Texts.get("account_store")

        RowLayout {
            spacing: 16

            Rectangle {
                implicitWidth: 64
                implicitHeight: 64
                radius: 32
                color: page.model.signedIn ? Theme.successTint : Theme.track

                Icon {
                    anchors.centerIn: parent
                    name: page.model.signedIn ? "store" : "account-outline"
                    size: 32
                    color: page.model.signedIn ? Theme.success : Theme.textMuted
                }
            }
            ColumnLayout {
                spacing: 4

                AppText {
                    objectName: "accountStore"
                    Layout.fillWidth: true
                    role: AppText.Heading
                    text: page.model.signedIn ? page.model.storeName || page.model.storeId : Texts.get("account_nobody")
                    wrapMode: Text.Wrap
                }
                AppText {
                    Layout.fillWidth: true
                    role: AppText.Secondary
                    text: page.model.signedIn ? Texts.get("account_here") : Texts.get("account_nobody_hint")
                    wrapMode: Text.Wrap
                }
            }
            AppButton {
                objectName: "accountSignIn"
                visible: !page.model.signedIn
                text: Texts.get("login_mode")
                onClicked: login.open()
            }
            AppButton {
                objectName: "accountSignOut"
                visible: page.model.signedIn
                kind: AppButton.Outlined
                text: Texts.get("account_sign_out")
                onClicked: leaving.open()
            }
        }
        Line {}
        Fact {
            visible: page.model.signedIn
            label: Texts.get("account_store_id")
            value: page.model.storeId
        }
        Fact {
            label: Texts.get("account_server")
            value: page.model.server
        }
        Fact {
            label: Texts.get("account_machine")
            value: page.model.machineId || Texts.get("account_loading")

            IconButton {
                objectName: "copyMachineId"
                enabled: page.model.machineId !== ""
                icon.name: "content-copy"
                text: Texts.get("account_machine_copy")
                onClicked: page.model.copyMachineId()
            }
        }
    }
    Dialog {
        id: login

        widest: 470
        padding: 28
        contentItem: LoginPanel {
            model: page.model.login
        }

        Connections {
            target: page.model.login

            function onSignedIn() {
                login.close();
            }
        }
    }
    ConfirmDialog {
        id: leaving

        title: Texts.get("account_sign_out_question")
        message: Texts.get("account_sign_out_hint")
        confirmLabel: Texts.get("account_sign_out")
        onConfirmed: page.model.signOut()
    }
}
