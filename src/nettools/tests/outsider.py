"""A laboratory's own program: runs a test through TvkNetLib, and moves files over a bare socket.

    outsider.py LIBRARY PROCEDURE_FILE FETCHED_DATA_FILE
"""
import socket
import struct
import sys
import time
from ctypes import (CDLL, byref, c_double, c_float, c_int16, c_uint8, c_uint16, c_uint32, create_string_buffer)

library_path, procedure_path, fetched_path = sys.argv[1:]
library = CDLL(library_path)
AVAILABLE, SELECTED, ACTIVE, SUSPENDED, COMPLETED = range(5)
NO_REPLY = 3


def is_number(argument):
    return isinstance(getattr(argument, "value", None), (int, float))


def call(request, arguments):
    """Numbers go by reference, texts and arrays as they are."""
    return getattr(library, "PingTvkNet_" + request)(*[byref(a) if is_number(a) else a for a in arguments])


def ping(request, *arguments):
    """Returns the numbers as the library left them."""
    for _ in range(10):  # a busy tester may need more than the library's second
        result = call(request, arguments)
        if result != NO_REPLY:
            break
    assert result == 0, f"{request} gave {result}"
    return [argument.value for argument in arguments if is_number(argument)]


def command(request, *arguments, until):
    """No result tells whether the tester has carried it out, and without a reply it may still do so. `until` asks."""
    result = call(request, arguments)
    assert result in (0, NO_REPLY), f"{request} gave {result}"
    deadline = time.monotonic() + 40
    while not until():
        assert time.monotonic() < deadline, f"{request} has had no effect"
        time.sleep(0.02)


def several(kind, count):
    return [kind() for _ in range(count)]


def status(channel):
    values = ping("4_7", channel, *several(c_uint8, 2), c_uint16(), *several(c_uint32, 2), c_uint16(),
                  *several(c_float, 6), c_double())
    return {"state": values[3], "records": values[4], "current": values[11], "voltage": values[12]}


def is_active_with(amperes, channel):
    now = status(channel)
    return now["state"] == ACTIVE and abs(now["current"] - amperes) < 0.01


def transfer(udp, number, file_type, operation, count, data=b""):
    udp.send(struct.pack("<4H2BH", 1, number, 0xFFFF, 4 + len(data), file_type, operation, count) + data)
    reply = udp.recv(4096)
    assert reply[9] != 5, reply[12:]
    return reply[12:8 + struct.unpack_from("<H", reply, 6)[0]]


def send_procedure(udp, name, content):
    transfer(udp, 6, 3, 2, len(name), name)
    for block, offset in enumerate(range(0, len(content), 500)):
        transfer(udp, 6, 3, 3, block, content[offset:offset + 500])


def fetch_archived(udp, name):
    blocks = [transfer(udp, 7, 2, 1, len(name), name)]
    while len(blocks[-1]) == 500:
        blocks.append(transfer(udp, 7, 2, 4, len(blocks)))
    return b"".join(blocks)


def ask_about_the_system(channel):
    ping("0_0")
    assert ping("1_1", c_uint16(), *several(c_uint8, 2), c_uint16(), *several(c_uint8, 2), c_uint16(),
                *several(c_double, 2))[0] == 1
    name = create_string_buffer(51)
    assert ping("1_2", name, c_uint8(), *several(c_uint16, 6))[2] == 8 and name.value == b"Lab1"
    assert ping("3_1", channel, *several(c_float, 21))[6] == 5  # amperes in the highest range
    ping("3_2", channel, *several(c_double, 10))
    count, values, units = c_uint16(), (c_float * 48)(), create_string_buffer(193)
    assert ping("4_4", channel, count, values)[1] == 1 and 10 < values[0] < 40
    assert ping("4_5", channel, count, units)[1] == 1 and b"C" in units.value
    ping("7_1", channel, *several(c_uint8, 9), c_uint16(), create_string_buffer(50), create_string_buffer(50),
         *several(c_uint32, 2), c_uint8(), c_uint16(), c_int16())
    ping("7_4", channel, c_uint8(9), c_uint16())
    ping("4_2", c_uint16(200), c_uint16(2), values)
    assert values[:2] == [0, 0]


def run_test(channel):
    assert ping("1_3", b"C:\\Somewhere\\Sent.000", c_uint8()) == [1]
    command("6_1", channel, until=lambda: status(channel)["state"] == SELECTED)
    command("6_2", c_uint8(), c_uint8(), b"Outside", b"Sent.000", b"From Python", c_float(1), c_uint8(),
            until=lambda: is_active_with(1, channel) and status(channel)["records"] > 20)

    names = [create_string_buffer(size) for size in (26, 81, 26, 81)]
    ping("4_6", channel, *names)
    assert [name.value.strip() for name in names[:2]] == [b"Outside", b"From Python"]
    states, currents, variables = (c_uint16 * 8)(), (c_float * 8)(), (c_float * 15)()
    ping("4_1", c_uint16(0), c_uint16(8), (c_uint8 * 8)(), (c_uint8 * 8)(), states)
    assert list(states) == [AVAILABLE] * 7 + [ACTIVE]
    ping("4_3", c_uint16(0), c_uint16(8), currents)
    assert abs(currents[7] - 1) < 0.01
    flags = lambda: ping("4_8", channel, c_uint32(), variables)[1]
    command("5_1", c_uint32(6), until=lambda: flags() == 6)
    command("6_9", channel, c_uint8(15), c_float(2.5), until=lambda: flags() == 6 and variables[14] == 2.5)

    for request, state in ("6_3", SUSPENDED), ("6_4", ACTIVE), ("6_3", SUSPENDED), ("6_5", AVAILABLE):
        command(request, channel, until=lambda: status(channel)["state"] == state)
    command("6_6", channel, until=lambda: status(channel)["state"] == AVAILABLE)


def drive_directly(channel):
    output = lambda amperes: [c_float(amperes), c_float(4.2), c_float(20), c_float(0), c_uint8(4), c_uint8(ord("C"))]
    command("6_7", channel, b"Direct", *output(0.5), c_float(1), c_float(0), c_float(0),
            until=lambda: is_active_with(0.5, channel))
    command("6_8", channel, *output(1.5), until=lambda: is_active_with(1.5, channel))


with socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as udp:
    udp.connect(("127.0.0.1", 57550))
    udp.settimeout(30)
    with open(procedure_path, "rb") as procedure:
        send_procedure(udp, b"Sent.000", procedure.read())
    assert library.OpenTvkNet(b"127.000.000.001", 57560) == 0
    ask_about_the_system(c_uint16(7))
    run_test(c_uint16(7))
    drive_directly(c_uint16(2))
    assert library.CloseTvkNet() == 0
    with open(fetched_path, "wb") as fetched:
        fetched.write(fetch_archived(udp, b"Outside.008"))
