"""The phone remote: guests steer the booth in front of them from their own phones."""
import asyncio
import base64
import hmac
import json
import re
import secrets
import time

from aiohttp import web

from .pages import page
from .server import Refused, digest, member

OLD = 10  # seconds after which nobody means a press any more
AWAY = 6  # without a word from the booth
MOST_WAITING = 8
PICTURE = "data:image/jpeg;base64,"
ARGUMENTS = {"templateId": str, "photoIndex": int, "copies": int, "styleId": str, "frameId": str}
STAGE_CHANGED = "现场拍摄阶段已变化，请刷新后操作"


class Link:
    """What all phones with one code see, and what they have pressed."""

    def __init__(self, id, templates):
        self.id, self.templates, self.templates_version = id, templates, secrets.token_hex(4)
        self.state, self.version = {}, secrets.token_hex(4)
        self.waiting, self.answers = {}, {}  # by the command's id
        self.heard, self.patience = 0, 0.5
        self.is_open, self.changed = True, asyncio.Event()

    def tell(self):
        self.changed.set()
        self.changed = asyncio.Event()

    async def wait(self, seconds):
        changed = self.changed
        try:
            await asyncio.wait_for(changed.wait(), max(0, seconds))
        except asyncio.TimeoutError:
            pass

    def is_reached(self):
        return time.monotonic() < self.heard + AWAY

    def known(self):
        return f"{self.version}-{self.is_reached()}"


def add(server):
    server.tables("""
        CREATE TABLE IF NOT EXISTS remote_links (id TEXT PRIMARY KEY, token TEXT NOT NULL UNIQUE,
            machine TEXT NOT NULL UNIQUE REFERENCES machines, templates TEXT NOT NULL);
    """)
    links, pictures, key = {}, {}, secrets.token_bytes(32)

    def address(link, picture):
        """Nobody can guess it, and the same picture keeps it: a phone on a weak line loads it once."""
        content = base64.b64decode(picture[len(PICTURE):])
        name = hmac.digest(key, link.id.encode() + content, "sha256").hex()[:32]
        pictures[name] = content, time.monotonic()
        return "/remote/p/" + name

    def with_addresses(link, value):
        if isinstance(value, dict):
            return {name: with_addresses(link, each) for name, each in value.items()}
        if isinstance(value, list):
            return [with_addresses(link, each) for each in value]
        return address(link, value) if isinstance(value, str) and value.startswith(PICTURE) else value

    def forget_pictures():
        """A phone may still ask for what has just been replaced."""
        shown = json.dumps([[link.state, link.templates] for link in links.values()])
        for name, (_, seen) in list(pictures.items()):
            if seen < time.monotonic() - 60 and name not in shown:
                del pictures[name]

    def link_of(row):
        if not row:
            raise Refused(410, "遥控已结束，请重新扫描现场屏幕上的二维码")
        if row["id"] not in links:  # the server has been started anew
            link = links[row["id"]] = Link(row["id"], [])
            link.templates = with_addresses(link, json.loads(row["templates"]))
        return links[row["id"]]

    def end(machine):
        for row in server.all("SELECT id FROM remote_links WHERE machine = ?", machine):
            server.run("DELETE FROM remote_links WHERE id = ?", row["id"])
            if link := links.pop(row["id"], None):
                link.is_open = False
                link.tell()

    def booth(call):
        machine = call.machine()
        if machine["secret"] != digest(call.request.headers.get("X-Device-Secret", "")):
            raise Refused(403, "unknown machine")
        return machine["id"]

    # What the booth asks.

    @server.route("POST", "/api/remote-booth/desktop/create")
    def create(call):
        machine = booth(call)
        call.member("eventId", str)
        end(machine)
        id, token = secrets.token_hex(12), secrets.token_urlsafe(16)
        server.run("INSERT INTO remote_links VALUES (?, ?, ?, '[]')", id, digest(token), machine)
        return {"id": id, "token": token}

    @server.route("POST", "/api/remote-booth/desktop/sync")
    def sync(call):
        row = server.one("SELECT * FROM remote_links WHERE id = ? AND machine = ?", call.member("id", str), booth(call))
        link, state = link_of(row), call.member("state", dict)
        templates = state.pop("templates", None)
        if templates is not None:
            server.run("UPDATE remote_links SET templates = ? WHERE id = ?", json.dumps(templates), link.id)
            link.templates, link.templates_version = with_addresses(link, templates), secrets.token_hex(4)
        for answer in call.member("acks", list):
            if link.waiting.pop(id := member(answer, "id", str), None):
                link.answers[id] = {"ok": member(answer, "ok", bool), "message": member(answer, "message", str)}
        state = with_addresses(link, state)
        if 1.2 < time.monotonic() - link.heard < 2.5:  # on its line, holding the answer makes the booth skip a round
            link.patience = max(0, link.patience - 0.1)
        link.heard = time.monotonic()
        if state != link.state or templates is not None:
            link.state, link.version = state, secrets.token_hex(4)
            forget_pictures()
        link.tell()
        return commands(link)

    async def commands(link):
        """Held for a moment, so that a press mostly arrives at once. Each is repeated until its answer has come."""
        end = time.monotonic() + link.patience
        while link.is_open and time.monotonic() < end and all(command["sent"] for command in link.waiting.values()):
            await link.wait(end - time.monotonic())
        link.waiting = {id: command for id, command in link.waiting.items() if command["expiresAt"] > time.time() * 1000}
        for command in link.waiting.values():
            command["sent"] = True
        return {"commands": [{name: value for name, value in command.items() if name != "sent"}
                             for command in link.waiting.values()]}

    @server.route("POST", "/api/remote-booth/desktop/close")
    def close(call):
        machine = booth(call)
        if server.one("SELECT 1 FROM remote_links WHERE id = ? AND machine = ?", call.member("id", str), machine):
            end(machine)
        return {}

    # What phones ask.

    def phone(call):
        return link_of(server.one("SELECT * FROM remote_links WHERE token = ?", digest(call.member("token", str))))

    @server.route("POST", "/api/remote-booth/phone/state", largest=4096)
    def state(call):
        return news(phone(call), call.member("known", str), call.member("templates", str))

    async def news(link, known, templates):
        """As soon as there is something that this phone doesn't know."""
        end = time.monotonic() + 20
        while link.is_open and link.known() == known and time.monotonic() < end:
            away = link.heard + AWAY - time.monotonic()
            await link.wait(min(end - time.monotonic(), away + 0.05 if away > 0 else 20))
        if not link.is_open:
            link_of(None)
        found = {"known": link.known(), "isReached": link.is_reached(), "state": link.state}
        if templates != link.templates_version:
            found |= {"templates": link.templates, "templatesVersion": link.templates_version}
        answer = web.json_response(found)
        answer.enable_compression()
        return answer

    @server.route("POST", "/api/remote-booth/phone/command", largest=4096)
    def command(call):
        link, id = phone(call), call.member("id", str)
        if not re.fullmatch(r"[0-9a-f]{32}", id):
            raise Refused(400, "字段 id 格式不符")
        if id not in link.answers and id not in link.waiting:  # else the phone sends again what it got no answer to
            action, scope = call.member("action", str), call.member("scope", str)
            if action not in link.state.get("actions", []) or scope != link.state.get("scope"):
                return {"ok": False, "message": STAGE_CHANGED}
            if len(link.waiting) >= MOST_WAITING:
                raise Refused(429, "操作太快，请稍候")
            arguments = {name: call.member(name, kind) for name, kind in ARGUMENTS.items() if name in call.body}
            link.waiting[id] = {"id": id, "action": action, "scope": scope, "sent": False,
                                "expiresAt": int((time.time() + OLD) * 1000)} | arguments
            link.tell()
        return answer_to(link, id)

    async def answer_to(link, id):
        end = time.monotonic() + OLD + 2
        while link.is_open and id not in link.answers and time.monotonic() < end:
            await link.wait(end - time.monotonic())
        return link.answers.get(id, {"ok": False, "message": "现场没有回应，请看现场屏幕"})

    async def remote_page(request):
        answer = page("remote", "手机遥控拍摄", {})
        answer.enable_compression()
        return answer

    async def picture(request):
        content, _ = pictures.get(request.match_info["name"], (None, 0))
        if not content:
            raise web.HTTPNotFound()
        return web.Response(body=content, content_type="image/jpeg", headers={"Cache-Control": "private, max-age=3600, immutable"})

    server.app.router.add_get("/remote", remote_page)
    server.app.router.add_get("/remote/p/{name}", picture)
