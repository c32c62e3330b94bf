#include "testing/desktop.h"

#include "testing/support.h"

namespace test {
namespace {

constexpr char sessionManager[] = R"(
import os
from ctypes import *
from select import select
sm, ice, text = CDLL('libSM.so.6'), CDLL('libICE.so.6'), create_string_buffer(256)
ice.IceGetListenConnectionString.restype, ice.IceAcceptConnection.restype = c_char_p, c_void_p
class Value(Structure):
    _fields_ = [('length', c_int), ('bytes', c_char_p)]
class Property(Structure):
    _fields_ = [('name', c_char_p), ('type', c_char_p), ('count', c_int), ('values', POINTER(Value))]
handler = CFUNCTYPE(c_int, c_void_p, c_void_p, c_void_p)
trust = CFUNCTYPE(c_int, c_char_p)(lambda host: 1)
answer = handler(lambda *_: 1)
interact = handler(lambda *_: print('wants to ask', flush=True) or 1)
done = handler(lambda client, _, refuses: print('refused' if refuses else 'agreed', flush=True) or 1)
@handler
def register(client, _, former):
    global session
    if former:
        return 0
    session = c_void_p(client)
    sm.SmsRegisterClientReply(session, b'1')
    sm.SmsSaveYourself(session, 1, 0, 0, 0)
    return 1
@CFUNCTYPE(None, c_void_p, c_void_p, c_int, POINTER(POINTER(Property)))
def note(client, _, count, properties):
    global restart
    for each in properties[:count]:
        if each.contents.name == b'RestartStyleHint':
            restart = each.contents.values[0].bytes[0]
# Only now may a log-out begin: it would be taken for a part of this.
saved = handler(lambda *_: print('restart', restart, flush=True) or 1)
@CFUNCTYPE(c_int, c_void_p, c_void_p, POINTER(c_ulong), POINTER(c_void_p), c_void_p)
def admit(client, _, mask, callbacks, reason):
    mask[0], own = 0x3ff, {0: register, 1: interact, 2: done, 5: saved, 7: note}
    for number in range(10):
        callbacks[2 * number] = cast(own.get(number, answer), c_void_p).value
    return 1
sm.SmsInitialize(b'Desktop', b'1', admit, None, trust, 256, text)
count, listeners, status = c_int(), POINTER(c_void_p)(), c_int()
ice.IceListenForConnections(byref(count), byref(listeners), 256, text)
listener = c_void_p(listeners[count.value - 1]) # not one on the network
ice.IceSetHostBasedAuthProc(listener, trust)
print(ice.IceGetListenConnectionString(listener).decode(), flush=True)
client = c_void_p(ice.IceAcceptConnection(listener, byref(status)))
while True:
    if 0 not in select([0, ice.IceConnectionNumber(client)], [], [])[0]:
        ice.IceProcessMessages(client, None, None)
    elif os.read(0, 1) == b'L':
        sm.SmsSaveYourself(session, 2, 1, 2, 0)
    else:
        sm.SmsInteract(session)
)";

// Waits for the first line.
QByteArray start(QProcess &process, const QString &program, const QStringList &arguments)
{
    process.start(program, arguments);
    if (!eventually([&] { return process.canReadLine(); }))
        throw std::runtime_error(program.toStdString() + " did not start.");
    return process.readLine().trimmed();
}

} // namespace

Desktop::Desktop()
{
    environment.insert("DISPLAY", ':' + start(screen, "Xvfb", {"-displayfd", "1", "-nolisten", "unix"}));
    environment.insert("QT_QPA_PLATFORM", "xcb");
    environment.insert("SESSION_MANAGER", start(manager, "python3", {"-c", sessionManager}));
}

Desktop::~Desktop()
{
    for (QProcess *process : {&manager, &screen}) {
        process->kill();
        process->waitForFinished();
    }
}

void Desktop::logOut()
{
    manager.write("L");
}

void Desktop::letAsk()
{
    manager.write("?");
}

QByteArray Desktop::heard()
{
    eventually([this] { return manager.canReadLine(); });
    return manager.readLine().trimmed();
}

} // namespace test
