"""Photos that photographers send to their store's cloud, for a booth to print."""
import json
import secrets
import time
from pathlib import Path

from .server import Refused


def add(server):
    def summary(store, event):
        """What a booth gets to know of an event that it has never had."""
        told = [json.loads(row["counters"]) for row in
                server.all("SELECT counters FROM counters WHERE store = ? AND event = ?", store, event)]
        if not told:
            raise Refused(404, f"没有活动 {event}")
        totals = {name: sum(each[name] for each in told) for name in ("shotCount", "printedCount")}
        return told[-1] | totals | {"eventId": event, "storeId": store}

    server.summary = summary

    @server.command
    def deliver(folder, *wishes):
        """Sends a folder's photos for the event that changed last, to the booth of its store that was heard last. Wishes
        such as printCount=2 change what their event.json says; with machineId= each booth of the store prints them."""
        event = server.one("SELECT store, id FROM events ORDER BY updated DESC LIMIT 1")
        store = event["store"] if event else server.one("SELECT id FROM stores LIMIT 1")["id"]
        booth = server.one("SELECT id FROM machines WHERE store = ? ORDER BY seen DESC LIMIT 1", store)
        group = "pho_" + secrets.token_hex(16)
        photos = sorted(path for path in Path(folder).iterdir() if path.is_file())
        keys = [f"events/{group}/photo_{number}{path.suffix}" for number, path in enumerate(photos, 1)]
        delivery = {"source": "photographer", "storeId": store, "machineId": booth["id"] if booth else "",
                    "eventId": event["id"] if event else "", "printCount": 1,
                    "createdAt": time.strftime("%Y-%m-%d %H:%M"), "photos": keys}
        for wish in wishes:
            name, _, value = wish.partition("=")
            delivery[name] = json.loads(value) if value.isdigit() or value == "true" else value
        server.run("INSERT INTO groups (id, store, event) VALUES (?, ?, ?)", group, store, delivery["eventId"] or None)

        async def send():
            for key, path in zip(keys, photos):
                await server.storage.ask("PUT", key, path.read_bytes())
            await server.storage.ask("PUT", f"events/{group}/event.json", json.dumps(delivery).encode())
            return group

        return send()
