"""Pages for phones and browsers: a file of HTML, with what it shows as data that no text can break out of."""
import html
import json
from pathlib import Path

from aiohttp import web

FOLDER = Path(__file__).with_name("pages")


def page(name, title, data):
    text = (FOLDER / f"{name}.html").read_text()
    text = text.replace("{{style}}", (FOLDER / "style.css").read_text())
    text = text.replace("{{title}}", html.escape(title).replace("{", "&#123;"))
    text = text.replace("{{data}}", json.dumps(data, ensure_ascii=False).replace("<", "\\u003c"))
    return web.Response(text=text, content_type="text/html")
