/*
 * Translates the state byte of a module into its texts, its colour and the versions worth showing
 * with it. clientStateOf() searches one constant table and returns a pointer into it, so the
 * result stays valid for the whole run and must not be deleted.
 */
#include "engine/devices/smbdetails/clientstates.h"

#include "engine/link/smartbattery/modules.h"

namespace engine::devices::smb {
namespace {

using namespace link::SmbModule;
using enum ClientState::Versions;

// Rows are found by their state and not by index, so gaps in the numbers do no harm. The plain 133
// and 134 are the 0x85 and 0x86 of their texts.
constexpr ClientState clientStates[] = {
    {0, "Problem", "Problem 0", None, red},
    {ClientIdle, "Client idle", "IDLE 1", Both, yellow},
    {Reading, "Reading", "READING 2", Both, lime},
    {ReadingOn, "Reading.", "RDY2SEND 3", Both, lime},
    {4, "Scanlist downloaded", "DNLD_OK 4", Both, yellow},
    {5, "Scanlist DL timeout", "DNLD_ERR 5", Both, red},
    {BootLoaderRunning, "Boot loader running", "BOOT_LDR 6", Loader, yellow},
    {VerifyingClient, "Verifying client ", "Verifying client 0x80 ", Loader, yellow},
    {VerifyOk, "Verify OK", "Verify OK 0x81", Loader, yellow},
    {VerifyFailed, "Verify FAIL ", "Verify FAIL 0x82", None, red},
    {ProgrammingClient, "Programming client", "Programming client 0x83", Loader, QColor(255, 255, 255)},
    {ProgrammingDone, "Programming done", "Programming done 0x84", Loader, yellow},
    {133, "Programming abort", "Programming abort 0x85", Loader, red},
    {134, "Programming timeout", "Programming timeout 0x86", Loader, red},
};

} // namespace

const ClientState *clientStateOf(quint8 state)
{
    const auto found = std::ranges::find(clientStates, state, &ClientState::state);
    return found == std::end(clientStates) ? nullptr : found;
}

QString versionsHint(const QString &loader, const QString &application)
{
    return "Boot loader version: " + loader + ";  Application version: " + application;
}

} // namespace engine::devices::smb
