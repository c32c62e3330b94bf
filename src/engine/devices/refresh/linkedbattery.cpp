#include "engine/devices/refresh/linkedbattery.h"

#include "engine/devices/smb4/link/speciallog.h"
#include "engine/devices/smb4/smb4link.h"
#include "platform/oneof.h"

namespace engine::devices::refresh {

LinkedBattery::LinkedBattery(int channel, bool logs)
    : m_channel(channel),
      m_place(smb4::placeOfChannel(channel).value_or(smb4::Place{.board = -1})),
      m_logs(logs)
{}

smb4::TSMB4ReadWriteParams LinkedBattery::transferOf(const TSMBDetail &detail) const
{
    return {.dev_addrs = detail.DevAddr,
            .start_reg_addrs = detail.RegAddr,
            .end_reg_addrs = detail.RegAddr,
            .NumOfBytes = detail.ValueSize,
            .BusType = smb4::setupOf(m_place).SMB4Setup.Settings.bus_type,
            .Options = detail.I2COption != 0};
}

bool LinkedBattery::SMBWrite(const TSMBDetail &detail)
{
    log(": SMBWrite Called");
    smb4::TSMB4ReadWriteParams write = transferOf(detail);
    std::ranges::copy(detail.Value, write.Data.begin());
    return isValid(detail) && smb4::WriteGeneric(m_place.board, m_place.position, write);
}

bool LinkedBattery::SMBReadRequest(const TSMBDetail &detail)
{
    log(QString::asprintf(": Read Reqeust Called. dev_addr = %dReg_addr = %dNumOfBytes = %dI2COption = %d",
                          detail.DevAddr, detail.RegAddr, detail.ValueSize,
                          records::wordBool(detail.I2COption)));
    return smb4::ReadGeneric(m_place.board, m_place.position, transferOf(detail));
}

Battery::WriteStatus LinkedBattery::SMBWriteStatus()
{
    using namespace smb4::RequestStatus;
    smb4::TSMB4WriteStat write{};
    if (smb4::GetWriteStatGeneric(m_place.board, m_place.position, write))
        return WriteStatus::Confirmed;
    return platform::isOneOf(write.Status, Queued, Sent, ReplyCode0, ReplyCode10, Overdue)
               ? WriteStatus::Pending
               : WriteStatus::Failed;
}

std::optional<QByteArray> LinkedBattery::SMBReadReply()
{
    smb4::TSMB4ReadData reply{};
    if (!smb4::ReadReplyGeneric(m_place.board, m_place.position, reply))
        return std::nullopt;
    return QByteArrayView(reply.Data).toByteArray().left(reply.NumOfBytes);
}

void LinkedBattery::log(const QString &text, bool onNewLine)
{
    if (m_logs)
        smb4::SpecialLog(QString("Chan-%1-log.txt").arg(m_channel)).write(text, onNewLine);
}

} // namespace engine::devices::refresh
