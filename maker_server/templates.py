"""Templates for the booths: the maker's for all, and those that a store publishes for its own booths.

Built-in templates have the same ids on every booth, so each store's lie apart. Their bundles lie in the storage.
"""
import asyncio
import json
import re
import time

from . import designs
from .server import Refused, member

LARGEST = 256 << 20


def add(server):
    storage = server.storage
    server.tables("""
        CREATE TABLE IF NOT EXISTS templates (id TEXT NOT NULL, store TEXT NOT NULL, version INTEGER NOT NULL,
            facts TEXT NOT NULL, published REAL NOT NULL, updated REAL NOT NULL, PRIMARY KEY (id, store));
    """)

    def key(store, id):
        return f"templates/{store or 'maker'}/{id}/template.json"

    def place(store, wish):
        """Where the template lies that a booth of this store calls templates/ID/template.json."""
        id = wish.split("/")[1]
        own = server.one("SELECT 1 FROM templates WHERE id = ? AND store = ?", id, store)
        return key(store if own else "", id)

    server.template_place = place

    def clock(seconds):
        return time.strftime("%Y-%m-%dT%H:%M:%SZ", time.gmtime(seconds))

    async def record(store, bundle):
        """A new version, which the stored bundle names as well."""
        template, id = member(bundle, "template", dict), member(bundle, "id", str)
        if not re.fullmatch(r"[\w.-]+", id) or member(template, "id", str) != id:
            raise Refused(400, "模板编号无效")
        known = server.one("SELECT * FROM templates WHERE id = ? AND store = ?", id, store)
        version, now = known["version"] + 1 if known else 1, time.time()
        facts = {"id": id, "name": member(template, "name", str), "layout": member(template, "layout", str, "grid4"),
                 "photoCount": member(template, "photoCount", int, 0), "series": member(bundle, "series", str, ""),
                 "group": member(bundle, "group", str, ""), "assetCount": len(member(bundle, "assets", dict))}
        stored = json.dumps({"id": id, "version": version, "template": template, "assets": bundle["assets"],
                             "series": facts["series"], "group": facts["group"]}, ensure_ascii=False).encode()
        await storage.ask("PUT", key(store, id), stored)
        server.run("INSERT OR REPLACE INTO templates VALUES (?, ?, ?, ?, ?, ?)", id, store, version,
                   json.dumps(facts | {"fileSize": len(stored)}), known["published"] if known else now, now)
        return version

    offering = asyncio.Lock()

    async def offer_designs():
        """The maker's own, when somebody first asks. Who asks meanwhile waits for all of them."""
        async with offering:
            known = {row["id"] for row in server.all("SELECT id FROM templates WHERE store = ''")}
            for bundle in designs.bundles_besides(known):
                await record("", bundle)

    @server.route("GET", "/api/templates/manifest")
    def manifest(call):
        store = call.machine()["store"]

        async def answer():
            await offer_designs()
            rows = server.all("SELECT * FROM templates WHERE store IN ('', ?) ORDER BY updated DESC", store)
            return {"templates": [json.loads(row["facts"]) | {
                "version": row["version"], "publishedAt": clock(row["published"]), "updatedAt": clock(row["updated"]),
                "free": True, "ownerStoreId": row["store"]} for row in rows]}

        return answer()

    @server.route("POST", "/api/templates/publish", largest=LARGEST)
    def publish(call):
        store = call.machine()["store"]

        async def answer():
            return {"version": await record(store, call.body)}

        return answer()

    @server.command
    async def template(file, copies="1"):
        """Offers a template that a booth has exported to all; with a number, so many that differ in their names only."""
        with open(file) as opened:
            exported = json.load(opened)
        bundle = exported if "template" in exported else {"id": exported["id"], "template": exported, "assets": {}}
        version = await record("", bundle)
        for number in range(2, int(copies) + 1):
            id, name = f"{bundle['id']}-{number}", f"{bundle['template']['name']} {number}"
            await record("", bundle | {"id": id, "template": bundle["template"] | {"id": id, "name": name}})
        return version
