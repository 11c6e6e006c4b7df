import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Kiosk.Cloud
import Kiosk.Ui

// Signs in with phone number and password, or makes an account.
ColumnLayout {
    id: panel

    required property LoginModel model

    readonly property bool idle: !model.busy && !model.sendingCode

    function submit(): void {
        model.submit({
            phone: phone.text,
            password: password.text,
            name: name.text,
            code: code.text,
            agreed: agreed.checked
        });
    }
    function read(id: string): void {
        viewer.openLegal(id, model.documentText(id));
    }

    spacing: 14

    Connections {
        target: panel.model

        function onCodeUnwanted() {
            code.text = "";
        }
        function onSignedIn() {
            password.text = "";
            code.text = "";
        }
    }
    component DocumentLink: AppButton {
        required property string document

        objectName: "read-" + document
        kind: AppButton.Plain
        horizontalPadding: 4
        font.pixelSize: 12
        text: Texts.get("login_" + document)
        onClicked: panel.read(document)
    }

    component Words: AppText {
        Layout.fillWidth: true
        wrapMode: Text.Wrap
    }

    ColumnLayout {
        spacing: 4

        Words {
            font.pixelSize: 23
            font.weight: Font.Bold
            text: panel.model.registering ? Texts.get("login_title_new") : Texts.get("login_title")
        }
        Words {
            role: AppText.Secondary
            text: panel.model.registering ? Texts.get("login_hint_new") : Texts.get("login_hint")
        }
    }
    Rectangle {
        Layout.fillWidth: true
        implicitHeight: 48
        radius: 10
        color: Theme.track

        RowLayout {
            anchors.fill: parent
            anchors.margins: 4
            spacing: 4

            Repeater {
                model: [false, true]
                delegate: LoginModeTab {
                    required property bool modelData

                    objectName: modelData ? "loginNew" : "loginKnown"
                    enabled: panel.idle
                    selected: panel.model.registering === modelData
                    text: modelData ? Texts.get("login_mode_new") : Texts.get("login_mode")
                    onClicked: panel.model.registering = modelData
                }
            }
        }
    }
    RowLayout {
        visible: !panel.model.registering
        Layout.alignment: Qt.AlignHCenter

        DocumentLink {
            document: "agreement"
        }
        DocumentLink {
            document: "privacy"
        }
    }
    InputField {
        id: phone

        objectName: "loginPhone"
        Layout.fillWidth: true
        enabled: panel.idle
        label: Texts.get("login_phone")
        placeholder: Texts.get("login_phone_hint")
        maximumLength: 11
        inputMethodHints: Qt.ImhDialableCharactersOnly
        onAccepted: password.input.forceActiveFocus()
    }
    InputField {
        id: password

        objectName: "loginPassword"
        Layout.fillWidth: true
        enabled: !panel.model.busy
        label: panel.model.registering ? Texts.get("login_password_new") : Texts.get("login_password")
        placeholder: panel.model.registering ? Texts.get("login_password_new_hint") : Texts.get("login_password_hint")
        echoMode: shown.checked ? TextInput.Normal : TextInput.Password
        input.rightPadding: 48
        onAccepted: panel.submit()

        IconButton {
            id: shown

            objectName: "loginShowPassword"
            anchors.right: parent.right
            anchors.bottom: parent.bottom
            checkable: true
            icon.name: checked ? "eye" : "eye-off"
            text: checked ? Texts.get("login_hide") : Texts.get("login_show")
        }
    }
    InputField {
        id: name

        objectName: "loginName"
        Layout.fillWidth: true
        visible: panel.model.registering
        enabled: !panel.model.busy
        label: Texts.get("login_name")
        placeholder: Texts.get("login_name_hint")
        maximumLength: 30
    }
    RowLayout {
        visible: panel.model.registering
        spacing: 10

        InputField {
            id: code

            objectName: "loginCode"
            Layout.fillWidth: true
            enabled: !panel.model.busy
            label: Texts.get("login_code")
            placeholder: Texts.get("login_code_hint")
            maximumLength: 6
            inputMethodHints: Qt.ImhDigitsOnly
        }
        AppButton {
            objectName: "loginSendCode"
            Layout.alignment: Qt.AlignBottom
            kind: AppButton.Outlined
            enabled: panel.idle && panel.model.codePause === 0
            text: panel.model.sendingCode ? Texts.get("login_code_sending") : panel.model.codePause > 0 ? Texts.get("login_code_again", {
                seconds: panel.model.codePause
            }) : Texts.get("login_code_send")
            onClicked: panel.model.sendCode(phone.text)
        }
    }
    WrappingRow {
        visible: panel.model.registering
        spacing: 0

        CheckOption {
            id: agreed

            objectName: "loginAgreed"
            enabled: !panel.model.busy
            text: Texts.get("login_agree")
        }
        DocumentLink {
            height: 44
            document: "agreement"
        }
        AppText {
            height: 44
            role: AppText.Small
            text: Texts.get("login_and")
            verticalAlignment: Text.AlignVCenter
        }
        DocumentLink {
            height: 44
            document: "privacy"
        }
    }
    Words {
        objectName: "loginProblem"
        visible: text !== ""
        role: AppText.Secondary
        color: Theme.danger
        text: panel.model.problem
    }
    AppButton {
        objectName: "loginSubmit"
        Layout.fillWidth: true
        implicitHeight: 50
        enabled: panel.idle
        text: panel.model.busy ? Texts.get("login_connecting") : panel.model.registering ? Texts.get("login_submit_new") : Texts.get("login_submit")
        onClicked: panel.submit()
    }
    Words {
        visible: !panel.model.registering
        role: AppText.Small
        font.pixelSize: 11
        text: Texts.get("login_footnote")
        horizontalAlignment: Text.AlignHCenter
    }
    DocumentDialog {
        id: viewer
    }
}
