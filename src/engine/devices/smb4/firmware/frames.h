#pragma once

#include "platform/time/moment.h"

#include <QByteArray>

#include <array>

// What the boot loader of a server board speaks.
namespace engine::devices::smb4 {

inline constexpr quint16 loaderLocalPort = 6767, bootLoaderPort = 6234;

enum class BootCommand : quint8 {
    Information = 1,
    Erase = 2,
    Program = 3,
    Crc = 4,
    StartApplication = 5,
    LoadedTag = 6,
    ClientStatus = 10,
};

#pragma pack(push, 1)

struct TBinFileTag {
    quint32 TimeStamp; // in the form of DOS
    quint16 Major, Minor;
    quint8 TagData[8];
};

// How far the server has come with updating its clients.
struct ClientUpdateStatus {
    struct Client {
        quint8 state, major, minor;
        bool operator==(const Client &) const = default;
    };

    quint8 common_state;
    std::array<quint8, 12> pos_state;
    std::array<Client, 12> ClientInfo;
    quint8 active_pos;
    quint16 bytes_to_verify, bytes_verified, verify_block_num;
    quint16 bytes_to_program, bytes_programmed, program_block_num;
    bool operator==(const ClientUpdateStatus &) const = default;
};

#pragma pack(pop)

static_assert(sizeof(TBinFileTag) == 16 && sizeof(ClientUpdateStatus) == 62);

QByteArray BuildFrame(BootCommand command, QByteArrayView payload = {});
// The command's echo, the payload and two CRC bytes that nobody checks.
QByteArray unpackFrame(QByteArrayView datagram);

platform::DateTime TagTimeToDateTime(const TBinFileTag &tag); // 0 for what is no date

enum class TControllerType { Unknown, B_R821x2, B_R836x2, B_R828, B_SMB4, B_R836x2_VLS472, B_SMB4_VLB472 };

TControllerType controllerTypeOf(const QString &boardName);
// Only the two kinds of server have an image; for the others this is empty.
QString ImageFileName(TControllerType type);

// Of the position that is being worked on; empty when none is.
QString clientProgressText(const ClientUpdateStatus &status);
QString clientResultText(const ClientUpdateStatus &status, int position);

} // namespace engine::devices::smb4
