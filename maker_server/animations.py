"""The little animations that the maker shows on the booths while a photo is taken, and when it is there."""
import math
import random

from aiohttp import web

RATE, SIZE = 30, 200


def still(value):
    return {"a": 0, "k": value}


def moving(*steps):
    """Values with the frames at which they are reached."""
    soft = {"i": {"x": [0.4], "y": [1]}, "o": {"x": [0.6], "y": [0]}}
    ends = [value for _, value in steps[1:]]
    return {"a": 1, "k": [{"t": frame, "s": value, "e": end} | soft for (frame, value), end in zip(steps, ends)] +
                         [{"t": steps[-1][0]}]}


def layer(number, shapes, length, **transform):
    rest = {"o": still(100), "r": still(0), "p": still([SIZE / 2, SIZE / 2, 0]), "a": still([0, 0, 0]), "s": still([100, 100, 100])}
    place = {"ty": "tr", "p": still([0, 0]), "a": still([0, 0]), "s": still([100, 100]), "r": still(0), "o": still(100)}
    return {"ddd": 0, "ind": number, "ty": 4, "nm": f"layer {number}", "sr": 1, "ks": rest | transform, "ao": 0,
            "shapes": [{"ty": "gr", "it": shapes + [place]}], "ip": 0, "op": length, "st": 0, "bm": 0}


def animation(name, length, layers):
    return {"v": "5.7.0", "fr": RATE, "ip": 0, "op": length, "w": SIZE, "h": SIZE, "nm": name, "ddd": 0, "assets": [],
            "layers": layers}


def colour(red, green, blue):
    return still([red / 255, green / 255, blue / 255, 1])


COLOURS = [(255, 92, 122), (255, 200, 70), (92, 200, 250), (140, 110, 255), (90, 220, 150)]


def waiting():
    """Three dots that hop after each other."""
    length = 36
    dots = []
    for i in range(3):
        x, at = 50 + i * 50, i * 5
        place = moving((at, [x, 115, 0]), (at + 9, [x, 70, 0]), (at + 18, [x, 115, 0]), (length, [x, 115, 0]))
        dots.append(layer(i + 1, [{"ty": "el", "p": still([0, 0]), "s": still([32, 32])},
                                  {"ty": "fl", "c": colour(*COLOURS[i]), "o": still(100), "r": 1}], length, p=place))
    return animation("waiting", length, dots)


def celebration():
    """A star that pops up, with confetti flying from it."""
    length, chance = 45, random.Random(5)
    star = [{"ty": "sr", "sy": 1, "d": 1, "pt": still(5), "p": still([0, 0]), "r": still(0), "ir": still(20), "is": still(0),
             "or": still(44), "os": still(0)}, {"ty": "fl", "c": colour(255, 200, 70), "o": still(100), "r": 1}]
    pop = moving((0, [0, 0, 100]), (9, [120, 120, 100]), (14, [100, 100, 100]), (length, [100, 100, 100]))
    layers = [layer(1, star, length, s=pop, r=moving((0, [-30]), (12, [0]), (length, [8])))]
    for i in range(20):
        angle, far = i / 20 * 2 * math.pi + chance.uniform(-0.1, 0.1), chance.uniform(65, 95)
        end = [SIZE / 2 + far * math.cos(angle), SIZE / 2 + far * math.sin(angle) + 14, 0]
        piece = [{"ty": "rc", "d": 1, "p": still([0, 0]), "s": still([9, 15]), "r": still(2)},
                 {"ty": "fl", "c": colour(*COLOURS[i % 5]), "o": still(100), "r": 1}]
        layers.append(layer(i + 2, piece, length, p=moving((4, [SIZE / 2, SIZE / 2, 0]), (30, end), (length, end)),
                            r=moving((0, [0]), (length, [chance.uniform(180, 540)])),
                            o=moving((30, [100]), (length, [0]))))
    return animation("celebration", length, layers)


def add(server):
    files = {"waiting-1": waiting(), "celebration-1": celebration()}

    @server.route("GET", "/api/machine/capture-settings")
    def settings(call):
        def told(name):
            return {"id": name, "url": f"https://{call.request.host}/animations/{name}.json", "type": "lottie"}

        return {"wait": told("waiting-1"), "celebrate": told("celebration-1")}

    async def send(request):
        if request.match_info["name"] not in files:
            raise web.HTTPNotFound()
        return web.json_response(files[request.match_info["name"]])

    server.app.router.add_get("/animations/{name}.json", send)
