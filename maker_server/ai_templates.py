"""Jobs of the AI that paints a template's ground from a reference. They wait, run for some seconds, and each is billed
once: a request that comes again, since its answer was lost, is the same job."""
import asyncio
import base64
import secrets
import traceback
from concurrent.futures import ThreadPoolExecutor

from .ai_styles import sent_picture
from .server import Refused, member

PRICE = 60  # in hundredths of a yuan


def paint(*wish):
    from . import painter  # its numpy takes long to load: only for the first job, not at each start

    return painter.paint(*wish)


def regions(call, name):
    found = [{side: member(region, side, float) for side in "xywh"} for region in call.member(name, list)]
    if any(r["x"] < 0 or r["y"] < 0 or min(r["w"], r["h"]) < 0.0199 or max(r["x"] + r["w"], r["y"] + r["h"]) > 1.00001
           for r in found):
        raise Refused(422, f"{name} 超出画布")
    return found


def add(server):
    server.tables("""
        CREATE TABLE IF NOT EXISTS ai_jobs (id TEXT PRIMARY KEY, store TEXT NOT NULL REFERENCES stores,
            request TEXT NOT NULL UNIQUE, status TEXT NOT NULL, error TEXT, image BLOB, width INTEGER, height INTEGER);
    """)
    # What was running when the server ended is lost, and says so.
    server.run("UPDATE ai_jobs SET status = 'failed', error = '服务重启，任务已中断，请重新生成' WHERE status IN ('queued', 'running')")
    painting, tasks, ordered = ThreadPoolExecutor(1), set(), {"failures": 0, "wait": 1.5, "longest": 1536}

    def told(row):
        answer = {"id": row["id"], "status": row["status"]}
        if row["error"]:
            answer["error"] = row["error"]
        if row["status"] == "succeeded":
            answer["result"] = {"imageBase64": base64.b64encode(row["image"]).decode(), "mime": "image/jpeg",
                                "width": row["width"], "height": row["height"]}
        return answer

    def fail(job, error):
        server.run("UPDATE ai_jobs SET status = 'failed', error = ? WHERE id = ?", error, job)

    async def work(job, *wish):
        try:
            await run(job, *wish)
        except Exception:
            traceback.print_exc()
            fail(job, "生成服务出错，请重新生成")

    async def run(job, *wish):
        await asyncio.sleep(ordered["wait"])
        server.run("UPDATE ai_jobs SET status = 'running' WHERE id = ?", job)
        if ordered["failures"]:
            ordered["failures"] -= 1
            return fail(job, "描述含有不支持的内容，请修改后重试")
        image, width, height = await asyncio.get_running_loop().run_in_executor(painting, paint, ordered["longest"], *wish)
        server.run("UPDATE ai_jobs SET status = 'succeeded', image = ?, width = ?, height = ? WHERE id = ?",
                   image, width, height, job)

    @server.route("POST", "/api/ai/templates/jobs")
    def submit(call):
        store, request = call.machine()["store"], call.member("requestId", str)
        known = server.one("SELECT * FROM ai_jobs WHERE request = ? AND store = ?", request, store)
        if known:
            return told(known)
        if not 1 <= len(call.member("description", str).strip()) <= 2000:
            raise Refused(422, "效果描述须填写 1–2000 字")
        slots, texts = regions(call, "slots"), regions(call, "textRegions")
        if not 1 <= len(slots) <= 8:
            raise Refused(422, "须有 1–8 个照片区域")
        reference, job = sent_picture(call), secrets.token_hex(8)
        width, height = call.member("width", int), call.member("height", int)
        server.bill(store, request, "template", PRICE)
        server.run("INSERT INTO ai_jobs (id, store, request, status) VALUES (?, ?, ?, 'queued')", job, store, request)
        task = asyncio.get_running_loop().create_task(work(job, reference, width, height, slots, texts))
        tasks.add(task)
        task.add_done_callback(tasks.discard)
        return {"id": job, "status": "queued"}

    @server.route("GET", "/api/ai/templates/jobs/{id}")
    def status(call):
        row = server.one("SELECT * FROM ai_jobs WHERE id = ? AND store = ?", call.request.match_info["id"],
                         call.machine()["store"])
        if not row:
            raise Refused(404, "没有这个任务")
        return told(row)

    @server.command
    def ai_refuse(times):
        """The next jobs fail while they run."""
        ordered["failures"] = int(times)

    @server.command
    def ai_pace(wait, longest):
        """From now on jobs wait so many seconds, and their pictures have so many pixels on their longer side."""
        ordered["wait"], ordered["longest"] = float(wait), int(longest)
