#include "events/eventtext.h"

#include "events/sentences.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "records/channelnumbers.h"
#include "records/sharedtable.h"
#include "records/sysevent.h"
#include "records/system.h"

#include <QStringBuilder>

namespace events {
namespace {

constexpr int firstFirmwareCode = 350;
constexpr int lastFirmwareCode = 450;
constexpr int firmwareCodeOffset = 195; // between an event's code and the board's RF2
constexpr int firstDebugCode = 1000;

QString decimal(qint64 value)
{
    return QString::number(value);
}

QString digits(quint32 value, int base, int width)
{
    return QString::number(value, base).toUpper().rightJustified(width, u'0');
}

quint8 byteOf(qint32 value, int index)
{
    return quint8(quint32(value) >> 8 * index);
}

QString ports(qint32 bits)
{
    const auto port = [&](int index) { return digits(byteOf(bits, index), 2, 8); };
    return QString("PortA=%1 PortB=%2 PortC=%3 PortD=%4").arg(port(0), port(1), port(2), port(3));
}

// clang-format off

QString safetyStop(qint32 trigger)
{
    switch (trigger) {
    case 0x0001: return "VHi";
    case 0x0002: return "VLo";
    case 0x0004: return "Ich";
    case 0x0008: return "Idis";
    case 0x0010: return "Pchan ch";
    case 0x0020: return "Pchan dis";
    case 0x0040: return "Pbrick ch";
    case 0x0080: return "Pbrick dis";
    case 0x0100: return "Over temperature";
    case 0x0200: return "SW generated lost current control";
    case 0x0400: return "Stop caused by erroneous function.";
    case 0x0800: return "The data file is too large.";
    case 0x1000: return "The function setpoint is out of range.";
    case 0x2000: return "Audit stop.";
    default: return "More than one trigger.";
    }
}

QString clientState(qint32 state, qint32 version, qint32 pac)
{
    switch (state) {
    case 1: return "SMB Client idle";
    case 2: return "SMB Reading";
    case 3: return "SMB Reading.";
    case 4: return "SMB Scanlist downloaded";
    case 5: return "SMB Scanlist DL timeout";
    case 6: return "SMB Boot loader running";
    case 128: return "SMB Verifying client";
    case 129: return "SMB Verify OK";
    case 130: return "SMB Verify FAIL. PAC=" + decimal(pac);
    case 131: return "SMB Programming client " + decimal(byteOf(version, 3));
    case 132: return "SMB Programming done";
    case 133: return "SMB Programming abort";
    case 134: return "SMB Programming timeout";
    default: return "SMB 0x" + digits(state, 16, 2);
    }
}

QString smb4State(qint32 state, qint32 major, qint32 minor)
{
    switch (state) {
    case 20: return "Status OK";
    case 30: return "Verifying FW";
    case 40: return "FW verified";
    case 50: return "FW verify fail";
    case 60: return "FW download";
    case 100: return "Started";
    case 200: return QString("Ready and running. FW version: %1.%2").arg(major).arg(minor);
    case 252: return "Fail reading flash";
    case 253: return "Not in bootloader";
    case 254: return "Comm Timeout -> no client";
    case 255: return "Bad reply";
    default: return "State " + decimal(state);
    }
}

// clang-format on

QString clientVersion(qint32 version, qint32 pac)
{
    if (version == 0)
        return ". Scanlist downloaded due to no data received for the last 20 seconds. PAC=" + decimal(pac);
    QString text = ". Ver.=";
    for (int index = 0; index < 4; ++index)
        text += decimal(byteOf(version, index)) + u'.';
    return text;
}

QString balancerError(qint32 error, bool ofSlave)
{
    constexpr const char *plain[] = {
        "No Error",
        "Timeout occurred",
        "group balancing network issue, a balancer didn’t respond for 60 seconds. Each balancer is timing "
        "the comms, so even the balancer which is disconnected from the network will cancel balancing.",
        "Balancing was cancelled early by user. This error only sets if the cancel command was sent while "
        "balancing.",
        "Bad information was sent, example: Vset = 0. Iset = 0.",
        "Voltage too high (greater than 5.5V), this could indicate a bad cell, or misuse of the system. Can "
        "indicate that there is a bad connection, doesn’t always indicate that the connection is bad.",
        "Over heated (temperature > 68C)",
    };
    if (error >= 0 && error < std::ssize(plain))
        return plain[error];

    const struct {
        int first, last; // for the balancer's channels from 1
        const char *text;
    } byChannel[] = {
        {7, 14,
         ofSlave ? "Unexpected voltage found on cell balancer channel "
                 : "Unexpected voltage found on cell balance channel "},
        {15, 22, "Open cell connection detected on cell balancer channel "},
        {23, 30, "Voltage too high on cell balancer channel "},
        {31, 37, "Over voltage detected while charging/discharging on cell balancer channel "},
    };
    for (const auto &[first, last, text] : byChannel) {
        if (error >= first && error <= last)
            return text + decimal(error - first + 1);
    }
    return ofSlave && error == 38 ? "Error 38" : "unknown error " + decimal(error);
}

QString balancerProblem(qint32 problem, qint32 error, qint32 number, bool ofSlave)
{
    constexpr int reportedError = 4;
    constexpr int firstNamed = 5;
    constexpr const char *named[] = {"CommError", "Slave errors", "Slaves out of sync"};

    const QString where = (ofSlave ? " on slave no " : " on board no ") + decimal(number);
    if (problem == reportedError) {
        const QString what = ": \"Reported Error\" " + balancerError(error, ofSlave);
        return "Cell balance problem" + (ofSlave ? where + what : what + where);
    }
    if (problem >= firstNamed && problem < firstNamed + std::ssize(named))
        return QString("Cell balance problem: \"%1\"").arg(named[problem - firstNamed]) + where;
    return "Unknown cell balance problem " + decimal(problem) + where;
}

QString valueNamed(QStringView name, const records::TSysEventStruct &record, qint64 channelNumberOffset)
{
    const records::TSysEventInfo &info = record.Info;
    const qint32 p1 = info.Params[0], p2 = info.Params[1], p3 = info.Params[2];
    const auto milliseconds = [](qint32 us) { return platform::formatFixed(us / 1000.0, 3); };

    // clang-format off
    if (name == u"P1") return decimal(p1);
    if (name == u"P2") return decimal(p2);
    if (name == u"P3") return decimal(p3);
    if (name == u"P1+1") return decimal(qint64(p1) + 1);
    if (name == u"P2+1") return decimal(qint64(p2) + 1);
    if (name == u"P1 div 256") return decimal(p1 / 256);
    if (name == u"P1 mod 256") return decimal(p1 % 256);
    if (name == u"Brd") return decimal(info.Brd);
    if (name == u"Brd1") return decimal(info.Brd + 1);
    if (name == u"Chan") return decimal(info.Chan);
    if (name == u"Chan1") return decimal(shownChannel(record, channelNumberOffset));
    if (name == u"hex2(P1)") return digits(p1, 16, 2);
    if (name == u"hex2(P2)") return digits(p2, 16, 2);
    if (name == u"hex2(P3)") return digits(p3, 16, 2);
    if (name == u"hex4(P1)") return digits(p1, 16, 4);
    if (name == u"hex4(P2)") return digits(p2, 16, 4);
    if (name == u"ms3(P1)") return milliseconds(p1);
    if (name == u"ms3(P2)") return milliseconds(p2);
    if (name == u"ms3(P3)") return milliseconds(p3);
    if (name == u"char(P2)") return QChar(char16_t(p2));
    if (name == u"Date") return platform::formatDateTime(u"M/d/yyyy h:mm:ss AP", info.Dates[1]);
    if (name == u"UserID") return platform::trimmedText(info.UserID);
    if (name == u"DebugID") return decimal(record.SysEventID - firstDebugCode);
    if (name == u"Ports") return ports(p1);
    if (name == u"SafetyStop") return safetyStop(p1);
    if (name == u"ClientState") return clientState(p1, p2, p3) + clientVersion(p2, p3);
    if (name == u"SMB4State") return smb4State(p3, p1, p2);
    if (name == u"BoardProblem") return balancerProblem(p1, p2, p3, false);
    if (name == u"SlaveProblem") return balancerProblem(p1, p2, p3, true);
    // clang-format on
    return u'{' + name.toString() + u'}';
}

} // namespace

QString SysEventText(const records::TSysEventStruct &record, qint64 channelNumberOffset)
{
    const int type = record.SysEventType;
    const int code = record.SysEventID;

    QString text = sentenceOf(type, code);
    for (qsizetype open = 0; (open = text.indexOf(u'{', open)) >= 0;) {
        const qsizetype length = text.indexOf(u'}', open) - open + 1;
        const QString value =
            valueNamed(QStringView(text).sliced(open + 1, length - 2), record, channelNumberOffset);
        text.replace(open, length, value);
        open += value.size();
    }
    if (type == 1 && code >= firstFirmwareCode && code <= lastFirmwareCode)
        text += QString(" RF2=%1 ").arg(code - firmwareCodeOffset);
    return text % u" Code [" % decimal(type) % u':' % decimal(code) % u']';
}

qint64 shownChannel(const records::TSysEventStruct &record, qint64 channelNumberOffset)
{
    constexpr int batteryState = 1419; // has the position of a smart battery in the place of a channel
    const bool isPosition = record.SysEventType == 1 && record.SysEventID == batteryState;
    return records::shownNumber(record.Info.Chan, isPosition ? 0 : channelNumberOffset);
}

QString channelLeftOut(const records::TSysEventStruct &record, qint64 channelNumberOffset)
{
    constexpr int clientState = 451, firstOfSmb4 = 1400, lastOfSmb4 = 1426; // whose "channel" is a position
    const int type = record.SysEventType, code = record.SysEventID;
    const bool isOfChannel = type == 1 && record.Info.Chan < records::noChannel && code != clientState
                             && (code < firstOfSmb4 || code > lastOfSmb4);
    if (!isOfChannel || sentenceOf(type, code).contains("{Chan1}"))
        return {};
    return ", channel " + decimal(records::shownNumber(record.Info.Chan, channelNumberOffset));
}

QString numberFromOne(quint16 index)
{
    return index == records::noBoardOrChannel ? "-" : QString::number(index + 1);
}

} // namespace events
