"""What networks do to answers, on order: for tests, which also read here what has arrived."""
import asyncio
import contextlib
import json
import socket

from aiohttp import web

LOGIN_PAGE = "<!DOCTYPE html><title>Hotel Wi-Fi</title><form>Room number <input name=room></form>"


class Line:
    """The line between booths and the storage, which can be bad, too."""
    kind, amount = "good", 0


async def relay(listener):
    """Lets the line end at this socket, and returns the one behind it for the storage."""
    behind = socket.create_server(("127.0.0.1", 0))
    listener.setsockopt(socket.SOL_SOCKET, socket.SO_RCVBUF, 1 << 16)  # or a slow line would swallow whole photos

    async def carry(reader, writer, far):
        passed = 0
        with contextlib.suppress(ConnectionError):
            while piece := await reader.read(1 << 14):
                if Line.kind == "slow":
                    await asyncio.sleep(len(piece) / Line.amount)
                passed += len(piece)
                if Line.kind == "down" or (Line.kind == "cut" and passed > Line.amount):
                    far.transport.abort()
                    return writer.transport.abort()
                writer.write(piece)
                await writer.drain()
        writer.close()

    async def connected(reader, writer):
        if Line.kind == "login-page":
            await reader.readuntil(b"\r\n\r\n")
            writer.write(b"HTTP/1.1 200 OK\r\nContent-Type: text/html\r\nContent-Length: %d\r\nConnection: close\r\n\r\n%s" %
                         (len(LOGIN_PAGE), LOGIN_PAGE.encode()))
            with contextlib.suppress(ConnectionError):
                while await reader.read(1 << 16):
                    pass
            return writer.close()
        far_reader, far_writer = await asyncio.open_connection(*behind.getsockname())
        await asyncio.gather(carry(reader, far_writer, writer), carry(far_reader, writer, far_writer))

    Line.server = await asyncio.start_server(connected, sock=listener)
    return behind


def add(server):
    orders, seen = [], []

    @server.command
    def line(kind, amount="0"):
        """To the storage: good, down, login-page, slow (bytes a second for each connection), or cut (after so many)."""
        Line.kind, Line.amount = kind, int(amount)

    @server.command
    def fault(path, kind, times="1", target=""):
        """The next answers to requests whose path begins so: silence, half, cut, changed, lost, redirect, login-page or a status."""
        orders.append({"path": path, "kind": kind, "left": int(times), "target": target})

    @server.command
    def lifetime(seconds):
        """Of the addresses that are signed from now on."""
        server.storage.lifetime = int(seconds)

    @server.command
    def well():
        orders.clear()

    @server.command
    def requests(path):
        return [request for request in seen if request["path"].startswith(path)]

    @web.middleware
    async def between(request, handler):
        body = b"" if request.content_type == "multipart/form-data" else await request.read()
        seen.append({"method": request.method, "path": request.path_qs, "headers": dict(request.headers),
                     "body": body.decode(errors="replace")})
        order = next((order for order in orders if order["left"] and request.path.startswith(order["path"])), None)
        if not order:
            return await handler(request)
        order["left"] -= 1
        kind = order["kind"]
        if kind == "silence":
            await asyncio.sleep(3600)
        if kind == "redirect":
            return web.Response(status=307, headers={"Location": order["target"]})
        if kind == "login-page":
            return web.Response(text=LOGIN_PAGE, content_type="text/html")
        if kind.isdigit():
            return web.Response(status=int(kind), text=json.dumps({"error": f"status {kind}"}))
        if kind == "lost":  # all is done, and the booth doesn't hear of it
            await handler(request)
            request.transport.abort()
            return web.Response()
        return await broken(request, await handler(request), kind)

    async def broken(request, answer, kind):
        body = answer.body if isinstance(answer, web.Response) else answer._path.read_bytes()  # or of a file
        if kind == "changed":
            return web.Response(body=body[:-1] + bytes([body[-1] ^ 1]))
        half = web.StreamResponse(status=answer.status, headers={"Content-Type": answer.content_type})
        half.content_length = len(body)
        await half.prepare(request)
        await half.write(body[:len(body) // 2])
        if kind == "half":
            await asyncio.sleep(3600)
        request.transport.close()
        return half

    async def send_bytes(request):
        return web.Response(body=bytes(int(request.query["count"])))

    async def stream(request):
        answer = web.StreamResponse(headers={"Content-Type": "text/event-stream"})
        await answer.prepare(request)
        with contextlib.suppress(ConnectionResetError):
            for number in range(1, 10_000):
                await answer.write(f"data: {number}\n".encode())
                await asyncio.sleep(0.05)
        return answer

    server.app.router.add_get("/test/bytes", send_bytes)
    server.app.router.add_get("/test/stream", stream)
    server.app.middlewares.append(between)
