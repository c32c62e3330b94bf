/*
 * Builds the request that switches one auxiliary panel: the command carries on or off, and the
 * panel's number, from 0, goes where the board request's parameters begin.
 */
#include "calibration/core/auxiliary/auxmessages.h"

#include "platform/texts/text.h"
#include "records/boardmessage.h"

namespace calibration {

boards::MsgType panelRequest(int board, int panel, bool on)
{
    constexpr int length = 80;
    constexpr quint8 switchOff = 1, switchOn = 2;
    boards::MsgType message = boards::boardRequest(board, on ? switchOn : switchOff);
    platform::setField(message.NormMsg.ProgBrd.SourceMAC, u"PANELO");
    boards::put<quint8>(message, boards::parametersOffset, quint8(panel));
    message.NormMsg.MsgLen = length;
    return message;
}

} // namespace calibration
