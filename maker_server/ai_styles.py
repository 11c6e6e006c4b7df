"""An AI that turns a photo into a picture of a style, played by filters: one recipe for each style in ai_styles.gmic.

Like such services it gives its picture in a size and shape of its own, in one of several forms, and each one costs.
"""
import asyncio
import base64
import io
import itertools
import re
import secrets
import tempfile
import time
from pathlib import Path

from aiohttp import web
from PIL import Image, ImageOps

from .server import Refused

RECIPES = Path(__file__).with_name("ai_styles.gmic")
STYLES = re.findall(r"^([a-z]\w*) :$", RECIPES.read_text(), re.MULTILINE)
LONGEST_SIDE = 2048
SHAPES = [(1152, 1152), (1024, 1280), (1280, 1024), (896, 1344), (1344, 896)]
FORMS = ["jpeg", "base64", "png", "url"]  # taken in turn
PRICE = 12  # in hundredths of a yuan


async def paint(photo, style, shrink=1):
    """Takes some seconds of another process, at low priority."""
    shape = min(SHAPES, key=lambda shape: abs(shape[0] / shape[1] - photo.width / photo.height))
    with tempfile.TemporaryDirectory() as folder:
        ImageOps.fit(photo.convert("RGB"), [side // shrink for side in shape]).save(folder + "/photo.png", compress_level=1)
        process = await asyncio.create_subprocess_exec(
            "nice", "gmic", "-v", "-1", "-m", RECIPES, folder + "/photo.png", "-" + style, "-o", folder + "/styled.png",
            stdin=asyncio.subprocess.DEVNULL, stdout=asyncio.subprocess.DEVNULL, stderr=asyncio.subprocess.PIPE)
        _, problems = await process.communicate()
        if process.returncode:
            raise RuntimeError(f"{style}: {problems.decode()}")
        return Image.open(folder + "/styled.png").convert("RGB")


def encoded(picture, kind, **options):
    file = io.BytesIO()
    picture.save(file, kind, **options)
    return file.getvalue()


def sent_picture(call):
    try:
        picture = Image.open(io.BytesIO(base64.b64decode(call.member("imageBase64", str), validate=True)))
        picture.load()
    except (ValueError, OSError):
        raise Refused(400, "imageBase64 不是图片")
    return picture


def sent_photo(call):
    """It must be upright already and not too large."""
    photo = sent_picture(call)
    if photo.format != "JPEG":
        raise Refused(415, "imageBase64 不是 JPEG")
    if max(photo.size) > LONGEST_SIDE:
        raise Refused(413, f"图片长边超过 {LONGEST_SIDE}")
    if photo.getexif().get(0x112, 1) != 1:
        raise Refused(422, "图片方向不正")
    return photo


def add(server):
    server.tables("""
        CREATE TABLE IF NOT EXISTS ai_bills (request TEXT PRIMARY KEY, store TEXT NOT NULL REFERENCES stores,
            subject TEXT NOT NULL, price INTEGER NOT NULL, created REAL NOT NULL);
        CREATE TABLE IF NOT EXISTS ai_credits (store TEXT PRIMARY KEY REFERENCES stores, credit INTEGER NOT NULL);
    """)
    forms, pictures, ordered = itertools.cycle(FORMS), {}, {"delay": 0, "shrink": 1, "spoilt": []}

    def bill(store, request, subject, price):
        """Each request once, as long as the store has credit."""
        if server.one("SELECT 1 FROM ai_bills WHERE request = ?", request):
            raise Refused(409, "requestId 已使用")
        credit = server.one("SELECT credit FROM ai_credits WHERE store = ?", store)
        spent = server.one("SELECT coalesce(sum(price), 0) AS sum FROM ai_bills WHERE store = ?", store)["sum"]
        if credit and credit["credit"] < spent + price:
            raise Refused(402, "AI 额度已用完")
        server.run("INSERT INTO ai_bills VALUES (?, ?, ?, ?, ?)", request, store, subject, price, time.time())
        print(f"AI {subject} for {store}: {price / 100:.2f} yuan", flush=True)

    server.bill = bill

    @server.route("POST", "/api/ai/stylize")
    def stylize(call):
        store, style, request = call.machine()["store"], call.member("styleId", str), call.member("requestId", str)
        if style not in STYLES:
            raise Refused(400, f"未知风格 {style}")
        photo = sent_photo(call)
        bill(store, request, f"style {style}", PRICE)

        async def answer():
            started = time.monotonic()
            await asyncio.sleep(ordered["delay"])
            if ordered["spoilt"]:
                return spoilt(ordered["spoilt"].pop(0), encoded(photo, "JPEG"))
            picture, form = await paint(photo, style, ordered["shrink"]), next(forms)
            headers = {"Server-Timing": f"paint;dur={(time.monotonic() - started) * 1000:.0f}"}
            if form == "png":
                return web.Response(body=encoded(picture, "PNG"), content_type="image/png", headers=headers)
            jpeg = encoded(picture, "JPEG", quality=92)
            if form == "jpeg":
                return web.Response(body=jpeg, content_type="image/jpeg", headers=headers)
            if form == "base64":
                return web.json_response({"imageBase64": base64.b64encode(jpeg).decode()}, headers=headers)
            name = secrets.token_urlsafe(16)
            pictures[name] = jpeg
            return web.json_response({"imageUrl": f"{call.request.url.origin()}/ai/{name}.jpg"}, headers=headers)

        return answer()

    def spoilt(kind, jpeg):
        if kind == "base64":
            return web.json_response({"imageBase64": base64.b64encode(jpeg).decode().replace("A", "*")})
        return web.Response(body=jpeg[:len(jpeg) // 2] if kind == "half" else bytes(65 << 20), content_type="image/jpeg")

    async def picture(request):
        if request.match_info["name"] not in pictures:
            raise web.HTTPNotFound()
        return web.Response(body=pictures[request.match_info["name"]], content_type="image/jpeg")

    server.app.router.add_get("/ai/{name}.jpg", picture)

    @server.command
    def ai_delay(seconds):
        """Every style takes so much longer from now on."""
        ordered["delay"] = float(seconds)

    @server.command
    def ai_sketch(shrink):
        """Every picture is so many times smaller from now on, and made faster."""
        ordered["shrink"] = int(shrink)

    @server.command
    def ai_spoil(*kinds):
        """The next answers hold a "half" picture, one in broken "base64", or a "huge" one."""
        ordered["spoilt"] += kinds

    @server.command
    def ai_credit(store, hundredths):
        """What the store may spend in all."""
        server.run("INSERT OR REPLACE INTO ai_credits VALUES (?, ?)", store, int(hundredths))

    @server.command
    def ai_bills():
        return [dict(row) for row in server.all("SELECT * FROM ai_bills ORDER BY created")]
