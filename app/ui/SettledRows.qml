import QtQuick

// How many rows of a list that changes by itself take a tap. For half a second after some have come or gone, one on the
// rows behind them was meant for a neighbour.
Connections {
    id: rows

    property real count: Infinity

    readonly property Timer rest: Timer {
        interval: 500
        onTriggered: rows.count = Infinity
    }

    function moved(first: int): void {
        count = Math.min(count, first);
        rest.restart();
    }
    function onRowsInserted(parent: var, first: int): void {
        moved(first);
    }
    function onRowsRemoved(parent: var, first: int): void {
        moved(first);
    }
}
