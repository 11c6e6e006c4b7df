"""The maker's own templates: the pictures of the booth's welcome themes as their ground, each in four layouts."""
import base64
import functools
import io
from pathlib import Path

from PIL import Image, ImageEnhance, ImageFilter, ImageOps

PICTURES = Path(__file__).parents[1] / "assets/welcome_themes/premium_v3/backgrounds"
UPRIGHT, ACROSS = (1200, 1800), (1800, 1200)

THEMES = {  # the picture's name: the series, the template's name, its two lines, their colour and that of the frames
    "wedding_garden": ("婚礼", "花园婚礼", "WE ARE MARRIED", "我们结婚啦", 0xFFFFFFFF, 0xFFFFFFFF),
    "birthday_party": ("派对", "生日派对", "HAPPY BIRTHDAY", "生日快乐", 0xFFFFFFFF, 0xFFFFF4E0),
    "graduation": ("节日", "毕业季", "CONGRATULATIONS", "青春不散场", 0xFFFFFFFF, 0xFFF6F4EC),
    "neon_party": ("派对", "霓虹之夜", "PARTY NIGHT", "今夜不眠", 0xFFFFFFFF, 0xFF1A1030),
    "retro_film": ("派对", "复古胶片", "GOOD OLD DAYS", "旧时光", 0xFFFFF3D6, 0xFFF3E7CB),
    "chinese_new_year": ("节日", "新春纳福", "HAPPY NEW YEAR", "恭贺新禧", 0xFFFFE9B0, 0xFFFFF1D0),
}
LAYOUTS = {  # name, "layout", paper, places of the photos (centre and size), place of the first line
    "single": ("单张", "single", UPRIGHT, [(0.5, 0.42, 0.82, 0.7)], 0.86),
    "double": ("双拼", "strip2", UPRIGHT, [(0.5, 0.235, 0.82, 0.37), (0.5, 0.635, 0.82, 0.37)], 0.885),
    "four": ("四宫格", "grid4", UPRIGHT,
             [(0.27, 0.23, 0.42, 0.37), (0.73, 0.23, 0.42, 0.37), (0.27, 0.63, 0.42, 0.37), (0.73, 0.63, 0.42, 0.37)], 0.885),
    "story": ("一大两小", "collage", ACROSS, [(0.345, 0.42, 0.59, 0.72), (0.825, 0.235, 0.29, 0.35), (0.825, 0.605, 0.29, 0.35)],
              0.87),
}


@functools.cache
def ground(theme, size):
    picture = ImageOps.fit(Image.open(PICTURES / f"{theme}.jpg"), (size[0] // 2, size[1] // 2), Image.BILINEAR)
    picture = picture.filter(ImageFilter.BoxBlur(1))  # half the size is enough for what nobody looks at closely
    file = io.BytesIO()
    ImageEnhance.Brightness(picture).enhance(0.86).save(file, "JPEG", quality=90)
    return base64.b64encode(file.getvalue()).decode()


def element(name, kind, x, y, w, h, **rest):
    return {"id": name, "type": kind, "x": x, "y": y, "w": w, "h": h} | rest


def id_of(theme, layout):
    return f"cloud-{theme.replace('_', '-')}-{layout}"


def bundle(theme, layout):
    series, name, english, chinese, text_colour, frame_colour = THEMES[theme]
    layout_name, kind, size, photos, line = LAYOUTS[layout]
    id, across = id_of(theme, layout), size == ACROSS
    picture = f"ta-{id}-0-jpg"
    rim, elements = 18 / size[0], [element("ground", "image", 0.5, 0.5, 1, 1, assetPath=picture, imageStretch=True, locked=True)]
    for i, (x, y, w, h) in enumerate(photos):
        frame = element(f"frame-{i}", "rect", x, y, w + 2 * rim, h + 2 * rim * size[0] / size[1], color=frame_colour, radius=6)
        elements += [frame, element(f"photo-{i}", "photo", x, y, w, h, slotIndex=i)]
    letters = 1 if size == UPRIGHT else 0.75
    words = {"color": 0, "textAlign": "center", "fontColor": text_colour}
    elements += [element("title", "text", 0.5, line, 0.9, 0.06, text=english, fontSize=54 * letters, bold=True, **words),
                 element("names", "text", 0.5, line + 0.062, 0.9, 0.05, text=chinese, fontSize=34 * letters, **words)]
    template = {"id": id, "name": f"{name} · {layout_name}", "layout": kind, "paperSizeEnum": "size4R",
                "orientation": "landscape" if across else "portrait", "dpi": 300, "photoCount": len(photos),
                "series": series, "group": name, "elements": elements}
    return {"id": id, "version": 1, "template": template, "assets": {picture: {"name": f"{theme}.jpg", "data": ground(theme, size)}},
            "series": series, "group": name}


def bundles_besides(known):
    return (bundle(theme, layout) for theme in THEMES for layout in LAYOUTS if id_of(theme, layout) not in known)
