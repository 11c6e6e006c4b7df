"""What guests see behind the codes on the booth's screens and prints."""
import mimetypes

from aiohttp import web

from .albums import PHOTO
from .pages import ALBUM, page
from .server import Refused

KINDS = ["composed", "aistyle", "gif", "beauty", "original"]  # prints first
SHOWN = (".jpg", ".jpeg", ".png", ".webp", ".gif", ".mp4")  # by all phones


def add(server):
    albums, storage = server.albums, server.storage

    @server.route("GET", "/e/{group}")
    def session(call):
        group = call.request.match_info["group"]
        if not server.one("SELECT 1 FROM groups WHERE id = ?", group):
            raise Refused(404, "没有这个相册")
        return web.Response(status=302, headers={"Location": f"{storage.address}/events/{group}/index.html"})

    @server.route("GET", "/a/{event}")
    async def event(call):
        """The page puts the photo first whose number is in the address."""
        await albums.learn_events()
        groups = server.all("SELECT * FROM groups WHERE event = ? ORDER BY id DESC", call.request.match_info["event"])
        photos = await albums.photos([group["id"] for group in groups])
        title = next((group["name"] for group in groups if group["name"]), "活动相册")
        photos = {id: [key.split("/")[2:] for key in keys if key.lower().endswith(SHOWN)] for id, keys in photos.items()}
        sessions = [{"id": id, "time": time_of(id), "photos": sorted(shown, key=order)} for id, shown in photos.items() if shown]
        return page("album", title + " · 云相册", {"isEvent": True, "title": title, "sessions": sessions, "files": "/p/"}, ALBUM)

    @server.route("GET", "/p/{photo:.+}")
    async def photo(call):
        key = "events/" + call.request.match_info["photo"]
        if not PHOTO.fullmatch(key):
            raise Refused(404, "没有这张照片")
        return web.Response(body=await storage.ask("GET", key), content_type=mimetypes.guess_type(key)[0])


def order(photo):
    kind, name = photo
    return KINDS.index(kind) if kind in KINDS else len(KINDS), name


def time_of(group):
    """20260501_193000 → 2026-05-01 19:30"""
    return f"{group[:4]}-{group[4:6]}-{group[6:8]} {group[9:11]}:{group[11:13]}" if group[0].isdigit() else ""
