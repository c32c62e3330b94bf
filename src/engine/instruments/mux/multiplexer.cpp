/*
 * Connects one cell of a unit through its multiplexer controllers, or switches them all off.
 * Multiplexer turns each request into a job for askNetwork(); the job builds a short-lived
 * Controllers over the unit's board numbers, which talks to them through IpLink. What is known of
 * a board lies in the link's two sets, which outlast the job. The outcome comes back as a shared
 * future and an atomic fault, from which repeatMissedReset() decides whether to send an "off"
 * again.
 */
#include "engine/instruments/mux/multiplexer.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/values/numbertexts.h"
#include "engine/instruments/scheduler/problems.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/uithread.h"

namespace engine::instruments {
namespace {

using namespace std::chrono_literals;

// Positions run from 0 to 7, so 8 selects none. The mask also stands in for text that can't be
// read, which then counts as "all on".
constexpr int noPosition = 8, allRelays = 0xFF; // of a controller of eight
constexpr auto offTimeOut = 500ms;

class Controllers
{
public:
    // The division rounds up: 20 channels on controllers of eight take (20 + 7) / 8 = 3 boards,
    // and m_end is one past the last.
    Controllers(IpLink &link, TMuxType type, int first, int MUXChans)
        : m_link(link),
          m_isWide(type == TMuxType::CH32MUX),
          m_width(channelsPerController(type)),
          m_first(first),
          m_end(first + (MUXChans + m_width - 1) / m_width)
    {}

    // Switches off all controllers, or those that have missed it: another may since have got a cell by hand.
    bool allOff(bool onlyMissed)
    {
        bool allAnswered = true;
        // The &= doesn't stop at the first failure, so a silent board doesn't keep the later ones
        // from being switched off.
        for (int board = m_first; board < m_end; ++board)
            allAnswered &= (onlyMissed && m_link.hasBeenOff.contains(board)) || off(board);
        return allAnswered;
    }

    bool select(int MuxChan, std::chrono::milliseconds timeOut)
    {
        // With boards of eight from number 5 on, channel 13 is position 5 of board 6.
        const int target = m_first + MuxChan / m_width, position = MuxChan % m_width;
        if (!switchOthersOff(target, &Controllers::off) || !makeRoom(target, timeOut))
            return false;
        // Noted before the request goes out: the relay may close even if the answer is lost, and
        // then only a confirmed "off" takes the board out again.
        m_link.mayBeConnected.insert(target);
        if (m_isWide)
            return askWide(target, MuxChan + 1, timeOut);

        // Position 5 gives 1 << 5 = 32, and the reply must be the same number in hex. No reply
        // reads as 0, which is never a valid bit.
        const auto bit = quint16(1 << position);
        if (base::HexStrToIntDef(m_link.PingIP(target, MuxCommand::BitMap, bit).value_or(""), 0) == bit)
            return true;
        // Second try with the other command, for the other boards too. It sends the position, but
        // the reply is still compared with the bit: 32 for position 5.
        return switchOthersOff(target, &Controllers::offByPosition)
               && platform::parseInt(
                      m_link.PingIP(target, MuxCommand::Position, quint16(position)).value_or(""))
                      == bit;
    }

    MuxFault fault = MuxFault::Unconfirmed; // should the switching fail

private:
    bool askWide(int board, int position, std::chrono::milliseconds timeOut)
    {
        // The address is looked up again only after a failure, to tell a controller that the
        // server doesn't know from one that is silent.
        const bool answered = m_link.PingIP32Mux(board, position, timeOut);
        if (!answered)
            fault = m_link.addressOfBoard(board, records::ClientKind::Mux32) == 0 ? MuxFault::Offline
                                                                                  : MuxFault::NoResponse;
        return answered;
    }

    bool noteOff(int board, bool answered)
    {
        if (answered) {
            m_link.mayBeConnected.erase(board);
            m_link.hasBeenOff.insert(board);
        } else {
            // mayBeConnected stays as it is: a silent board blocks the others only if it was in
            // that set before.
            m_link.hasBeenOff.erase(board);
        }
        return answered;
    }

    // Whether a controller is off shows in the relays that it tells of: an answer may belong to a request
    // before, or be none.
    bool offByPosition(int board)
    {
        const auto relays =
            platform::parseInt(m_link.PingIP(board, MuxCommand::Position, noPosition).value_or(""));
        return noteOff(board, relays && (*relays & allRelays) == 0);
    }

    bool offByBitMap(int board)
    {
        const QString relays = m_link.PingIP(board, MuxCommand::BitMap, 0).value_or("");
        return noteOff(board,
                       !relays.isEmpty() && (base::HexStrToIntDef(relays, allRelays) & allRelays) == 0);
    }

    bool off(int board)
    {
        if (m_isWide)
            return noteOff(board, askWide(board, 0, offTimeOut));
        // The second command is tried only if the first isn't confirmed; its success then puts
        // back the hasBeenOff entry that the first has erased.
        return offByBitMap(board) || offByPosition(board);
    }

    // One of 32 may keep the channel that it had before; one of eight is told of all its relays.
    bool makeRoom(int target, std::chrono::milliseconds timeOut)
    {
        // Both sets are needed, as select() leaves a board in hasBeenOff when it connects a cell
        // there.
        const bool isOff = m_link.hasBeenOff.contains(target) && !m_link.mayBeConnected.contains(target);
        return !m_isWide || isOff || noteOff(target, askWide(target, 0, timeOut));
    }

    // False while one of them may still have a cell, which the target would join to its own.
    bool switchOthersOff(int target, bool (Controllers::*switchOff)(int))
    {
        // Every other board is asked, even after one has failed.
        bool areOff = true;
        for (int board = m_first; board < m_end; ++board) {
            if (board != target && !(this->*switchOff)(board) && m_link.mayBeConnected.contains(board))
                areOff = false;
        }
        return areOff;
    }

    IpLink &m_link;
    bool m_isWide;
    // m_end is computed from m_width, so m_width has to stay declared before it.
    int m_width, m_first, m_end;
};

} // namespace

int channelsPerController(TMuxType type)
{
    return type == TMuxType::CH32MUX ? 32 : 8;
}

Multiplexer::Multiplexer(FraSettings &settings, int FRANum, TMuxType type,
                         std::chrono::milliseconds selectTimeOut)
    : m_unit(settings.FRASettings.at(FRANum)),
      m_type(type),
      m_selectTimeOut(selectTimeOut),
      m_isOnlyUnit(settings.FRASettings.size() == 1),
      m_storeFirstAddress(std::make_shared<std::function<void(int)>>([&unit = m_unit, FRANum](int address) {
          // Several jobs may have searched before the first result arrived here; the first address
          // stored stays.
          if (unit.MuxFirstAddress >= 0)
              return;
          unit.MuxFirstAddress = address;
          base::guarded(schedulerPlace,
                        [&] { return storeFraKey(FRANum, u"Mux_First_Address", QString::number(address)); });
      })),
      m_mustBeOff(m_unit.hasMuxControllers() && m_unit.MuxFirstAddress >= 0)
{}

std::shared_future<bool> Multiplexer::SetMux(int MuxChan)
{
    // Otherwise repeatMissedReset() could switch the new cell off after an earlier reset that
    // failed.
    m_mustBeOff = false;
    return switchTo(MuxChan);
}

std::shared_future<bool> Multiplexer::ResetMux()
{
    m_mustBeOff = true;
    m_lastReset.restart();
    return switchTo(std::nullopt);
}

void Multiplexer::noteConnected(int MuxChan)
{
    if (m_unit.MuxFirstAddress < 0)
        return;
    // Posted because the set belongs to the network thread; jobs queued later already see the
    // entry.
    postNetworkJob([board = m_unit.MuxFirstAddress + MuxChan / channelsPerController(m_type)](IpLink &link) {
        link.mayBeConnected.insert(board);
    });
}

void Multiplexer::repeatMissedReset()
{
    if (isBusy()) // silent controllers take long, and a cell that waits for them gets its turn in between
        return m_lastReset.restart();
    if (!m_mustBeOff)
        return;
    // The fault is that of the finished job, so one success ends the repeating. At first it is
    // Unconfirmed, which lets the first "off" go out without a ResetMux().
    m_mustBeOff = *m_fault != MuxFault::None;
    if (!m_mustBeOff || !m_lastReset.hasRun(10s))
        return;
    m_lastReset.restart();
    // Before the first job there is nothing that could have been missed, so every board is asked.
    switchTo(std::nullopt, m_last.valid());
}

std::shared_future<bool> Multiplexer::switchTo(std::optional<int> MuxChan, bool onlyMissed)
{
    if (!platform::isOneOf(m_type, TMuxType::CH08MUX, TMuxType::CH32MUX)) {
        base::ShowSafeMessage("Invalid Mux");
        *m_fault = MuxFault::Unconfirmed;
        // Still goes through the queue, so that callers get a future that becomes ready like any
        // other.
        return m_last = askNetwork([](IpLink &) { return false; });
    }
    // The job may run after this object is gone, so it takes values, shares the fault and holds
    // the store callback weakly.
    return m_last = askNetwork([MuxChan, onlyMissed, type = m_type, timeOut = m_selectTimeOut,
                                fault = m_fault, count = m_unit.MUXChans, first = m_unit.MuxFirstAddress,
                                maySearch = m_isOnlyUnit && m_unit.hasMuxControllers(),
                                store = std::weak_ptr(m_storeFirstAddress)](IpLink &link) mutable {
               if (first < 0 && maySearch && (first = link.FirstArduinoMuxAddr()) >= 0) {
                   platform::postToUi([store, first] {
                       if (const auto alive = store.lock())
                           (*alive)(first);
                   });
               }
               Controllers controllers(link, type, first, count);
               const bool isDone =
                   first >= 0
                   && (MuxChan ? controllers.select(*MuxChan, timeOut) : controllers.allOff(onlyMissed));
               *fault = isDone ? MuxFault::None : controllers.fault;
               // The fault is set before the future becomes ready, so whoever finds the
               // multiplexer no longer busy reads the fault of this job.
               return isDone;
           });
}

} // namespace engine::instruments
