/*
 * Works out which bits of a controller board's output a tray sets or clears when it starts, ends,
 * changes its status or nears its end. The constructor derives board and bits from the first
 * channel, and the option's high byte selects a special use that goes before the standard alarms
 * and contacts. The methods change the caller's BoardOutput in place and send nothing. Trays of
 * one board share that output, so a method must leave the bits of the others as they are.
 */
#include "formation/core/supervision/outputs.h"

namespace formation {
namespace {

// The exchange stores the new value and returns the old one, so the result tells whether something
// changed.
bool change(BoardOutput &output, BoardOutput changed)
{
    return std::exchange(output, changed) != changed;
}

// A steady output.
bool set(BoardOutput &output, quint8 bits, quint8 bit)
{
    // One lit and steady `bit` is enough to leave the output alone, even if the rest of `bits`
    // differs.
    if ((output.DigOutByte & bit) && !(output.BlinkMaskByte & bit))
        return false;
    return change(output, {quint8(output.DigOutByte | bits), quint8(output.BlinkMaskByte & ~bits)});
}

bool clear(BoardOutput &output, quint8 bits)
{
    return change(output, {quint8(output.DigOutByte & ~bits), quint8(output.BlinkMaskByte & ~bits)});
}

// A place without a bit gives 0, with which set() and clear() change nothing and return false.
quint8 customBitOf(int place)
{
    switch (place) {
    case 0:
        return 0x01;
    case 64:
        return 0x02;
    case 128:
        return 0x10;
    case 192:
        return 0x20;
    default:
        return 0;
    }
}

} // namespace

// StartChannel 289 gives board 2 and place 32, hence tray bit 0x02 and the second set of alarm and
// contact bits. StartChannel 0 gets place 255, which has neither a tray bit nor a custom bit. The
// members depend on m_place, which is declared before them.
TrayOutputs::TrayOutputs(quint16 DigOutOption, int StartChannel)
    : m_option(DigOutOption),
      m_special(DigOutOption >> 8),
      m_board(StartChannel == 0 ? 1 : (StartChannel - 1) / 256 + 1),
      m_place(StartChannel == 0 ? 255 : (StartChannel - 1) % 256),
      m_trayBit(m_place % 32 == 0 ? quint8(1 << (m_place / 32)) : quint8(0)),
      m_alarmBit(m_place == 0 ? 0x01 : 0x10),
      m_alarmMask(m_place == 0 ? 0x21 : 0x12),
      m_contactBit(m_place == 0 ? 0x04 : 0x40)
{}

bool TrayOutputs::start(BoardOutput &output) const
{
    if (keepsContacts()) {
        output.DigOutByte |= m_contactBit;
        return true;
    }
    if (m_special == ContactControl)
        return closeContacts(output);
    if (m_special == TrayCompleteSignal)
        return clear(output, m_trayBit);
    return false;
}

bool TrayOutputs::end(BoardOutput &output) const
{
    if (m_special == ContactControl || m_special == TrayCompleteSignal)
        return clear(output, m_trayBit);
    if (m_special == CustomOption003)
        return clear(output, customBitOf(m_place));
    if ((m_option & 0x0307) == 0)
        return false;
    const bool hasStandardOption = (m_option & 0x07) != 0;
    // The kept bits are the complement of the tray's own: 0xDA clears 0x25, which is alarm mask
    // 0x21 with contact bit 0x04, and 0xAD clears 0x52, which is 0x12 with 0x40.
    const quint8 keep = m_place == 0 ? (hasStandardOption ? 0xDA : 0xF8) : (hasStandardOption ? 0xAD : 0x8F);
    return change(output, {quint8(output.DigOutByte & keep), output.BlinkMaskByte});
}

bool TrayOutputs::closeContacts(BoardOutput &output) const
{
    if (movesContacts())
        output.DigOutByte |= m_trayBit;
    return movesContacts() && m_trayBit != 0;
}

bool TrayOutputs::openContacts(BoardOutput &output) const
{
    if (movesContacts())
        output.DigOutByte &= quint8(~m_trayBit);
    return movesContacts() && m_trayBit != 0;
}

bool TrayOutputs::changeStatus(TrayStatus before, TrayStatus now, Completion completion,
                               BoardOutput &output) const
{
    // Only a change of status acts, so repeated looks at a complete tray don't light a lamp again
    // that was cleared meanwhile.
    if (before == now)
        return false;
    const bool isDone = now == TrayStatus::Complete || now == TrayStatus::CompleteWithFaults;
    if (m_special == TrayCompleteSignal) {
        // A tray that is stopping shows the signal as a complete one does; other states clear it.
        if (!isDone && now != TrayStatus::Stopping)
            return clear(output, m_trayBit);
        return set(output, m_trayBit, m_trayBit);
    }
    return isDone && (now == TrayStatus::Complete || completion.withFaults)
           && complete(completion.isSignalled, output);
}

bool TrayOutputs::complete(bool isSignalled, BoardOutput &output) const
{
    if (m_special == ContactControl)
        return clear(output, m_trayBit);
    if (m_special == CustomOption003)
        return isSignalled && set(output, customBitOf(m_place), customBitOf(m_place));
    // The standard options apply to values below 128; a special use in the high byte makes the
    // value at least 256.
    if (m_option >= 128)
        return false;
    // Both steps are worked out before they are combined, so that the contacts open even if the
    // alarm has changed the output already.
    const bool alarms = isSignalled && (m_option & AlarmWhenComplete) && set(output, m_alarmMask, m_alarmBit);
    const bool opens = (m_option & ContactControl128)
                       && change(output, {quint8(output.DigOutByte & ~m_contactBit), output.BlinkMaskByte});
    return alarms || opens;
}

bool TrayOutputs::nearlyComplete(BoardOutput &output) const
{
    // An alarm bit that is lit already, steady or blinking, ends this, so that repeated calls in
    // the last step send it once.
    if (!(m_option & AlarmWhenNearlyComplete) || (output.DigOutByte & m_alarmBit))
        return false;
    return change(output,
                  {quint8(output.DigOutByte | m_alarmMask), quint8(output.BlinkMaskByte | m_alarmMask)});
}

} // namespace formation
