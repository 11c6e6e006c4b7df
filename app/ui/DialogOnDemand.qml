import QtQuick

// A dialog that is made when somebody first wants it, so that its page opens faster. It has no place on the page itself.
Loader {
    function make(): QtObject {
        active = true;
        return item;
    }

    active: false
    visible: false
}
