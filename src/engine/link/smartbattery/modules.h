#pragma once

#include <QtGlobal>

// From the second generation on, each position of a smart-battery board has a module with firmware of its
// own.
namespace engine::link {

// The values of TSMBPosStatus::State that the engine acts on.
namespace SmbModule {
enum State : quint8 {
    ClientIdle = 1,
    Reading = 2,
    ReadingOn = 3,
    BootLoaderRunning = 6,
    VerifyingClient = 128,
    VerifyOk = 129,
    VerifyFailed = 130,
    ProgrammingClient = 131,
    ProgrammingDone = 132,
};
}

constexpr bool isReading(quint8 state)
{
    return state == SmbModule::Reading || state == SmbModule::ReadingOn;
}

// Once the replies of a board are drained: leads its modules through their boot loader, with one command a
// poll, and gives idle ones their scan list again. `board` counts all boards.
void SuperviseSmbModules(int board);

} // namespace engine::link
