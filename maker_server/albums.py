"""The photos that booths bring to their store's albums. They go straight to the storage; this says who may read and
write what there, and which photos an event has.

A group is the photos of one guest session. It belongs to the store that wrote to it first, and to the event that its
event.json names.
"""
import base64
import json
import re
from urllib.parse import quote

from aiohttp import web

from .server import Refused, digest, member

GROUP = r"\d{8}_\d{6}|pho_[0-9a-f]{32}(?:[0-9a-f]{32})?"
KEY = re.compile(rf"events/({GROUP})/(?:[a-z]+/)?[^/]+")
PHOTO = re.compile(rf"events/({GROUP})/[a-z]+/[^/]+")
COUNTERS = re.compile(r"counters/([\w-]+)\.json")
TEMPLATE = re.compile(r"templates/[\w.-]+/template\.json")


class Albums:
    def __init__(self, server):
        self.server, self.storage = server, server.storage
        server.tables("""
            CREATE TABLE IF NOT EXISTS groups (id TEXT PRIMARY KEY, store TEXT NOT NULL REFERENCES stores, event TEXT,
                name TEXT);
        """)

    def check(self, store, key, writes=False):
        found = KEY.fullmatch(key)
        if not found:
            raise Refused(400, f"对象地址无效 {key}")
        if writes:
            self.server.run("INSERT OR IGNORE INTO groups (id, store) VALUES (?, ?)", found[1], store)
        group = self.server.one("SELECT store FROM groups WHERE id = ?", found[1])
        if group and group["store"] != store:
            raise Refused(403, "该拍摄组属于其他门店")

    async def learn_events(self):
        """Reads the manifests of the groups whose event isn't known yet."""
        for group in self.server.all("SELECT id FROM groups WHERE event IS NULL"):
            try:
                manifest = json.loads(await self.storage.ask("GET", f"events/{group['id']}/event.json"))
            except Refused:
                continue
            self.server.run("UPDATE groups SET event = ?, name = ? WHERE id = ?", manifest["eventId"],
                            manifest.get("eventName", ""), group["id"])

    async def photos(self, groups):
        """The keys of these groups' photos, by group."""
        found = {group: [] for group in groups}
        for key in await self.storage.all_objects("events/"):
            if (photo := PHOTO.fullmatch(key)) and photo[1] in found:
                found[photo[1]].append(key)
        return found

    async def of_store(self, store):
        """The store's events, each with its name and its photos' keys."""
        await self.learn_events()
        groups = self.server.all("SELECT * FROM groups WHERE store = ? AND event IS NOT NULL ORDER BY id DESC", store)
        photos = await self.photos([group["id"] for group in groups])
        events = {}
        for group in groups:
            event = events.setdefault(group["event"], {"name": group["name"], "photos": []})
            event["photos"] += photos[group["id"]]
        return events


def add(server):
    albums = server.albums = Albums(server)
    storage = server.storage

    @server.route("POST", "/api/oss/presign")
    def presign(call):
        store, items, summaries = call.machine()["store"], [], {}
        for wish in call.member("keys", list):
            key = member(wish, "key", str)
            if wish.get("method") == "GET":
                if TEMPLATE.fullmatch(key):
                    place = server.template_place(store, key)
                elif event := COUNTERS.fullmatch(key):
                    place, summaries[key] = key, server.summary(store, event[1])
                else:
                    place = key
                    albums.check(store, key)
                items.append({"key": key, "downloadUrl": storage.signed("GET", place)})
            else:
                if odd := wish.keys() - {"key", "contentType", "size"}:
                    raise Refused(400, f"字段 {min(odd)} 不属于上传")
                albums.check(store, key, writes=True)
                member(wish, "size", int)
                sent = {"content-type": member(wish, "contentType", str)}
                items.append({"key": key, "uploadUrl": storage.signed("PUT", key, sent)})

        async def answer():
            for key, summary in summaries.items():
                await storage.ask("PUT", key, json.dumps(summary).encode())
            return {"ok": True, "items": items}

        return answer()

    @server.route("POST", "/api/oss/list")
    def listing(call):
        prefix, store = call.member("prefix", str), call.machine()["store"]
        if prefix not in ("events/", "events/pho_"):
            albums.check(store, prefix + "any")
        own = {group["id"] for group in server.all("SELECT id FROM groups WHERE store = ?", store)}

        async def read():
            objects, cursor = await storage.objects(prefix, call.member("maxKeys", int), call.member("cursor", str, ""))
            return {"ok": True, "keys": [key for key in objects if key.split("/")[1] in own], "nextCursor": cursor}

        return read()

    @server.route("POST", "/api/machine/album-published")
    def published(call):
        albums.check(call.machine()["store"], f"events/{call.member('stamp', str)}/meta.json")
        return {"ok": True}

    @server.route("POST", "/api/machine/photographer-number")
    def number(call):
        """Under which number people know a photographer's photo. Here the manifest tells it as well."""
        albums.check(call.machine()["store"], f"events/{call.member('stamp', str)}/event.json")
        if not call.member("sourceNumber", str):
            raise Refused(400, "照片编号为空")
        return {"ok": True}

    def caller(call):
        return call.signed_in_store() or call.machine()["store"]

    @server.route("GET", "/api/store/workspace/albums")
    def list_albums(call):
        store = caller(call)

        async def read():
            events = await albums.of_store(store)
            return {"albums": [{"eventId": id, "eventName": event["name"], "photoCount": len(event["photos"])}
                               for id, event in events.items()]}

        return read()

    @server.route("GET", "/api/store/workspace/albums/{event}")
    def one_album(call):
        store, id = caller(call), call.request.match_info["event"]

        async def read():
            event = (await albums.of_store(store)).get(id)
            if not event:
                raise Refused(404, "没有这个云相册")
            return {"eventId": id, "eventName": event["name"],
                    "photos": [{"key": key, "previewUrl": "/api/store/workspace/photos/" + quote(key),
                                "url": "/api/store/workspace/photos/" + quote(key)} for key in event["photos"]]}

        return read()

    @server.route("GET", "/api/store/workspace/photos/{key:.+}")
    def photo(call):
        key = call.request.match_info["key"]
        albums.check(caller(call), key)

        async def read():
            return web.Response(body=await storage.ask("GET", key), content_type="image/jpeg")

        return read()

    @server.route("DELETE", "/api/store/workspace/albums/{event}/photos")
    def remove(call):
        store, keys = caller(call), call.member("keys", list)
        for key in keys:
            albums.check(store, str(key))

        async def work():
            for key in keys:
                await storage.ask("DELETE", key)
            return {"ok": True}

        return work()

    @server.route("POST", "/api/store/workspace/albums/{event}/photos")
    def put(call):
        store, id, data = caller(call), call.request.match_info["event"], call.member("data", str)
        content = base64.b64decode(data, validate=True)
        group = "pho_" + digest(f"{store}/{id}")[:32]  # what people add to an event by hand
        albums.check(store, f"events/{group}/event.json", writes=True)

        async def work():
            known = (await albums.of_store(store)).get(id)
            if not known:
                raise Refused(404, "没有这个云相册")
            manifest = json.dumps({"eventId": id, "eventName": known["name"]}).encode()
            await storage.ask("PUT", f"events/{group}/event.json", manifest)
            await storage.ask("PUT", f"events/{group}/original/{digest(data)[:16]}.jpg", content)
            return {"ok": True}

        return work()

    @server.command
    def objects(prefix):
        """What lies in the storage: each key with its MD5 digest."""
        return storage.all_objects(prefix)
