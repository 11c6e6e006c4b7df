"""Uses libwirecam as a stranger would: opens the camera, looks through it and takes a picture.

With "crash" it breaks off with the session open, with "silence" it asks a camera that says nothing any more."""
import ctypes
import json
import os
import struct
import sys

lib = ctypes.CDLL(sys.argv[1])
lib.bridge_usb_get_last_error.restype = ctypes.c_void_p
lib.bridge_usb_free.argtypes = [ctypes.c_void_p]


def last_error():
    text = lib.bridge_usb_get_last_error()
    try:
        return ctypes.string_at(text).decode()
    finally:
        lib.bridge_usb_free(text)


def check(result, step):
    if result >= 0:
        return result
    sys.exit(f"{step}: {last_error()}")


check(lib.bridge_usb_init(), "init")
text, count = ctypes.c_void_p(), ctypes.c_int32()
check(lib.bridge_usb_list_cameras(ctypes.byref(text), ctypes.byref(count)), "list")
cameras = json.loads(ctypes.string_at(text))
lib.bridge_usb_free(text)
assert len(cameras) == count.value == 1, cameras

assert lib.bridge_usb_open_session(0, 1) == -1, "nothing is open yet"
camera = check(lib.bridge_usb_open(cameras[0]["vid"], cameras[0]["pid"]), "open")
assert lib.bridge_usb_open(cameras[0]["vid"], 1) == -1, "there is no such model"
assert last_error() == "没找到 vid=0x04a9 pid=0x0001 的设备"
if lib.bridge_usb_ptp_probe(camera) == 1:
    check(lib.bridge_usb_open_session(camera, 1), "session")
assert lib.bridge_usb_ptp_probe(camera) == 0

if "silence" in sys.argv:
    question = struct.pack("<IHHII", 16, 1, 0x9115, 1, 1)  # has no data
    answer, size = ctypes.create_string_buffer(1000), ctypes.c_int32()
    roads = lib.bridge_usb_send_ptp, lib.bridge_usb_send_ptp_ctrl
    assert roads[0](camera, question, len(question), answer, len(answer), ctypes.byref(size)) == 0 and size.value == 12
    print("it may fall silent", flush=True)
    sys.stdin.readline()
    for ask in roads:
        print(ask(camera, question, len(question), answer, len(answer), ctypes.byref(size)), last_error())
    print(lib.bridge_usb_ptp_probe(camera))
    sys.exit()

check(lib.bridge_usb_start_liveview(camera), "live view")
buffer = ctypes.create_string_buffer(4 << 20)
for _ in range(3):
    size = check(lib.bridge_usb_pull_evf_frame(camera, buffer, len(buffer)), "frame")
    assert buffer.raw[:3] == b"\xff\xd8\xff" and size > 1000
assert lib.bridge_usb_pull_evf_frame(camera, buffer, 100) == -1, "no room"
if "crash" in sys.argv:
    os._exit(0)
check(lib.bridge_usb_stop_liveview(camera), "end of live view")

check(lib.bridge_usb_take_picture(camera, 0), "picture")
check(lib.bridge_usb_close_session(camera), "end of session")
lib.bridge_usb_close(camera)
lib.bridge_usb_shutdown()
print("all done")
