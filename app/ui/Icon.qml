import QtQuick

// An icon by its name in the font "Material Design Icons", such as "camera".
Text {
    property string name
    property int size: 20

    text: name in IconCodes.codes ? String.fromCharCode(IconCodes.codes[name]) : ""
    font.family: "Material Design Icons"
    font.pixelSize: size
    color: Theme.text
    horizontalAlignment: Text.AlignHCenter
    verticalAlignment: Text.AlignVCenter
}
