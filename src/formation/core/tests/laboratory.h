#pragma once

#include "formation/core/formationsystem.h"
#include "formats/formation/formationfile.h"
#include "formats/formation/traylayout.h"
#include "platform/files/files.h"
#include "records/channel.h"
#include "records/channelstate.h"
#include "records/procedures/stepparam.h"
#include "records/status.h"
#include "testing/support.h"

namespace formation {

// A formation system on disk: two trays of eight channels each, of which the first cell column is 1 to 4.
struct FormationLaboratory {
    static constexpr int channels = 16;

    TShellSettings settings{.SystemID = "F1",
                            .TrevikPath = "C:\\Lab",
                            .SystemPath = "C:\\Lab\\System\\F1",
                            .MaxChannels = channels};
    formats::TSystemLayout layout{.TrayColumns = 2, .TrayRows = 1};

    FormationLaboratory()
    {
        settings.tester.SystemType = 1;
        settings.tester.ChannelsPerGroup = 128;
        test::putFile(formats::trayLayoutPath(settings.SystemPath, "Eight"),
                      "Trevik Formation Tray Definition File.\r\nVersion\t1\r\n\r\nColumns\t4\r\nRows\t2\r\n"
                      "Combined\t1\r\n\r\nLayout\r\n1,2,3,4,\r\n5,6,7,8,\r\n");
        layout.at(1, 1) = {.TrayPosNo = 1, .StartChannel = 1, .Channels = 8, .TrayLayoutName = "Eight"};
        layout.at(2, 1) = {.TrayPosNo = 2, .StartChannel = 9, .Channels = 8, .TrayLayoutName = "Eight"};
        putConfiguration();
        putProcedure();
    }

    void putConfiguration() const
    {
        records::ChParm parm{.minV = 0, .maxV = 5};
        parm.chg.Imax = parm.dis.Imax = parm.chg.Ilim = parm.dis.Ilim = 2;
        const records::BrdTypeStruct board{.activeChan = 7, .minorTic = 1250};
        QByteArray parms, extensions;
        for (int channel = 0; channel < channels; ++channel) {
            parms += platform::bytesOf(parm);
            extensions += platform::bytesOf(records::ExtParam{});
        }
        test::putFile(settings.SystemPath + "\\ChData.cfg", parms);
        test::putFile(settings.SystemPath + "\\ext.cfg", extensions);
        test::putFile(settings.SystemPath + "\\brd.cfg", platform::bytesOf(board));
    }

    // Charge, rest, End; the note behind the charge grades it.
    void putProcedure() const
    {
        QByteArray rows;
        for (const auto &[type, note] :
             {std::pair("", "Formation"), std::pair("Charge", ""),
              std::pair("Rest", "Grade profile:Cells.qgf"), std::pair("End", "")}) {
            records::StepParam row{};
            std::ranges::copy(QByteArray(type).leftJustified(8, ' '), row.SType.begin());
            std::ranges::copy(QByteArray(note).leftJustified(80, ' '), row.Listing.begin());
            rows += platform::bytesOf(row);
        }
        test::putFile(settings.procedureFolder() + "\\Form.000", rows);
    }

    QString activeFile(const QString &name) const
    {
        return settings.SystemPath + "\\Active\\FormFiles\\" + name;
    }
};

// The tester at the other end of the shared memory.
class Tester
{
public:
    Tester() { memshare::InitMemShare(&m_handle, FormationLaboratory::channels); }
    ~Tester() { memshare::CloseMemShare(&m_handle); }
    Q_DISABLE_COPY_MOVE(Tester)

    void publish(int channel, ChannelState state, double voltage = 3.7, int step = 0, quint8 fault = 0)
    {
        records::chInfoType info{};
        info.RF1 = 1;
        info.Step = quint8(step);
        info.voltage = quint16(std::lround(voltage / 5 * 65535));
        info.GOTO_byte1 = fault;
        const auto code = quint8(state);
        memshare::SetChInfo(&m_handle, channel, &info);
        memshare::SetStateInfo(&m_handle, channel, &code);
    }
    void publishAll(int first, int last, ChannelState state, double voltage = 3.7, int step = 0)
    {
        for (int channel = first; channel <= last; ++channel)
            publish(channel, state, voltage, step);
    }

    // The channels with this request, and the request is served.
    std::vector<int> take(memshare::RemoteRequest request)
    {
        std::vector<int> channels;
        for (int channel = 1; channel <= FormationLaboratory::channels; ++channel) {
            memshare::ShellRemoteRequest record{};
            memshare::GetRemoteInfo(&m_handle, channel, &record);
            if (record.Request != request)
                continue;
            channels.push_back(channel);
            record.Request = {};
            memshare::SetRemoteInfo(&m_handle, channel, &record);
        }
        return channels;
    }

    bool isRaised(memshare::Flag flag)
    {
        quint32 flags = 0;
        memshare::GetFlagsInfo(&m_handle, &flags);
        return flags & flag;
    }

    void clear(memshare::Flag flag)
    {
        quint32 flags = 0;
        memshare::GetFlagsInfo(&m_handle, &flags);
        flags &= ~flag;
        memshare::SetFlagsInfo(&m_handle, &flags);
    }

    // It is taken with that.
    BoardOutput output(quint8 board = 1) const
    {
        quint8 flag = 0;
        BoardOutput output;
        memshare::GetOutByte(&m_handle, &board, &flag, &output.DigOutByte, &output.BlinkMaskByte);
        memshare::AnswerOutByte(&m_handle, board, 0, flag, output.DigOutByte, output.BlinkMaskByte);
        return output;
    }

    void forgetOutputs()
    {
        const quint8 board = 1, none = 0;
        memshare::SetOutByte(&m_handle, &board, &none, &none, &none);
    }

private:
    memshare::TMemShareData m_handle{};
};

} // namespace formation
