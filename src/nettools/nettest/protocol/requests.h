#pragma once

#include "platform/bytes.h"
#include "platform/result.h"
#include "records/remote/message.h"

// Requests as they go on the wire. Their size is not always that of the header and `Len` bytes.
namespace nettest {

using namespace records;
using namespace records::remote;

// Cut to the field, or filled up with zeros.
void setText(std::span<char> field, const QString &text);
// For the name of a file, which the tester would look for in vain if this fails.
void setFileName(std::span<char> field, const QString &name);
Result<void> checkFileName(const QString &name, qsizetype longest);

QByteArray request(Request kind, int channel = 0, QByteArrayView payload = {});
// With a `Len` of its own, cut or filled with zeros to `size` bytes in all.
QByteArray sizedRequest(Request kind, int channel, int length, int size, QByteArrayView payload = {});
// The header alone, for the channels from the first on.
QByteArray rangeRequest(Request kind, int count = maxChannelsInRange);

QByteArray logIn(const QString &user, const QString &password);
// Hexadecimal, or for a tester with 64 flags decimal too.
Result<QByteArray> setGlobalFlags(const QString &typed, bool isNextGen);
// "1, 9"; channels count from 1.
QByteArray selectChannels(const QString &list);

struct TestNames {
    QString test, procedure, comment;
};
// In bytes, behind the test's name.
qsizetype roomForProcedure(const TestNames &names);
// Request::StartTest or Request::CheckStart.
QByteArray startTest(Request kind, int channel, const TestNames &names);
// `procedure` is the regime.
QByteArray startRegime(int channel, const TestNames &names);
Result<QByteArray> setStartData(int channel, const QString &test, const QString &comment,
                                std::optional<float> cRate);

} // namespace nettest
