"""Plays the AI that paints a template's ground: photos and texts vanish from a reference, the ground goes on behind them,
and each photo region is a nearly white opening with leaves over two corners.

It has the habits of such services: a size of its own, openings some pixels beside the marked places, a soft shadow inside
them, and whites that aren't quite white.
"""
import io
import os

os.environ["OPENBLAS_NUM_THREADS"] = "1"  # numpy reads it when it is loaded

import numpy
from PIL import Image, ImageDraw, ImageFilter


def filled(picture, known):
    """The unknown pixels take the colours around them: averages, pulled down a pyramid and pushed up again."""
    height, width = known.shape
    if known.all() or min(height, width) <= 2:
        mean = picture[known].mean(0) if known.any() else numpy.full(3, 128.0)
        return numpy.where(known[..., None], picture, mean)
    odd = (0, height % 2), (0, width % 2)
    colour = numpy.pad(picture * known[..., None], (*odd, (0, 0)))
    weight = numpy.pad(known.astype(float), odd)
    half = [(slice(y, None, 2), slice(x, None, 2)) for y in (0, 1) for x in (0, 1)]
    weight = sum(weight[part] for part in half)
    small = filled(sum(colour[part] for part in half) / numpy.maximum(weight, 1)[..., None], weight > 0)
    large = [numpy.asarray(Image.fromarray(small[..., i].astype("f4")).resize((width, height), Image.BILINEAR))
             for i in range(3)]
    return numpy.where(known[..., None], picture, numpy.stack(large, -1))


def leaf(draw, x, y, length, angle, colour):
    along = numpy.array([numpy.cos(angle), numpy.sin(angle)]) * length
    across = numpy.array([-numpy.sin(angle), numpy.cos(angle)]) * length * 0.3
    at = numpy.linspace(0, 1, 12)
    edge = [along * t + across * numpy.sin(t * numpy.pi) for t in at]
    edge += [along * t - across * numpy.sin(t * numpy.pi) for t in at[::-1]]
    draw.polygon([(x + dx, y + dy) for dx, dy in edge], fill=colour, outline=tuple(int(c * 0.8) for c in colour))


def paint(longest, reference, width, height, slots, texts):
    """A JPEG and its size. Slots and texts are those of the request: x, y, w, h in parts of the canvas."""
    chance, scale = numpy.random.default_rng(), longest / max(width, height)
    w, h = (max(16, round(side * scale / 16) * 16) for side in (width, height))
    picture = reference.convert("RGB").resize((w, h), Image.LANCZOS)

    known = numpy.ones((h, w), bool)
    for part in slots + texts:
        left, top = int((part["x"] - 0.012) * w), int((part["y"] - 0.012) * h)
        right, bottom = int((part["x"] + part["w"] + 0.012) * w), int((part["y"] + part["h"] + 0.012) * h)
        known[max(top, 0):bottom, max(left, 0):right] = False
    ground = Image.fromarray(filled(numpy.asarray(picture, float), known).clip(0, 255).astype("u1"))
    ground = ground.filter(ImageFilter.MedianFilter(5))

    mask = Image.new("L", (w, h))
    boxes = [[part["x"] * w, part["y"] * h, (part["x"] + part["w"]) * w, (part["y"] + part["h"]) * h] for part in slots]
    boxes = [[side + shift for side, shift in zip(box, chance.normal(0, w * 0.003, 4))] for box in boxes]
    for box in boxes:
        ImageDraw.Draw(mask).rounded_rectangle(box, w // 60, 255)
    depth = numpy.asarray(mask.filter(ImageFilter.GaussianBlur(w / 160)), float) / 255 * 2 - 1
    opening = numpy.array([252, 251, 247]) * (0.93 + 0.07 * depth.clip(0, 1)[..., None])
    inside = numpy.asarray(mask, float)[..., None] / 255
    painted = Image.fromarray((numpy.asarray(ground) * (1 - inside) + opening * inside).clip(0, 255).astype("u1"))

    colours = [colour for _, colour in ground.quantize(12).convert("RGB").getcolors()]
    vivid = sorted(colours, key=lambda colour: max(colour) - min(colour))[-3:]
    for left, top, right, bottom in boxes:
        for x, y in ((left, top), (right, bottom)):
            for i in range(9):
                leaf(ImageDraw.Draw(painted), x, y, w * chance.uniform(0.05, 0.09), i * 0.7 + chance.uniform(0, 0.3),
                     vivid[i % len(vivid)])
    file = io.BytesIO()
    painted.save(file, "JPEG", quality=92)
    return file.getvalue(), w, h
