import QtQuick

// Text in one of the house's styles.
Text {
    id: control

    enum Role { Display, Title, Heading, Section, Strong, Label, Body, Secondary, Small, Caption }

    property int role: AppText.Body

    readonly property var look: [
        [36, Font.DemiBold, -0.4, 1.2, Theme.text],
        [26, Font.DemiBold, -0.3, 1.25, Theme.text],
        [22, Font.DemiBold, 0, 1.3, Theme.text],
        [18, Font.DemiBold, 0, 1.35, Theme.text],
        [15, Font.DemiBold, 0, 1.4, Theme.text],
        [14, Font.DemiBold, 0, 1.2, Theme.text],
        [15, Font.Normal, 0, 1.5, Theme.text],
        [13, Font.Normal, 0, 1.5, Theme.textSecondary],
        [12, Font.Normal, 0, 1.5, Theme.textSecondary],
        [12, Font.DemiBold, 0.3, 1.2, Theme.textSecondary]
    ][role]

    font.pixelSize: look[0]
    font.weight: look[1]
    font.letterSpacing: look[2]
    color: look[4]
    textFormat: Text.PlainText // names come from people
    // Times the font's own height, which is 1.45; a single line keeps its middle. lineCount would follow from it.
    lineHeight: (wrapMode !== Text.NoWrap && implicitWidth > width) || text.includes("\n") ? look[3] / 1.45 : 1
}
