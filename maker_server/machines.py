"""The booths themselves: which store each belongs to, and what it last said of itself."""
import json
import re
import secrets
import time

from .accounts import store_record
from .server import Refused, digest


def add(server):
    server.tables("""
        CREATE TABLE IF NOT EXISTS machines (id TEXT PRIMARY KEY, secret TEXT NOT NULL, token TEXT,
            store TEXT REFERENCES stores, report TEXT NOT NULL, seen REAL NOT NULL);
    """)

    @server.route("POST", "/api/machines/heartbeat")
    def heartbeat(call):
        machine, secret = call.member("machineId", str), call.member("deviceSecret", str)
        if not re.fullmatch(r"[0-9a-f]{64}", secret):
            raise Refused(400, "字段 deviceSecret 格式不符")
        kinds = {"storeName": str, "storeId": str, "platform": str, "appVersion": str, "eventCount": int,
                 "scheduleData": list, "equipment": list}
        report = json.dumps({name: call.member(name, kind) for name, kind in kinds.items()})

        known = server.one("SELECT * FROM machines WHERE id = ?", machine)
        account = call.signed_in_store()
        token = call.machine_token()
        has_token = bool(known and known["token"] and known["token"] == digest(token))
        # Whoever has lost its secret is believed with its token, or when its store's people signed in on it.
        is_itself = not known or known["store"] is None or known["secret"] == digest(secret) or has_token
        if not is_itself and account != known["store"]:
            raise Refused(403, "设备密钥已改变，请在该设备上重新登录")

        store = account or (known["store"] if known else None)
        if store and not (has_token and store == known["store"]):  # what it asked the last one for isn't meant
            token = secrets.token_urlsafe(32)
        server.run("INSERT OR REPLACE INTO machines VALUES (?, ?, ?, ?, ?, ?)", machine, digest(secret),
                   digest(token) if store else None, store, report, time.time())
        answer = {"publicBaseUrl": server.public_address}
        if not store:
            return answer
        booths = [row["id"] for row in server.all("SELECT id FROM machines WHERE store = ?", store)]
        return answer | {"machineToken": token, "machines": booths, **store_record(server, store)}
