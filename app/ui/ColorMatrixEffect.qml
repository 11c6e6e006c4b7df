import QtQuick

// Draws `source` with its colours through a matrix: 20 numbers in four rows of red, green, blue, alpha and an offset
// from 0 to 255. Alpha stays as it is.
ShaderEffect {
    property Item source // not required: a layer fills it in only after the effect was made
    property var colors: [1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0]

    readonly property matrix4x4 matrix: Qt.matrix4x4(colors[0], colors[1], colors[2], colors[3], colors[5], colors[6], colors[7], colors[8], colors[10], colors[11], colors[12], colors[13], 0, 0, 0, 1)
    readonly property vector4d offset: Qt.vector4d(colors[4] / 255, colors[9] / 255, colors[14] / 255, 0)

    fragmentShader: Qt.resolvedUrl("colour_matrix.frag.qsb")
}
