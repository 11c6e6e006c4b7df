import QtQuick

// White text over a picture. Its shadow is a second text: Qt 6.4 writes past its memory when it draws an emoji with a
// `style`, and names come from people.
AppText {
    id: front

    color: "white"

    AppText {
        z: -1
        x: 1
        y: 1
        width: front.width
        text: front.text
        font: front.font
        elide: front.elide
        horizontalAlignment: front.horizontalAlignment
        color: Theme.shadow
    }
}
