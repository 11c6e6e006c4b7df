"""The storage's own process: OpenStack Swift with its S3 interface, all of it in one folder.

    python3 -m maker_server.object_store FOLDER SOCKET BUCKET ACCOUNT:USER SECRET

SOCKET is the number of the open socket at which it answers.
"""
import ctypes
import signal
import sys
from pathlib import Path

import eventlet

eventlet.patcher.monkey_patch(all=False, socket=True, select=True, thread=True)
import socket

import eventlet.wsgi
from swift.common import utils

ctypes.CDLL(None).prctl(1, signal.SIGTERM)  # it ends with the maker's server
folder, bucket, access_key, secret = Path(sys.argv[1]), *sys.argv[3:6]
listening = socket.socket(fileno=int(sys.argv[2]))
account, user = access_key.split(":")
(folder / "disk/d1").mkdir(parents=True, exist_ok=True)
utils.SWIFT_CONF_FILE = str(folder / "swift.conf")  # before the other modules are loaded, which read it
Path(utils.SWIFT_CONF_FILE).write_text("[swift-hash]\nswift_hash_path_suffix = booth\n")
from swift.common import wsgi
from swift.common.ring import RingBuilder
from swift.common.swob import Request


class Cache:
    """What memcached does in a cluster."""

    def __init__(self):
        self.values = {}

    def get(self, key, **_):
        return self.values.get(key)

    def set(self, key, value, **_):
        self.values[key] = value

    def delete(self, key, **_):
        self.values.pop(key, None)

    def incr(self, key, delta=1, **_):
        self.values[key] = self.values.get(key, 0) + delta
        return self.values[key]


def load(name, pipeline, options={}):
    *filters, app = pipeline.split()
    lines = ["[DEFAULT]", f"swift_dir = {folder}", f"devices = {folder}/disk", "mount_check = false",
             "fallocate_reserve = 0", "[pipeline:main]", f"pipeline = {pipeline}", f"[app:{app}]",
             f"use = egg:swift#{name}", "account_autocreate = true"]
    for each in filters:
        lines += [f"[filter:{each}]", f"use = egg:swift#{each}", options.get(each, "")]
    path = folder / f"{name}.conf"
    path.write_text("\n".join(lines) + "\n")
    return wsgi.loadapp(str(path))


def serve(app, at):
    eventlet.spawn(eventlet.wsgi.server, at, app, utils.NullLogger(), protocol=wsgi.SwiftHttpProtocol)


parts = {name: eventlet.listen(("127.0.0.1", 0)) for name in ("account", "container", "object")}
for name, part in parts.items():
    address = {"ip": "127.0.0.1", "port": part.getsockname()[1]}
    ring = RingBuilder(2, 1, 0)
    ring.add_dev({"id": 0, "region": 1, "zone": 1, "device": "d1", "weight": 1, "meta": "", **address,
                  **{"replication_" + key: value for key, value in address.items()}})
    ring.rebalance()
    ring.get_ring().save(str(folder / f"{name}.ring.gz"))
for name, part in parts.items():
    serve(load(name, f"{name}-server"), part)

proxy = load("proxy", "catch_errors listing_formats s3api tempauth copy slo dlo proxy-server",
             {"tempauth": f"user_{account}_{user} = {secret} .admin"})
cache = Cache()

# Everybody may read the bucket's objects, nobody may list or write without a signature.
who = {"X-Storage-User": access_key, "X-Storage-Pass": secret}
token = Request.blank("/auth/v1.0", {"swift.cache": cache}, headers=who).get_response(proxy).headers["X-Auth-Token"]
made = Request.blank(f"/v1/AUTH_{account}/{bucket}", {"REQUEST_METHOD": "PUT", "swift.cache": cache},
                     headers={"X-Auth-Token": token, "X-Container-Read": ".r:*"}).get_response(proxy)
if made.status_int // 100 != 2:
    sys.exit(f"the storage has no bucket: {made.status}")
serve(lambda environ, start: proxy({**environ, "swift.cache": cache}, start), listening)
eventlet.hubs.get_hub().switch()
