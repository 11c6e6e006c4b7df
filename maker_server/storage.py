"""The object storage beside the maker's server, where booths bring their photos: a real one, which believes nothing but
signatures. It starts when somebody first speaks to it."""
import asyncio
import hashlib
import hmac
import subprocess
import sys
import time
from urllib.parse import quote, urlencode
from xml.etree import ElementTree

import aiohttp
from yarl import URL

from .server import Refused

BUCKET, ACCOUNT, SECRET = "qinglanyx", "maker:server", "known-to-this-machine-only"


class Storage:
    lifetime = 900  # of a signed address, in seconds

    def __init__(self, folder, listener, port, host):
        """Booths reach the listener at this port of this machine, phones find the objects at this host."""
        self.folder, self.listener, self.process = folder, listener, None
        self.host, self.address = f"127.0.0.1:{port}", f"http://{host}:{port}/v1/AUTH_maker/{BUCKET}"
        listener.setblocking(False)
        asyncio.get_running_loop().add_reader(listener, self.start)

    def start(self):
        asyncio.get_running_loop().remove_reader(self.listener)
        self.folder.mkdir(exist_ok=True)
        number = self.listener.fileno()
        self.process = subprocess.Popen(
            [sys.executable, "-m", "maker_server.object_store", self.folder, str(number), BUCKET, ACCOUNT, SECRET],
            pass_fds=[number], start_new_session=True)

    def stop(self):
        if self.process:
            self.process.terminate()
            self.process.wait()

    def signed(self, method, key="", headers={}, **query):
        """The address for one request, which must have these headers."""
        now = time.gmtime()
        day, second = time.strftime("%Y%m%d", now), time.strftime("%Y%m%dT%H%M%SZ", now)
        scope = f"{day}/us-east-1/s3/aws4_request"
        headers = {"host": self.host, **headers}
        names = ";".join(sorted(headers))
        query |= {"X-Amz-Algorithm": "AWS4-HMAC-SHA256", "X-Amz-Credential": f"{ACCOUNT}/{scope}", "X-Amz-Date": second,
                  "X-Amz-Expires": str(self.lifetime), "X-Amz-SignedHeaders": names}
        path, query = quote(f"/{BUCKET}/{key}"), urlencode(sorted(query.items()), quote_via=quote, safe="")
        told = "".join(f"{name}:{headers[name]}\n" for name in sorted(headers))
        request = "\n".join([method, path, query, told, names, "UNSIGNED-PAYLOAD"])
        text = "\n".join(["AWS4-HMAC-SHA256", second, scope, hashlib.sha256(request.encode()).hexdigest()])
        signature = f"AWS4{SECRET}".encode()
        for part in [*scope.split("/"), text]:
            signature = hmac.digest(signature, part.encode(), "sha256")
        return f"http://{self.host}{path}?{query}&X-Amz-Signature={signature.hex()}"

    async def ask(self, method, key="", content=None, **query):
        """What the server itself reads and writes there."""
        async with aiohttp.ClientSession() as session:
            async with session.request(method, URL(self.signed(method, key, **query), encoded=True), data=content) as answer:
                if answer.status >= 300:
                    raise Refused(404 if answer.status == 404 else 502, f"存储服务拒绝了 {key or BUCKET}")
                return await answer.read()

    async def objects(self, prefix, most=1000, after=""):
        """The next keys with their MD5 digests, and the last of them if more come behind it."""
        listing = ElementTree.fromstring(
            await self.ask("GET", **{"prefix": prefix, "max-keys": str(most), "marker": after}))
        found = {entry.findtext("{*}Key"): entry.findtext("{*}ETag").strip('"')
                 for entry in listing.iterfind("{*}Contents")}
        return found, list(found)[-1] if listing.findtext("{*}IsTruncated") == "true" else ""

    async def all_objects(self, prefix):
        found, after = await self.objects(prefix)
        while after:
            more, after = await self.objects(prefix, after=after)
            found |= more
        return found
