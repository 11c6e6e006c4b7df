"""Stores and the accounts with which their people sign in."""
import hashlib
import re
import secrets
import time

from .server import Refused, digest

CODE_LIFETIME, CODE_PAUSE, CODE_TRIES = 300, 60, 5


def add(server):
    server.tables("""
        CREATE TABLE IF NOT EXISTS stores (id TEXT PRIMARY KEY, name TEXT NOT NULL);
        CREATE TABLE IF NOT EXISTS accounts (phone TEXT PRIMARY KEY, password TEXT NOT NULL,
            store TEXT NOT NULL REFERENCES stores);
        CREATE TABLE IF NOT EXISTS tokens (digest TEXT PRIMARY KEY, phone TEXT NOT NULL REFERENCES accounts);
        CREATE TABLE IF NOT EXISTS codes (phone TEXT PRIMARY KEY, code TEXT NOT NULL, sent REAL NOT NULL,
            tries INTEGER NOT NULL DEFAULT 0);
    """)

    def session(phone):
        token = secrets.token_urlsafe(32)
        server.run("INSERT INTO tokens VALUES (?, ?)", digest(token), phone)
        store = server.one("SELECT store FROM accounts WHERE phone = ?", phone)["store"]
        return {"token": token, "store": store_record(server, store)}

    @server.route("POST", "/api/store/login")
    def login(call):
        phone, password = call.member("phone", str), call.member("password", str)
        account = server.one("SELECT password FROM accounts WHERE phone = ?", phone)
        if not account or not is_password(password, account["password"]):
            raise Refused(401, "手机号或密码不正确")
        return session(phone)

    @server.route("POST", "/api/store/registration/sms")
    def send_code(call):
        phone = call.member("phone", str)
        if not re.fullmatch(r"1\d{10}", phone):
            raise Refused(400, "手机号不正确")
        last = server.one("SELECT sent FROM codes WHERE phone = ?", phone)
        if last and time.time() - last["sent"] < CODE_PAUSE:
            raise Refused(429, "验证码刚刚发送过，请稍后再试")
        code = f"{secrets.randbelow(10**6):06}"
        server.run("INSERT OR REPLACE INTO codes (phone, code, sent) VALUES (?, ?, ?)", phone, code, time.time())
        print(f"SMS to {phone}: your code is {code}", flush=True)
        return {"retryAfterSeconds": CODE_PAUSE}

    @server.route("POST", "/api/store/register")
    def register(call):
        phone, password = call.member("phone", str), call.member("password", str)
        name, code = call.member("storeName", str), call.member("smsCode", str)
        sent = server.one("SELECT * FROM codes WHERE phone = ?", phone)
        if not sent or time.time() - sent["sent"] > CODE_LIFETIME or sent["tries"] >= CODE_TRIES:
            raise Refused(400, "请先获取验证码")
        if not secrets.compare_digest(sent["code"].encode(), code.encode()):
            server.run("UPDATE codes SET tries = tries + 1 WHERE phone = ?", phone)
            raise Refused(400, "验证码不正确", keep=True)
        if len(password) < 6 or not name.strip():
            raise Refused(400, "请填写名称和至少 6 位密码")
        if server.one("SELECT 1 FROM accounts WHERE phone = ?", phone):
            raise Refused(409, "该手机号已注册，请直接登录")
        server.run("DELETE FROM codes WHERE phone = ?", phone)
        make_account(server, phone, password, name.strip())
        return session(phone)

    @server.route("GET", "/api/store/me")
    def me(call):
        return {"store": store_record(server, call.store())}

    @server.command
    def account(phone, password, name):
        """Makes an account, or gives it a new password."""
        if server.one("SELECT 1 FROM accounts WHERE phone = ?", phone):
            server.run("UPDATE accounts SET password = ? WHERE phone = ?", hashed(password), phone)
        else:
            make_account(server, phone, password, name)

    @server.command
    def sign_out(phone):
        """Revokes all tokens of an account."""
        server.run("DELETE FROM tokens WHERE phone = ?", phone)

    @server.command
    def sms_code(phone):
        """The last code that was sent to a phone."""
        row = server.one("SELECT code FROM codes WHERE phone = ?", phone)
        return row["code"] if row else ""


def make_account(server, phone, password, name):
    store = "store-" + secrets.token_hex(6)
    server.run("INSERT INTO stores VALUES (?, ?)", store, name)
    server.run("INSERT INTO accounts VALUES (?, ?, ?)", phone, hashed(password), store)


def store_record(server, store):
    row = server.one("SELECT * FROM stores WHERE id = ?", store)
    return {"storeId": row["id"], "storeName": row["name"]}


def hashed(password, salt=None):
    salt = salt or secrets.token_hex(16)
    return salt + ":" + hashlib.scrypt(password.encode(), salt=salt.encode(), n=1 << 14, r=8, p=1).hex()


def is_password(password, stored):
    return secrets.compare_digest(hashed(password, stored.partition(":")[0]), stored)
