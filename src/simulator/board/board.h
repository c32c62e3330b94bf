#pragma once

#include "simulator/board/channel.h"
#include "simulator/common/device.h"

namespace simulator {

// 256 on system types 1 and 2, 32 on type 3, otherwise 8.
int positionsPerBoard(int systemType);

// A channel controller board of any system type.
class Board final : public Device
{
public:
    Board(int number, int channels, const Hardware &hardware);

    void tick() override;
    void reset() override; // only the cells stay as they were

    Channel &channel(int position) { return m_channels.at(position); }
    int channelCount() const { return int(m_channels.size()); }
    void readSteadily(); // also a lifelike one, for a test that compares its readings to the last count

    bool supplyFails = false; // it runs on for a while, and says so in every status
    bool interlockOpen = false;
    bool smoke = false;
    double calibrationOhms = 0;  // of a shunt in place of the cell of a channel selected for calibration
    bool hasAlarmInputs = false; // which then take the top byte of its first channel's cycle
    quint8 outputs = 0;          // of system types 1 and 2, as they were last set
    std::function<void()> watch; // called after each tick and each command

private:
    Frames poll() override;
    Frames carryOut(QByteArrayView frame) override;

    bool isWide() const { return positionsPerBoard(m_systemType) > 8; }
    std::size_t positionIn(QByteArrayView frame) const;
    std::optional<QByteArray> command(Channel &target, int base, QByteArrayView frame);
    void selectForCalibration(std::size_t position, bool isSelected);
    std::optional<QByteArray> nextData();
    QByteArray nextStatus();
    QByteArray channelReply(std::size_t position, records::chInfoType block) const;
    void storeExtended(QByteArrayView frame);
    QByteArray store(Channel &channel, QByteArrayView addressAndData, int length);
    QByteArray accessArea(Channel &channel, QByteArrayView frame) const;
    QByteArray calibrate(Channel &channel, QByteArrayView frame);
    QByteArray memoryBlock(const Channel &channel, quint16 segment, quint16 address, quint16 count) const;

    int m_systemType;
    std::vector<Channel> m_channels;
    std::size_t m_nextStatus = 0;
    std::size_t m_nextPoint = 0;
    std::optional<std::size_t> m_selected; // for calibration
};

} // namespace simulator
