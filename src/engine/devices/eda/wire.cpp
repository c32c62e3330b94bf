#include "engine/devices/eda/wire.h"

#include "engine/link/wire/frame.h"

namespace engine::devices::eda {
namespace {

using link::put, link::putBytes;
using records::MsgType;

enum Command : qint16 {
    StartMeasurement = 8,
    ContinueReset = 14,
    Select = 15,
    Load = 98,
    Acknowledge = 255,
    LoadSegments = 255,
    StartDsp = -1,
};

constexpr quint16 commandLength = 168;
constexpr int acknowledgeChannel = 253;
constexpr i32 loadTestType = 270, measurementTestType = 1;

// Counted from the length word, which stands before the header.
constexpr int headerAt = 2, CmdAt = 16, ChNumAt = 18, Dummy1At = 20, TestTypeAt = 22;
constexpr int ChSelAt = 26, EnableAt = 30;

} // namespace

MsgType TEDA_Cmds::command(qint16 Cmd, int ChNum, std::optional<i32> TestType)
{
    m_buffer.NormMsg.MsgLen = commandLength;
    putBytes(m_buffer, headerAt, "B000o0MASTER@0");
    put<qint16>(m_buffer, CmdAt, Cmd);
    put<qint16>(m_buffer, ChNumAt, qint16(ChNum));
    if (TestType)
        put<i32>(m_buffer, TestTypeAt, *TestType);
    return m_buffer;
}

void TEDA_Cmds::putBlock(QByteArrayView inFile)
{
    put<qint16>(m_buffer, Dummy1At, 0);
    putBytes(m_buffer, TestTypeAt, inFile.sliced(offsetof(formats::EdaCmdInFile, TestType)));
}

MsgType TEDA_Cmds::selection(int ChSel)
{
    put<i32>(m_buffer, ChSelAt, ChSel);
    put<i32>(m_buffer, EnableAt, ChSel != 0);
    return command(Select, ChSel, Select);
}

MsgType TEDA_Cmds::reset(ResetCommand first)
{
    return command(qint16(first), 0, i32(first));
}

MsgType TEDA_Cmds::acknowledge()
{
    return command(Acknowledge, acknowledgeChannel, 0);
}

MsgType TEDA_Cmds::continueReset()
{
    return command(ContinueReset, 0, 0);
}

MsgType TEDA_Cmds::deselectAll()
{
    return selection(0);
}

MsgType TEDA_Cmds::select(int MuxChan)
{
    return selection(MuxChan + 1);
}

MsgType TEDA_Cmds::load(const formats::EdaGenCmdInFile &block)
{
    putBlock(platform::bytesOf(block));
    return command(Load, 0, loadTestType);
}

MsgType TEDA_Cmds::startMeasurement(const formats::EdaCmdInFile &block)
{
    putBlock(platform::bytesOf(block));
    return command(StartMeasurement, 0, measurementTestType);
}

MsgType TEDA_Cmds::loadSegments()
{
    return command(LoadSegments, 0, std::nullopt);
}

MsgType TEDA_Cmds::startDsp()
{
    constexpr int textLength = 50;
    command(StartDsp, 0, std::nullopt);
    putBytes(m_buffer, ChNumAt,
             QByteArray("\xFE  Poll Response=Yep Im Here!").leftJustified(textLength, ' '));
    m_buffer.NormMsg.MsgLen = link::shortRequestLength;
    return m_buffer;
}

} // namespace engine::devices::eda
