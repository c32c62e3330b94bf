#include "engine/devices/smb4/firmware/frames.h"

#include "platform/oneof.h"
#include "platform/time/datetime.h"

namespace engine::devices::smb4 {
namespace {

constexpr char frameStart = 0x01, frameEnd = 0x04, escape = 0x10;

enum ClientState : quint8 { StatusOk = 20, Verifying = 30, Downloading = 60, Started = 100, Running = 200 };

QString dots(int done, int all)
{
    constexpr int mostDots = 20;
    return QString(all > 0 ? std::min(done, all) * mostDots / all : 0, u'.');
}

QString clientStateText(int state)
{
    constexpr std::pair<int, const char *> texts[] = {{11, "No client"},
                                                      {13, "Client comm error"},
                                                      {StatusOk, "Status OK"},
                                                      {Verifying, "Verifying FW"},
                                                      {40, "FW verified"},
                                                      {50, "FW verify fail"},
                                                      {Downloading, "FW download"},
                                                      {Started, "Started"},
                                                      {251, "Defective UART"},
                                                      {252, "Fail reading flash"},
                                                      {253, "Not in bootloader"},
                                                      {254, "Comm Timeout -> no client"},
                                                      {255, "Bad reply"}};
    const auto found = std::ranges::find(texts, state, &std::pair<int, const char *>::first);
    return found != std::end(texts) ? QString(found->second) : QString("State %1").arg(state);
}

} // namespace

QByteArray BuildFrame(BootCommand command, QByteArrayView payload)
{
    const QByteArray body = QByteArray(1, char(command)).append(payload).append(2, '\0'); // no CRC is sent
    QByteArray frame(1, frameStart);
    for (const char byte : body) {
        if (platform::isOneOf(byte, frameStart, frameEnd, escape))
            frame += escape;
        frame += byte;
    }
    return frame + frameEnd;
}

QByteArray unpackFrame(QByteArrayView datagram)
{
    QByteArray body;
    bool isEscaped = false;
    for (const char byte : datagram) {
        if (isEscaped || !platform::isOneOf(byte, frameStart, frameEnd, escape))
            body += byte;
        isEscaped = !isEscaped && byte == escape;
    }
    return body;
}

platform::DateTime TagTimeToDateTime(const TBinFileTag &tag)
{
    const int day = int(tag.TimeStamp >> 16), second = int(tag.TimeStamp & 0xFFFF);
    const QDate date(1980 + (day >> 9), day >> 5 & 15, day & 31);
    const QTime time(second >> 11, second >> 5 & 63, 2 * (second & 31));
    return date.isValid() && time.isValid() ? platform::encodeDateTime(date, time) : 0;
}

TControllerType controllerTypeOf(const QString &boardName)
{
    using enum TControllerType;
    constexpr std::pair<QStringView, TControllerType> kinds[] = {{u"SMB4 SERVER", B_SMB4},
                                                                 {u"SMB4 VLB472 SERVER", B_SMB4_VLB472},
                                                                 {u"R836x2 COMM", B_R836x2},
                                                                 {u"R836x2VLS472COMM", B_R836x2_VLS472},
                                                                 {u"R828 COMM", B_R828}};
    for (const auto &[name, type] : kinds) {
        if (boardName == name)
            return type;
    }
    return B_R821x2;
}

QString ImageFileName(TControllerType type)
{
    if (type == TControllerType::B_SMB4)
        return "SMB4_V2_SERVER.BIN";
    return type == TControllerType::B_SMB4_VLB472 ? "SMB4_v2_VLB472_SERVER.BIN" : "";
}

QString clientProgressText(const ClientUpdateStatus &status)
{
    const int state = status.active_pos < status.pos_state.size() ? status.pos_state[status.active_pos] : 0;
    if (state < StatusOk || state > Started)
        return {};
    const QString position = QString("Pos %1: ").arg(status.active_pos);
    if (state == Verifying)
        return position + "Verifying FW " + dots(status.bytes_verified, status.bytes_to_verify);
    if (state == Downloading)
        return position + "FW downloading " + dots(status.bytes_programmed, status.bytes_to_program);
    return position + clientStateText(state);
}

QString clientResultText(const ClientUpdateStatus &status, int position)
{
    const ClientUpdateStatus::Client client = status.ClientInfo[position];
    if (status.pos_state[position] == Running)
        return QString("Ready and running. FW version: %1.%2").arg(client.major).arg(client.minor);
    return clientStateText(status.pos_state[position]);
}

} // namespace engine::devices::smb4
