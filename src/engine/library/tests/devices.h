#pragma once

#include "platform/bytes.h"
#include "records/forward.h"
#include "records/position.h"
#include "records/smartbattery/scans.h"
#include "simulator/r950/processor.h"
#include "testing/bench/tester.h"

// What stands beside the channel boards of a tester.
namespace test {

// A smart-battery board of each of the first three generations, and a battery for each channel, whose serial
// number is that of the channel.
class SmartBatteries
{
    static constexpr int generations = 3;

    auto with(int channel, auto use)
    {
        return boards[std::size_t(channel % generations)]->with([&](simulator::SmartBatteryBoard &board) {
            return use(board, board.positions.at(std::size_t(channel / generations)));
        });
    }

public:
    explicit SmartBatteries(Tester &tester) : m_tester(tester)
    {
        records::TSystemRecord &settings = tester.settings;
        settings.Smart_Battery_Boards = settings.SMB2_Boards = settings.SMB3_Boards = 1;
        settings.SMBPingDelay = 200;
        const records::TSMBField serial{.Register = serialRegister,
                                        .ByteCount = 2,
                                        .DataType = 2,
                                        .AccessDelay = 50,
                                        .ClockDivisor = 260,
                                        .ClientPingPeriod = 500,
                                        .InvalidMarker = -1,
                                        .ValueType = 2};
        records::TSMBsetup setup{};
        std::ranges::fill(
            setup.Pos,
            records::TSMBPosSettings{.bus_type = 1, .num_of_fields = 1, .dev_addrs = 0x16, .Pos = {serial}});
        putFile(Tester::sysPath + "\\SMBSetup.cfg",
                platform::bytesOf(setup).toByteArray().repeated(generations));
        for (const char *image : {"\\v5_smb.bin", "\\v5_servr.bin"})
            putFile(Tester::rootPath + image, simulator::firmwareImage(46000));
        for (int index = 0; index < generations; ++index)
            boards.push_back(&tester.addSmartBatteryBoard(index));
        for (int channel = 0; channel < std::ssize(tester.positions); ++channel) {
            with(channel, [&](auto &, simulator::SmartBatteryBoard::Position &position) {
                position.registers[serialRegister] = platform::bytesOf(quint16(channel + 1)).toByteArray();
            });
        }
    }

    // As the front end does when its program starts.
    void assign()
    {
        for (int channel = 0; channel < std::ssize(m_tester.positions); ++channel) {
            m_tester.positions[channel].SMBbrd = quint8(channel % generations + 1);
            m_tester.positions[channel].SMBpos = quint8(channel / generations);
        }
    }

    bool isScanned(int channel)
    {
        return with(channel, [](simulator::SmartBatteryBoard &board, auto &position) {
            return !board.loader.isActive() && board.scans && !position.scanList.empty()
                   && position.state == simulator::SmartBatteryBoard::Reading;
        });
    }

    // What its board holds of it.
    QString boardSideOf(int channel)
    {
        return with(channel, [](simulator::SmartBatteryBoard &board, auto &position) {
            return QString("in loader %1, scans %2, state %3, fields %4")
                .arg(board.loader.isActive())
                .arg(board.scans)
                .arg(position.state)
                .arg(position.scanList.size());
        });
    }

    // The serial numbers in a data file that are neither the channel's nor the mark of an unread field.
    static QStringList strangersIn(const QString &path, int channel)
    {
        QStringList strangers;
        formats::TReadDataFile file(path);
        for (formats::TTimeData point; file.LoadNextTimeData(point) == formats::Delivered;) {
            quint16 serial = 0;
            float number = 0;
            QString text;
            if (file.GetSMBData(0, serial, number, text) != formats::Delivered)
                strangers << QString("none at %1").arg(point.RecNum);
            else if (serial != channel + 1 && serial != unread)
                strangers << QString("%1 at %2").arg(serial).arg(point.RecNum);
        }
        return strangers;
    }

    std::vector<simulator::SimulatedSmartBatteryBoard *> boards;

private:
    static constexpr quint8 serialRegister = 0x1C;
    static constexpr quint16 unread = 0xFFFF;

    Tester &m_tester;
};

// Two processor boards, which the engine programs on system type 6.
class Processors
{
public:
    Processors()
    {
        putFile(Tester::sysPath + "\\System.ini", "[Hardware_Configuration]\nR950_Processor_Boards=2\n");
        for (const char *name : {"\\R950_PIC.bin", "\\R950_Aux.bin"})
            putFile(Tester::rootPath + name, image);
        for (quint32 address = first; address < first + 2; ++address)
            boards.push_back(must(simulator::SimulatedR950Processor::start(address)));
    }

    bool areProgrammed()
    {
        return std::ranges::all_of(boards, [&](auto &board) {
            return board->with([&](simulator::R950Processor &each) {
                return !each.isInLoader && (each.image.isEmpty() || each.image == image);
            });
        });
    }

    std::vector<std::unique_ptr<simulator::SimulatedR950Processor>> boards;

private:
    static constexpr quint32 first = 0xC0A87F28; // 192.168.127.40
    const QByteArray image = simulator::firmwareImage(46000).first(50 * records::r950BlockSize);
};

} // namespace test
