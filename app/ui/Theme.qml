pragma Singleton
import QtQuick

// The colours and measures that all pages share.
QtObject {
    readonly property color brand: "#C85432"
    readonly property color brandDark: "#9C3D25"
    readonly property color brandTint: "#F7E9E3"

    readonly property color text: "#252622"
    readonly property color textSecondary: "#74786F"
    readonly property color textMuted: "#8A8F85"
    readonly property color brandText: "white"

    readonly property color page: "#F6F8F2"
    readonly property color surface: "white"
    readonly property color outline: "#E5E5DD"
    readonly property color track: "#EBEDE4"
    readonly property color trackOff: "#D1D3CB"

    readonly property color danger: "#B44738"
    readonly property color dangerTint: "#FBECEA"
    readonly property color warning: "#A57636"
    readonly property color success: "#35765C"
    readonly property color successTint: "#E7F0EA"
    readonly property color gold: "#E3B768" // what is chosen on dark pages

    readonly property color veil: "#66000000" // over a page that waits for a dialog

    // Dark pages, with what lies over photos.
    readonly property color guestPage: "#1E1B19"
    readonly property color guestSurface: "#33342F"
    readonly property color guestBar: "#94000000"
    readonly property color shadow: "#80000000" // below words on a photo
    readonly property color guestText: "white"
    readonly property color guestHint: "#B3FFFFFF"

    readonly property int radius: 8
    readonly property int cardRadius: 12
    readonly property int gap: 16

    property real pageScale: 1 // LayoutScaler's: popups stand outside the pages and take their size from here

    // Guests stand two metres away: what their pages show grows with the screen.
    function guestZoom(page: Item): real {
        return Math.max(0.7, Math.min(page.width, page.height) / 800);
    }
}
