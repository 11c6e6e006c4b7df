pragma Singleton
import QtQuick

// The texts of the chosen language. The application fills the table; a page names a text's key, and values for the
// {places} in it.
QtObject {
    property var table: null // nothing is said before it is there

    function get(key: string, values: var): string {
        const text = table ? table[key] : "";
        if (text === undefined) {
            console.warn("There is no text for", key);
            return key;
        }
        return values ? text.replace(/\{(\w+)\}/g, (place, name) => values[name] ?? place) : text;
    }
}
