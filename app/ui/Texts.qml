pragma Singleton
import QtQuick

// The texts of the chosen language. The application fills the table; pages read with the Chinese text beside the key, so
// that they also show something without it.
QtObject {
    property var table: ({})

    function get(key: string, fallback: string, values: var): string {
        const found = table[key];
        const text = found === undefined || found === key ? fallback : found;
        return values ? text.replace(/\{(\w+)\}/g, (place, name) => values[name] ?? place) : text;
    }
}
