/*
 * Exchanges records with the tester through shared memory, one record for each channel or board.
 * Copies of a link hold the same handle, so they all work on the same data, and nothing else is
 * kept between calls. A request has to be followed by a raise of its flag, whereas send raises the
 * flag for the outputs itself.
 */
#include "formation/core/supervision/testerlink.h"

#include "records/status.h"

namespace formation {

using namespace memshare;

// Closes the memory once, when the last copy of the link goes, and also when open gives up after a
// failed InitMemShare.
struct TesterLink::Handle {
    TMemShareData data{};

    ~Handle() { CloseMemShare(&data); }
};

Result<TesterLink> TesterLink::open(int channels)
{
    auto handle = std::make_shared<Handle>();
    if (InitMemShare(&handle->data, channels) == failed)
        return failure("Fatal memory share problem. Program halted!");
    return TesterLink(std::move(handle));
}

records::chInfoType TesterLink::info(int channel) const
{
    records::chInfoType info{};
    GetChInfo(&m_handle->data, channel, &info);
    return info;
}

ChannelState TesterLink::state(int channel) const
{
    quint8 state = 0;
    GetStateInfo(&m_handle->data, channel, &state);
    return ChannelState(state);
}

void TesterLink::request(int channel, RemoteRequest request)
{
    ShellRemoteRequest record{};
    // The record is read first, so that what it holds besides channel and request is written back
    // as it was.
    GetRemoteInfo(&m_handle->data, channel, &record);
    if (record.Request == RemoteRequest::Reset)
        return;
    record.Channel = channel;
    record.Request = request;
    SetRemoteInfo(&m_handle->data, channel, &record);
}

bool TesterLink::awaits(RemoteRequest request, int channel) const
{
    ShellRemoteRequest record{};
    GetRemoteInfo(&m_handle->data, channel, &record);
    return record.Request == request;
}

void TesterLink::raise(Flag flag)
{
    quint32 flags = 0;
    GetFlagsInfo(&m_handle->data, &flags);
    // Added to the flags that are still up; writing the new one alone would drop them.
    flags |= flag;
    SetFlagsInfo(&m_handle->data, &flags);
}

BoardOutput TesterLink::output(int board) const
{
    const auto number = quint8(board);
    quint8 flag = 0;
    BoardOutput output;
    GetOutByte(&m_handle->data, &number, &flag, &output.DigOutByte, &output.BlinkMaskByte);
    return output;
}

bool TesterLink::hasTakenOutput(int board) const
{
    const auto number = quint8(board);
    quint8 isNew = 0;
    BoardOutput output;
    GetOutByte(&m_handle->data, &number, &isNew, &output.DigOutByte, &output.BlinkMaskByte);
    // send sets bit 0, so the output counts as taken once that bit is clear, whatever the other
    // bits hold.
    return !(isNew & 1);
}

void TesterLink::send(int board, BoardOutput output)
{
    const auto number = quint8(board);
    const quint8 isNew = 1;
    SetOutByte(&m_handle->data, &number, &isNew, &output.DigOutByte, &output.BlinkMaskByte);
    // Comes after the bytes are in place, so that a tester that sees the flag finds the new
    // output.
    raise(DigitalOutputs);
}

void TesterLink::setTimeToMove(std::chrono::seconds time)
{
    SetOutDelay(&m_handle->data, quint32(time.count()));
}

void TesterLink::setContactBoard(int channel, int board)
{
    SetContactBoard(&m_handle->data, channel, quint8(board));
}

int TesterLink::beat()
{
    qint32 silence = 0;
    ResetWDShell(&m_handle->data);
    // The count goes up with the calls, not with a clock, so it equals seconds only if the caller
    // beats once a second.
    IncrWDTester(&m_handle->data);
    GetWDTester(&m_handle->data, &silence);
    return silence;
}

void TesterLink::flush() const
{
    FlushToFile(&m_handle->data);
}

} // namespace formation
