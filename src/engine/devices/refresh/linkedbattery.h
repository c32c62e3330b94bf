#pragma once

#include "engine/devices/refresh/sequence.h"
#include "engine/devices/smb4/setup/positionsetup.h"

namespace engine::devices::refresh {

// A channel's battery on the SMB4 link. Without a position, nothing is ever queued.
class LinkedBattery final : public Battery
{
public:
    LinkedBattery(int channel, bool logs);

    bool SMBWrite(const TSMBDetail &detail) override;
    bool SMBReadRequest(const TSMBDetail &detail) override;
    WriteStatus SMBWriteStatus() override;
    std::optional<QByteArray> SMBReadReply() override;
    void log(const QString &text, bool onNewLine = true) override;

private:
    smb4::TSMB4ReadWriteParams transferOf(const TSMBDetail &detail) const;

    int m_channel;
    smb4::Place m_place;
    bool m_logs;
};

} // namespace engine::devices::refresh
