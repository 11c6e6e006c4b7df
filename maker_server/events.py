"""A store's list of events, which all its booths keep equal."""
import json
import secrets

from .server import Refused, member


def add(server):
    server.tables("""
        CREATE TABLE IF NOT EXISTS event_lists (store TEXT PRIMARY KEY REFERENCES stores, revision INTEGER NOT NULL,
            scope TEXT NOT NULL);
        CREATE TABLE IF NOT EXISTS events (store TEXT NOT NULL, id TEXT NOT NULL, updated INTEGER NOT NULL,
            event TEXT NOT NULL, PRIMARY KEY (store, id));
        CREATE TABLE IF NOT EXISTS deleted_events (store TEXT NOT NULL, id TEXT NOT NULL, time INTEGER NOT NULL,
            PRIMARY KEY (store, id));
    """)

    def state(store):
        server.run("INSERT OR IGNORE INTO event_lists VALUES (?, 1, ?)", store, secrets.token_hex(8))
        row = server.one("SELECT revision, scope FROM event_lists WHERE store = ?", store)
        return {"revision": row["revision"], "syncScope": row["scope"]}

    @server.route("GET", "/api/events")
    def read(call):
        store = call.machine()["store"]
        events = server.all("SELECT event FROM events WHERE store = ? ORDER BY rowid", store)
        deleted = server.all("SELECT id, time FROM deleted_events WHERE store = ?", store)
        return state(store) | {"events": [json.loads(row["event"]) for row in events],
                               "tombstones": {row["id"]: row["time"] for row in deleted}}

    @server.route("POST", "/api/events")
    def write(call):
        """The newest word on each event counts, be it a change or a deletion."""
        store = call.machine()["store"]
        events, deleted = call.member("events", list), call.member("deletedIds", dict)
        present = state(store)
        if (call.member("baseRevision", int, present["revision"]) != present["revision"]
                or call.member("syncScope", str, present["syncScope"]) != present["syncScope"]):
            raise Refused(409, "活动列表已被其他设备更新")
        changes = sum([put(store, event) for event in events] +
                      [delete(store, event, member(deleted, event, int)) for event in deleted])
        if changes:
            server.run("UPDATE event_lists SET revision = revision + 1 WHERE store = ?", store)
        return {"ok": True} | state(store)

    def put(store, event):
        name, updated = member(event, "eventId", str), member(event, "updatedAt", int, 0)
        if server.one("SELECT 1 FROM deleted_events WHERE store = ? AND id = ? AND time >= ?", store, name, updated):
            return False
        text = json.dumps(event)
        if server.one("SELECT 1 FROM events WHERE store = ? AND id = ? AND (updated > ? OR event = ?)", store, name,
                      updated, text):
            return False
        server.run("DELETE FROM deleted_events WHERE store = ? AND id = ?", store, name)
        server.run("INSERT INTO events VALUES (?, ?, ?, ?) ON CONFLICT DO UPDATE SET updated = excluded.updated, "
                   "event = excluded.event", store, name, updated, text)
        return True

    def delete(store, name, time):
        if server.one("SELECT 1 FROM events WHERE store = ? AND id = ? AND updated > ?", store, name, time):
            return False
        if server.one("SELECT 1 FROM deleted_events WHERE store = ? AND id = ? AND time >= ?", store, name, time):
            return False
        server.run("DELETE FROM events WHERE store = ? AND id = ?", store, name)
        server.run("INSERT OR REPLACE INTO deleted_events VALUES (?, ?, ?)", store, name, time)
        return True
