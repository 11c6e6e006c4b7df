"""What stores' people ask the maker's support, and its answers."""
import json
import secrets
import time

from .server import Refused

PAGE_SIZE, LONGEST_LOGS = 20, 256 << 10


def add(server):
    server.tables("""
        CREATE TABLE IF NOT EXISTS feedback (id TEXT PRIMARY KEY, store TEXT NOT NULL REFERENCES stores,
            request TEXT NOT NULL, title TEXT NOT NULL, message TEXT NOT NULL, details TEXT NOT NULL,
            status TEXT NOT NULL DEFAULT 'open', created REAL NOT NULL, UNIQUE (store, request));
        CREATE TABLE IF NOT EXISTS replies (feedback TEXT NOT NULL REFERENCES feedback, text TEXT NOT NULL,
            status TEXT NOT NULL, created REAL NOT NULL);
    """)

    @server.route("POST", "/api/store/support")
    def send(call):
        store, request = call.store(), call.member("requestId", str)
        title, message = call.member("title", str), call.member("message", str)
        names = ["appVersion", "appBuild", "platform", "osVersion", "machineId", "category"]
        details = {name: call.member(name, str) for name in names} | {"logs": call.member("logs", str, "")}
        if not title.strip() or not message.strip():
            raise Refused(400, "请填写反馈标题和问题描述")
        if len(details["logs"].encode()) > LONGEST_LOGS:
            raise Refused(413, "日志过长")
        known = server.one("SELECT id FROM feedback WHERE store = ? AND request = ?", store, request)
        if known:  # its first answer was lost
            return {"feedback": {"id": known["id"]}}
        number = secrets.token_hex(4)
        server.run("INSERT INTO feedback (id, store, request, title, message, details, created) VALUES (?, ?, ?, ?, ?, ?, ?)",
                   number, store, request, title, message, json.dumps(details), time.time())
        print(f"Feedback {number}: {title}\n  answer it with: scripts/maker-server reply {number} TEXT", flush=True)
        return {"feedback": {"id": number}}

    @server.route("GET", "/api/store/support")
    def rows(call):
        store, page = call.store(), call.number("page")
        found = server.all("SELECT * FROM feedback WHERE store = ? ORDER BY created DESC LIMIT ? OFFSET ?",
                           store, PAGE_SIZE, (max(page, 1) - 1) * PAGE_SIZE)
        total = server.one("SELECT count(*) AS total FROM feedback WHERE store = ?", store)["total"]
        return {"rows": [summary(row) for row in found], "total": total}

    @server.route("GET", "/api/store/support/{id}")
    def one(call):
        row = server.one("SELECT * FROM feedback WHERE store = ? AND id = ?", call.store(), call.request.match_info["id"])
        if not row:
            raise Refused(404, "没有这条反馈")
        replies = server.all("SELECT * FROM replies WHERE feedback = ? ORDER BY created", row["id"])
        history = [{"createdAt": int(reply["created"]), "status": reply["status"], "reply": reply["text"]}
                   for reply in replies]
        return {"feedback": summary(row) | {"message": row["message"], "history": history,
                                            "reply": history[-1]["reply"] if history else ""}}

    @server.command
    def reply(feedback, *words):
        """Answers a feedback."""
        if not server.run("UPDATE feedback SET status = 'resolved' WHERE id = ?", feedback).rowcount:
            raise LookupError(f"no feedback {feedback}")
        server.run("INSERT INTO replies VALUES (?, ?, 'resolved', ?)", feedback, " ".join(words), time.time())

    @server.command
    def feedback(number):
        """All that came with it."""
        row = server.one("SELECT * FROM feedback WHERE id = ?", number)
        if not row:
            raise LookupError(f"no feedback {number}")
        return summary(row) | {"message": row["message"]} | json.loads(row["details"])


def summary(row):
    return {"id": row["id"], "title": row["title"], "status": row["status"], "createdAt": int(row["created"])}
