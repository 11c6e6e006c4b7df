"""The maker's server, small but real. scripts/maker-server says how it is used."""
import argparse
import asyncio
import json
import logging
import os
import secrets
import shlex
import signal
import socket
import ssl
import sys
import tempfile
from pathlib import Path

from aiohttp import web

from . import (accounts, ai_styles, ai_templates, albums, animations, certificates, events, faults, guests, machines,
               photographers, prints, releases, remote, support, templates, videos)
from .server import Server, Transaction
from .storage import Storage

SUBJECTS = [accounts, machines, events, prints, support, releases, albums, guests, animations, videos, ai_styles,
            ai_templates, templates, remote, photographers]
PHONE = "13800138000"


def listen(folder, host, name):
    """At the same port as the last time, if it is free: booths remember where they are signed in."""
    known = folder / name
    try:
        return socket.create_server((host, int(known.read_text())))
    except OSError:
        listener = socket.create_server((host, 0))
    known.write_text(str(listener.getsockname()[1]))
    return listener


async def answer_commands(server, reader, writer):
    """Each line is a JSON list, a command and its arguments; each answer an object with its result or the problem."""
    while line := await reader.readline():
        try:
            name, *arguments = json.loads(line)
            answer = {"result": await server.complete(server.commands[name], *arguments)}
        except Exception as problem:  # whoever asked gets to know it
            answer = {"problem": f"{type(problem).__name__}: {problem}"}
        writer.write(json.dumps(answer).encode() + b"\n")
        await writer.drain()
    writer.close()


async def serve(folder, options):
    folder.mkdir(parents=True, exist_ok=True)
    folder.chmod(0o700)
    listener, storage_listener = listen(folder, options.listen, "port"), listen(folder, options.listen, "storage-port")
    port, lan = listener.getsockname()[1], certificates.lan_address()
    storage_port, storage_host = storage_listener.getsockname()[1], options.listen if options.listen == "127.0.0.1" else lan
    if options.faults:
        storage_listener = await faults.relay(storage_listener)
    storage = Storage(folder / "storage", storage_listener, storage_port, storage_host)
    server = Server(folder, f"https://{lan}:{port}", storage)
    for subject in SUBJECTS + [faults] * options.faults:
        subject.add(server)
    encryption = ssl.create_default_context(ssl.Purpose.CLIENT_AUTH)
    encryption.load_cert_chain(*certificates.prepare(folder, lan))
    runner = web.AppRunner(server.app)
    await runner.setup()
    await web.SockSite(runner, listener, ssl_context=encryption, shutdown_timeout=1).start()
    control = folder / "control"
    control.unlink(missing_ok=True)
    await asyncio.start_unix_server(lambda *ends: answer_commands(server, *ends), control)

    password = secrets.token_urlsafe(6)
    with Transaction(server.database):
        server.commands["account"](PHONE, password, "晴岚测试门店")
    told = {"BOOTH_SERVER": f"https://127.0.0.1:{port}", "BOOTH_SERVER_CA": str(folder / "authority.pem"),
            "BOOTH_STORAGE": storage.address, "BOOTH_PHONE": PHONE, "BOOTH_PASSWORD": password, "MAKER_SERVER": str(folder)}
    if not options.quiet:
        names = "BOOTH_SERVER", "BOOTH_SERVER_CA", "BOOTH_STORAGE"
        addresses = [f"{name}={shlex.quote(told[name])}" for name in names]
        print(f"A booth finds the maker's server with\n{' '.join(addresses)}\n"
              f"Sign in with phone number {PHONE} and password {password}", flush=True)

    ended = asyncio.Event()
    for number in signal.SIGTERM, signal.SIGINT:
        asyncio.get_running_loop().add_signal_handler(number, ended.set)
    result = await run_beside(options.run, told, ended) if options.run else await ended.wait() and 0
    await runner.cleanup()
    storage.stop()
    return result


async def run_beside(command, environment, ended):
    process = await asyncio.create_subprocess_exec(*command, env=os.environ | environment)
    stop = asyncio.create_task(ended.wait())
    await asyncio.wait([stop, end := asyncio.create_task(process.wait())], return_when=asyncio.FIRST_COMPLETED)
    if not end.done():
        process.terminate()
    stop.cancel()
    return await end


def ask(folder, command):
    """Speaks to the running server."""
    with socket.socket(socket.AF_UNIX) as control:
        try:
            control.connect(str(folder / "control"))
        except OSError:
            sys.exit(f"no server runs in {folder}")
        control.sendall(json.dumps(command).encode() + b"\n")
        answer = json.loads(control.makefile().readline())
    if "problem" in answer:
        sys.exit(answer["problem"])
    if answer["result"] is not None:
        print(answer["result"] if isinstance(answer["result"], str) else json.dumps(answer["result"], indent=2))


logging.basicConfig()
parser = argparse.ArgumentParser(prog="maker-server")
parser.add_argument("--folder", type=Path, default=os.environ.get("MAKER_SERVER"))
parser.add_argument("--listen", default="127.0.0.1", metavar="ADDRESS")
parser.add_argument("--faults", action="store_true")
parser.add_argument("--fresh", action="store_true")
parser.add_argument("--quiet", action="store_true")
parser.add_argument("--run", nargs=argparse.REMAINDER)
parser.add_argument("command", nargs="*")
options = parser.parse_args()
folder = options.folder.resolve()
if options.command:
    if options.command[0] in ("publish", "deliver"):  # the server runs in another folder
        options.command[1:2] = [str(Path(path).resolve()) for path in options.command[1:2]]
    ask(folder, options.command)
elif options.fresh:
    with tempfile.TemporaryDirectory() as fresh:
        result = asyncio.run(serve(Path(fresh), options))
    sys.exit(result)
else:
    sys.exit(asyncio.run(serve(folder, options)))
