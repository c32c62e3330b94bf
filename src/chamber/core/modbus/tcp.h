#pragma once

#include "chamber/core/links/tcplink.h"
#include "chamber/core/modbus/registers.h"

namespace chamber::modbus {

enum Function : quint8 { ReadHolding = 3, ReadInput = 4, WriteOne = 6, WriteSeveral = 16 };

// A request as some types bend it: `count` and `byteCount` may say something else than `data`.
struct Request {
    quint8 unit = 0;
    quint8 function = ReadHolding;
    quint16 first = 0;              // register
    quint16 count = 1;              // of registers; for WriteOne the value
    QByteArray data{};              // of WriteSeveral
    std::optional<int> byteCount{}; // otherwise that of `data`
};

quint16 newId(); // a random one
QByteArray encode(const Request &request, quint16 id);

// The reply's frame: one with another number answers an earlier request and is dropped.
TakeReply replyTo(quint16 id);

// What the chamber answered: the registers that a read brought, or the echo of a write. An exception is
// neither, but a failure that names it.
Result<QByteArray> contentOf(const QByteArray &frame);

// One exchange on an open connection, under a random number or the given one.
Result<QByteArray> ask(TcpLink &link, const Request &request, std::optional<quint16> id = {},
                       std::chrono::milliseconds limit = replyLimit);

} // namespace chamber::modbus
