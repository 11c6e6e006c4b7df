"""The booth's published packages, and the news of them."""
import asyncio
import hashlib
import html
import json
import shutil
import subprocess
import time
from pathlib import Path

from aiohttp import web

from .server import Refused

BREATH = 20  # seconds: a silent stream looks dead


def add(server):
    server.tables("""
        CREATE TABLE IF NOT EXISTS releases (file TEXT PRIMARY KEY, version TEXT NOT NULL, build TEXT NOT NULL,
            notes TEXT NOT NULL, sha256 TEXT NOT NULL, bytes INTEGER NOT NULL, date REAL NOT NULL);
    """)
    folder = server.folder / "releases"
    folder.mkdir(exist_ok=True)
    listeners = set()

    def packages():
        return [{"platform": "macOS",  # as the booths know themselves
                 "channel": "beta", "version": row["version"], "build": row["build"], "notes": row["notes"],
                 "date": time.strftime("%Y-%m-%d", time.localtime(row["date"])), "sha256": row["sha256"],
                 "bytes": row["bytes"], "file": row["file"], "downloadPath": f"/site/downloads/{row['file']}"}
                for row in server.all("SELECT * FROM releases ORDER BY date DESC")]

    @server.route("GET", "/api/app/releases")
    def releases(_):
        return {"packages": packages()}

    async def events(request):
        answer = web.StreamResponse(headers={"Content-Type": "text/event-stream", "Cache-Control": "no-cache"})
        await answer.prepare(request)
        news = asyncio.Event()
        listeners.add(news)
        try:
            while True:
                revision = hashlib.sha256(json.dumps(packages()).encode()).hexdigest()
                await answer.write(f"data: {json.dumps({'revision': revision})}\n\n".encode())
                try:
                    await asyncio.wait_for(news.wait(), BREATH)
                except asyncio.TimeoutError:
                    pass
                news.clear()
        except ConnectionResetError:
            return answer
        finally:
            listeners.discard(news)

    async def download(request):
        if not server.one("SELECT 1 FROM releases WHERE file = ?", request.match_info["file"]):
            raise web.HTTPNotFound
        return web.FileResponse(folder / request.match_info["file"])

    async def page(_):
        links = "".join(f"<li><a href='{package['downloadPath']}'>{html.escape(package['file'])}</a> "
                        f"{html.escape(package['notes'])}" for package in packages())
        return web.Response(text=f"<!DOCTYPE html><title>Snap Kiosk</title><ul>{links}</ul>", content_type="text/html")

    server.app.router.add_get("/api/app/releases/events", events)
    server.app.router.add_get("/site/downloads/{file}", download)
    server.app.router.add_get("/site/pages/download.html", page)

    @server.command
    def publish(package, *notes):
        """Offers a booth's package to all booths."""
        facts = subprocess.run(["dpkg-deb", "--field", package, "Version"], check=True, capture_output=True, text=True)
        version, _, build = facts.stdout.strip().partition("-")
        if not build.isdigit():
            raise Refused(400, f"{package} is no package of scripts/make-package")
        copy = folder / Path(package).name
        shutil.copyfile(package, copy)
        with copy.open("rb") as content:
            digest = hashlib.file_digest(content, "sha256")
        server.run("INSERT OR REPLACE INTO releases VALUES (?, ?, ?, ?, ?, ?, ?)", copy.name, version, build,
                   " ".join(notes), digest.hexdigest(), copy.stat().st_size, time.time())
        for news in listeners:
            news.set()
