#include "frontend/startup/boards/autodisplay.h"

#include "autotest/autotest.h"
#include "frontend/startup/boards/messages.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/state/mainwindow.h"
#include "platform/library.h"

#include <bit>

namespace frontend {
namespace {

// Null without the library; the engine's check of the versions tells the operator.
template<typename Function>
Function *entry(const char *name)
{
    static const auto library = platform::Library::open(autotest::libraryName);
    return library ? library->template find<Function>(name) : nullptr;
}

} // namespace

void handArraysToAutoTestLibrary()
{
    if (!settings().R340_Enabled)
        return;
    if (auto *MapPosXX = entry<void(void *)>("MapPosXX"))
        MapPosXX(state().positions.data());
    if (auto *MapAiMsgXX = entry<void(void *)>("MapAiMsgXX"))
        MapAiMsgXX(state().rawAuxReadings.data());
}

void HandleAutomatedTest(int auxBoard)
{
    if (!settings().R340_Enabled || !state().AutoDisplayTable.has(auxBoard))
        return;
    dll::GetAutoDisplayData(&state().AutoDisplayTable[auxBoard]);
    mainWindow().autoDisplayChanged(auxBoard);

    static auto *const handle = entry<decltype(autotest::HandleAutoDisplayData)>("HandleAutoDisplayData");
    static auto *const next = entry<decltype(autotest::ReturnAutoDisplayData)>("ReturnAutoDisplayData");
    if (!handle || !next)
        return;
    const auto index = qint16(auxBoard);
    const auto board = qint16(settings().Channel_Controller_Boards + auxBoard);
    const auto data = std::bit_cast<autotest::DisplayData>(state().AutoDisplayTable[auxBoard]);
    handle(&index, &data);
    for (autotest::BoardMessage buffer{}; next(&index, &board, &buffer);) {
        MasterMessage message(board);
        std::copy_n(buffer.begin(), message.bytes.size(), message.bytes.begin());
        if (settings().Debug01 < 0 || settings().Debug01 == message.bytes[MasterMessage::parametersAt])
            SendPreparedMessage(message);
    }
}

} // namespace frontend
