"""Pages for phones and browsers: a file of HTML, with what it shows as data that no text can break out of."""
import html
import json
import re
from pathlib import Path

from aiohttp import web

FOLDER = Path(__file__).with_name("pages")
ALBUM = FOLDER.parents[1] / "app/cloud/album/web"  # guests see the same album in the venue and in the cloud


def page(name, title, data, folder=FOLDER):
    text = (folder / f"{name}.html").read_text()
    for line, file in re.findall(r'(<link rel="stylesheet" href="(.+?)">)', text):
        text = text.replace(line, f"<style>{(folder / file).read_text()}</style>")
    for line, file in re.findall(r'(<script src="(.+?)"></script>)', text):
        text = text.replace(line, f"<script>{(folder / file).read_text()}</script>")
    text = text.replace("{{title}}", html.escape(title).replace("{", "&#123;"))
    text = text.replace("{{data}}", json.dumps(data, ensure_ascii=False).replace("<", "\\u003c"))
    return web.Response(text=text, content_type="text/html")
