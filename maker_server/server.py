"""What every subject of the maker's server stands on: the database, requests with their rights, and the answers.

A subject is a file with add(server), which makes its tables and its routes:

    @server.route("GET", "/api/store/me")
    def me(call):
        return {"store": store_record(server, call.store())}

A route runs in one transaction and returns the answer's JSON object. What it doesn't like it refuses. What takes time,
such as a talk with the storage, it returns as a coroutine, which runs when the transaction has ended.
"""
import hashlib
import inspect
import json
import sqlite3

from aiohttp import web


class Refused(Exception):
    """The answer is an error, and what the route has changed is taken back, unless it says keep."""

    def __init__(self, status, error, keep=False):
        super().__init__(error)
        self.status, self.error, self.keep = status, error, keep


def digest(secret):
    """Tokens and secrets are kept as this only. They are long and random, so one round is enough."""
    return hashlib.sha256(secret.encode()).hexdigest()


NAMES = {str: "文字", int: "整数", float: "数字", bool: "是或否", list: "列表", dict: "对象"}


def member(record, name, kind, missing=...):
    """A member of a JSON object; refuses the request by its name if it is missing or of another type."""
    value = record.get(name)
    if value is None and missing is not ...:
        return missing
    if value is None:
        raise Refused(400, f"缺少字段 {name}")
    if not isinstance(value, (int, float) if kind is float else kind) or (kind in (int, float) and isinstance(value, bool)):
        raise Refused(400, f"字段 {name} 类型不符 ({NAMES[kind]})")
    return value


class Call:
    """One request with who it comes from."""

    def __init__(self, server, request, body):
        self.server, self.request, self.body = server, request, body

    def member(self, name, kind, missing=...):
        return member(self.body, name, kind, missing)

    def query(self, name):
        if name not in self.request.query:
            raise Refused(400, f"缺少参数 {name}")
        return self.request.query[name]

    def number(self, name):
        text = self.query(name)
        if not text.isascii() or not text.isdigit():
            raise Refused(400, f"参数 {name} 类型不符 (整数)")
        return int(text)

    def signed_in_store(self):
        """The store of the account that sends this, or None."""
        kind, _, token = self.request.headers.get("Authorization", "").partition(" ")
        row = self.server.one(
            "SELECT store FROM tokens JOIN accounts USING (phone) WHERE digest = ?", digest(token)
        )
        return row["store"] if row and kind == "Bearer" else None

    def store(self):
        store = self.signed_in_store()
        if store is None:
            raise Refused(401, "登录已失效，请重新登录")
        return store

    def machine_token(self):
        return self.request.headers.get("X-Machine-Token") or self.member("machineToken", str, "")

    def machine(self):
        """The machine that sends this. It belongs to a store."""
        name = self.body.get("machineId") or self.query("machineId")
        row = self.server.one("SELECT * FROM machines WHERE id = ?", name)
        if not row or row["store"] is None or row["token"] != digest(self.machine_token()):
            raise Refused(403, "unknown machine")
        return row


class Server:
    def __init__(self, folder, public_address, storage):
        self.folder, self.public_address, self.storage = folder, public_address, storage
        self.commands = {}  # what scripts/maker-server may ask the running server
        self.app = web.Application(client_max_size=256 << 20)
        self.database = sqlite3.connect(folder / "maker.sqlite", isolation_level=None)
        self.database.row_factory = sqlite3.Row
        self.database.executescript("PRAGMA journal_mode = WAL; PRAGMA foreign_keys = ON;")

    def tables(self, script):
        self.database.executescript(script)

    def run(self, sql, *values):
        return self.database.execute(sql, values)

    def one(self, sql, *values):
        return self.run(sql, *values).fetchone()

    def all(self, sql, *values):
        return self.run(sql, *values).fetchall()

    def route(self, method, path, largest=16 << 20):
        def add(answer):
            async def handle(request):
                try:
                    if (request.content_length or 0) > largest:
                        raise Refused(413, "请求过大")
                    body = await self.read(request)
                    found = await self.complete(answer, Call(self, request, body))
                    return found if isinstance(found, web.Response) else web.json_response(found)
                except Refused as refused:
                    return web.json_response({"error": refused.error}, status=refused.status)

            self.app.router.add_route(method, path, handle)
            return answer

        return add

    async def complete(self, answer, *arguments):
        with Transaction(self.database):
            found = answer(*arguments)
        return await found if inspect.isawaitable(found) else found

    def command(self, answer):
        """A function of texts that people and tests may call while the server runs, by its name."""
        self.commands[answer.__name__.replace("_", "-")] = answer
        return answer

    @staticmethod
    async def read(request):
        try:
            body = json.loads(await request.read() or "{}")
        except ValueError:
            body = None
        if not isinstance(body, dict):
            raise Refused(400, "请求不是 JSON 对象")
        return body


class Transaction:
    def __init__(self, database):
        self.database = database

    def __enter__(self):
        self.database.execute("BEGIN IMMEDIATE")

    def __exit__(self, kind, problem, _):
        is_good = kind is None or getattr(problem, "keep", False)
        self.database.execute("COMMIT" if is_good else "ROLLBACK")
