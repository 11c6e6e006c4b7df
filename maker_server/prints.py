"""What each booth has shot and printed at an event, so that all booths of the store count the same."""
import json

from .server import member


def add(server):
    server.tables("""
        CREATE TABLE IF NOT EXISTS counters (store TEXT NOT NULL, event TEXT NOT NULL, machine TEXT NOT NULL,
            counters TEXT NOT NULL, PRIMARY KEY (store, event, machine));
        CREATE TABLE IF NOT EXISTS print_records (store TEXT NOT NULL, event TEXT NOT NULL, machine TEXT NOT NULL,
            id TEXT NOT NULL, revision INTEGER NOT NULL, record TEXT NOT NULL, PRIMARY KEY (store, event, machine, id));
        CREATE TABLE IF NOT EXISTS print_baselines (store TEXT NOT NULL, event TEXT NOT NULL, machine TEXT NOT NULL,
            copies INTEGER NOT NULL, PRIMARY KEY (store, event, machine));
    """)

    @server.route("POST", "/api/machine/counters")
    def count(call):
        machine, event = call.machine(), call.member("eventId", str)
        kinds = {"eventName": str, "shotCount": int, "printedCount": int, "status": str}
        counters = {name: call.member(name, kind) for name, kind in kinds.items()}
        server.run("INSERT OR REPLACE INTO counters VALUES (?, ?, ?, ?)", machine["store"], event, machine["id"],
                   json.dumps(counters))
        return {"ok": True}

    def revision(store, event):
        return server.one("SELECT coalesce(max(revision), 0) AS last FROM print_records WHERE store = ? AND event = ?",
                          store, event)["last"]

    @server.route("POST", "/api/machine/print-records")
    def report(call):
        machine, event = call.machine(), call.member("eventId", str)
        call.member("completedCopies", int)
        # A machine's first word on what it printed before it kept records. Later ones contain what others said.
        server.run("INSERT OR IGNORE INTO print_baselines VALUES (?, ?, ?, ?)", machine["store"], event, machine["id"],
                   call.member("legacyBaseline", int))
        next_revision = revision(machine["store"], event) + 1
        for record in call.member("records", list):
            server.run("INSERT OR REPLACE INTO print_records VALUES (?, ?, ?, ?, ?, ?)", machine["store"], event,
                       machine["id"], member(record, "recordId", str), next_revision, json.dumps(record))
        return {"ok": True}

    @server.route("GET", "/api/machine/print-records")
    def read(call):
        store, event = call.machine()["store"], call.query("eventId")
        rows = server.all("SELECT machine, record FROM print_records WHERE store = ? AND event = ? AND revision > ? "
                          "ORDER BY revision, rowid", store, event, call.number("after"))
        baseline = server.one("SELECT coalesce(sum(copies), 0) AS copies FROM print_baselines WHERE store = ? AND event = ?",
                              store, event)["copies"]
        records = [json.loads(row["record"]) | {"machineId": row["machine"]} for row in rows]
        return {"events": [{"eventId": event, "revision": revision(store, event), "legacyBaseline": baseline,
                            "records": records}]}
