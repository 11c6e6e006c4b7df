"""Guests' video blessings: they record them on their own phones, behind the code of an event or of its table."""
import base64
import csv
import io
import secrets
import time

from aiohttp import web

from .pages import page
from .server import Refused, digest

KEEP_DAYS, MOST_CODES, LARGEST_VIDEO = 30, 200, 500 << 20


def is_video(beginning):
    """MP4 and QuickTime name the kind of their first part; WebM begins with its own mark."""
    return beginning[4:8] in (b"ftyp", b"moov", b"mdat", b"wide", b"free", b"skip") or beginning[:4] == b"\x1a\x45\xdf\xa3"


def name_behind(key):
    """Everybody sees a video's name; the key behind it only its own phone knows, or others could replace it."""
    return digest(f"video/{key}")[:24]


def add(server):
    folder = server.folder / "videos"
    folder.mkdir(exist_ok=True)
    server.tables("""
        CREATE TABLE IF NOT EXISTS video_events (id TEXT PRIMARY KEY, store TEXT NOT NULL REFERENCES stores,
            name TEXT NOT NULL, code TEXT NOT NULL UNIQUE);
        CREATE TABLE IF NOT EXISTS video_codes (code TEXT PRIMARY KEY, event TEXT NOT NULL REFERENCES video_events,
            number TEXT NOT NULL);
        CREATE TABLE IF NOT EXISTS videos (id TEXT PRIMARY KEY, event TEXT NOT NULL REFERENCES video_events,
            code TEXT, guest TEXT NOT NULL, duration INTEGER NOT NULL, created REAL NOT NULL);
    """)

    def address(path):
        return server.public_address + path

    def event_of(call, name):
        row = server.one("SELECT * FROM video_events WHERE id = ?", name)
        if not row:
            raise Refused(404, "该活动还没有开通视频祝福")
        if row["store"] != call.machine()["store"]:
            raise Refused(403, "该活动属于其他门店")
        return row

    def links(event):
        return {"eventId": event["id"], "shortCode": event["code"], "guestUrl": address(f"/v/{event['code']}"),
                "wallUrl": address(f"/vw/{event['id']}"), "printUrl": address(f"/vprint/{event['id']}")}

    def codes_of(event):
        rows = server.all("""SELECT *, EXISTS (SELECT 1 FROM videos WHERE videos.code = video_codes.code) AS used
            FROM video_codes WHERE event = ? ORDER BY rowid""", event["id"])
        return [{"code": row["code"], "tableNo": row["number"], "url": address(f"/v/{row['code']}"), "used": bool(row["used"])}
                for row in rows]

    def told(row):
        expired = row["created"] < time.time() - KEEP_DAYS * 86400
        return {"createdAt": time.strftime("%Y-%m-%dT%H:%M:%SZ", time.gmtime(row["created"])), "duration": row["duration"],
                "guestName": row["guest"], "tableNo": row["number"] or "", "status": "expired" if expired else "ok",
                "playUrl": f"/vplay/{row['id']}", "dlUrl": f"/vfile/{row['id']}?save"}

    def videos_of(event):
        return [told(row) for row in server.all("""SELECT videos.*, number FROM videos LEFT JOIN video_codes USING (code)
            WHERE videos.event = ? ORDER BY created DESC""", event)]

    @server.route("POST", "/api/video/machine/ensure")
    def ensure(call):
        event, name = call.member("eventId", str), call.member("eventName", str)
        server.run("INSERT OR IGNORE INTO video_events VALUES (?, ?, ?, ?)", event, call.machine()["store"], name,
                   secrets.token_hex(4))
        known = event_of(call, event)
        server.run("UPDATE video_events SET name = ? WHERE id = ?", name, event)
        return links(known)

    @server.route("GET", "/api/video/machine/status")
    def status(call):
        event = event_of(call, call.query("eventId"))
        codes = codes_of(event)
        return links(event) | {"codeCount": len(codes), "usedCount": sum(code["used"] for code in codes),
                               "videoCount": len(videos_of(event["id"])), "keepDays": KEEP_DAYS}

    @server.route("GET", "/api/video/machine/codes")
    def codes(call):
        return {"codes": codes_of(event_of(call, call.query("eventId")))}

    @server.route("POST", "/api/video/machine/codes/batch")
    def make_codes(call):
        event, count, prefix = event_of(call, call.member("eventId", str)), call.member("count", int), call.member("tablePrefix", str)
        if not 1 <= count <= MOST_CODES:
            raise Refused(400, f"一次生成 1–{MOST_CODES} 个桌码")
        known = len(codes_of(event))
        for number in range(known + 1, known + count + 1):
            server.run("INSERT INTO video_codes VALUES (?, ?, ?)", secrets.token_hex(5), event["id"], f"{prefix}{number}")
        found = codes_of(event)
        return {"added": found[known:], "codeCount": len(found)}

    @server.route("GET", "/api/video/wall")
    def wall(call):
        return {"locked": False, "videos": videos_of(call.query("eventId"))}

    # What phones and browsers open.

    def behind(code):
        """The event of a guest's code, and the code and number of its table."""
        table = server.one("SELECT * FROM video_codes WHERE code = ?", code)
        event = server.one("SELECT * FROM video_events WHERE id = ? OR code = ?", table and table["event"], code)
        if not event:
            raise web.HTTPNotFound(text="没有这个活动")
        return event, table

    def shown_event(name):
        event = server.one("SELECT * FROM video_events WHERE id = ?", name)
        if not event:
            raise web.HTTPNotFound(text="没有这个活动")
        return event

    async def guest_page(request):
        event, table = behind(request.match_info["code"])
        return page("video_guest", event["name"], {"event": event["name"], "tableNo": table["number"] if table else "",
                                                   "wall": f"/vw/{event['id']}", "largest": LARGEST_VIDEO})

    async def receive(request):
        """The same video again, because its answer was lost, is still one."""
        event, table = behind(request.match_info["code"])
        told, length, beginning = {"guestName": "", "duration": "0", "key": ""}, 0, b""
        part_file = folder / f"{secrets.token_hex(12)}.part"
        try:
            async for part in await request.multipart():
                if part.name != "video":
                    told[part.name] = (await part.read(decode=True)).decode(errors="replace")[:200]
                    continue
                with open(part_file, "wb") as file:
                    while piece := await part.read_chunk(1 << 18):
                        beginning += piece[:8 - len(beginning)]  # a weak line may bring less at first
                        if len(beginning) == 8 and not is_video(beginning):
                            return web.json_response({"error": "这不是视频，请重新选择"}, status=415)
                        length += len(piece)
                        if length > LARGEST_VIDEO:
                            return web.json_response({"error": "视频太大，请录短一些"}, status=413)
                        file.write(piece)
            if len(beginning) < 8:
                return web.json_response({"error": "没有收到视频"}, status=400)
            name = name_behind(told["key"] or secrets.token_hex(16))
            part_file.rename(folder / f"{name}.mp4")
        except ConnectionResetError:  # the guest has chosen another one, or the line is gone
            return web.Response(status=400)
        finally:
            part_file.unlink(missing_ok=True)
        duration = int(told["duration"]) if told["duration"].isdecimal() else 0
        server.run("INSERT OR IGNORE INTO videos VALUES (?, ?, ?, ?, ?, ?)", name, event["id"], table and table["code"],
                   told["guestName"][:40], duration, time.time())
        return web.json_response({"ok": True})

    async def wall_page(request):
        event = shown_event(request.match_info["event"])
        videos = [video for video in videos_of(event["id"]) if video["status"] == "ok"]
        return page("video_wall", event["name"], {"event": event["name"], "videos": videos})

    async def play_page(request):
        row = server.one("SELECT videos.*, number FROM videos LEFT JOIN video_codes USING (code) WHERE id = ?",
                         request.match_info["video"])
        if not row:
            raise web.HTTPNotFound(text="这段祝福已不存在")
        return page("video_play", "视频祝福", told(row) | {"file": f"/vfile/{row['id']}", "wall": f"/vw/{row['event']}"})

    async def send_video(request):
        row = server.one("SELECT id FROM videos WHERE id = ?", request.match_info["video"])
        if not row:
            raise web.HTTPNotFound()
        headers = {"Content-Type": "video/mp4"}
        if "save" in request.query:
            headers["Content-Disposition"] = f'attachment; filename="{row["id"]}.mp4"'
        return web.FileResponse(folder / f"{row['id']}.mp4", headers=headers)  # answers ranges, which iPhones ask for

    def picture(text):
        import qrcode.image.svg  # takes long to load: not at each start

        file = io.BytesIO()
        qrcode.make(text, image_factory=qrcode.image.svg.SvgPathImage, border=1).save(file)
        return base64.b64encode(file.getvalue()).decode()

    async def print_page(request):
        event = shown_event(request.match_info["event"])
        whole = {"tableNo": "", "picture": picture(links(event)["guestUrl"])}
        codes = [{"tableNo": code["tableNo"], "picture": picture(code["url"])} for code in codes_of(event)]
        return page("video_print", event["name"], {"event": event["name"], "table": f"/vprint/{event['id']}/codes.csv",
                                                   "codes": [whole] + codes})

    async def print_table(request):
        event, text = shown_event(request.match_info["event"]), io.StringIO()
        rows = csv.writer(text)
        rows.writerow(["桌号", "编码", "链接", "已使用"])
        for code in codes_of(event):  # an apostrophe keeps a spreadsheet from running what begins like a formula
            number = "'" + code["tableNo"] if code["tableNo"][:1] in ("=", "+", "-", "@") else code["tableNo"]
            rows.writerow([number, code["code"], code["url"], "是" if code["used"] else "否"])
        return web.Response(body="\ufeff".encode() + text.getvalue().encode(), content_type="text/csv",
                            headers={"Content-Disposition": 'attachment; filename="codes.csv"'})

    add_get = server.app.router.add_get
    add_get("/v/{code}", guest_page)
    server.app.router.add_post("/v/{code}", receive)
    add_get("/vw/{event}", wall_page)
    add_get("/vplay/{video}", play_page)
    add_get("/vfile/{video}", send_video)
    add_get("/vprint/{event}", print_page)
    add_get("/vprint/{event}/codes.csv", print_table)
