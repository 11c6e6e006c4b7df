import QtQuick

// Before the title of a page that belongs to another one.
IconButton {
    objectName: "back"
    icon.name: "arrow-left"
    text: Texts.get("action_back")
}
