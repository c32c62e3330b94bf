/*
 * Exchanges display data and board messages with the auto-test library while R340_Enabled is set.
 * The library gets the bare addresses of two state arrays, so their storage must not move while it
 * uses them. For one auxiliary board, the table entry is refreshed first, then shown in the main
 * window and passed on.
 */
#include "frontend/startup/boards/autodisplay.h"

#include "frontend/startup/boards/autotestlibrary.h"
#include "frontend/startup/boards/messages.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/state/mainwindow.h"

#include <bit>

namespace frontend {

void handArraysToAutoTestLibrary()
{
    if (!settings().R340_Enabled)
        return;
    if (auto *MapPosXX = autoTestEntry<void(void *)>("MapPosXX"))
        MapPosXX(state().positions.data());
    if (auto *MapAiMsgXX = autoTestEntry<void(void *)>("MapAiMsgXX"))
        MapAiMsgXX(state().rawAuxReadings.data());
}

void HandleAutomatedTest(int auxBoard)
{
    if (!settings().R340_Enabled || !state().AutoDisplayTable.has(auxBoard))
        return;
    dll::GetAutoDisplayData(&state().AutoDisplayTable[auxBoard]);
    mainWindow().autoDisplayChanged(auxBoard);

    // Looked up once, on the first call that gets this far; a null result is kept too.
    static auto *const handle =
        autoTestEntry<decltype(autotest::HandleAutoDisplayData)>("HandleAutoDisplayData");
    static auto *const next =
        autoTestEntry<decltype(autotest::ReturnAutoDisplayData)>("ReturnAutoDisplayData");
    if (!handle || !next)
        return;
    const auto index = qint16(auxBoard);
    // With 4 controller boards, auxiliary board 1 is board 5.
    const auto board = qint16(settings().Channel_Controller_Boards + auxBoard);
    const auto data = std::bit_cast<autotest::DisplayData>(state().AutoDisplayTable[auxBoard]);
    handle(&index, &data);
    for (autotest::BoardMessage buffer{}; next(&index, &board, &buffer);) {
        MasterMessage message(board);
        std::copy_n(buffer.begin(), message.bytes.size(), message.bytes.begin());
        // A negative Debug01 lets every message through; otherwise those with another first
        // parameter byte are fetched but dropped.
        if (settings().Debug01 < 0 || settings().Debug01 == message.bytes[MasterMessage::parametersAt])
            SendPreparedMessage(message);
    }
}

} // namespace frontend
