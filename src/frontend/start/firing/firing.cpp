/*
 * Gets the firing supply ready before a test starts, in one of two ways that a setting chooses.
 * With one supply it checks the voltage, probes the port and switches the output on; with two it
 * shows the engine's form and polls it every 20 ms for a start or a cancel. The waits go through
 * the caller's pause, and a cancel ends them without an alert.
 */
#include "frontend/start/firing/firing.h"

#include "frontend/startup/config/systemini.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "platform/texts/numbers.h"
#include "records/vocabulary.h"

namespace frontend::start {
namespace {

using namespace std::chrono_literals;

constexpr double leastVolts = 0.001, tooManyVolts = 20;
constexpr char noSupply[] = "Could not initialize communication with firing power supply.";

bool refuse(const QString &sentence)
{
    alert(sentence);
    return false;
}

// The voltage is only the next start's proposal, so this one goes on without it.
void rememberVoltage(double volts)
{
    const Result<void> stored = changeSystemIni([&](platform::IniFile &ini) {
        ini.writeString(u"Misc_Options", u"PSVoltage", platform::formatFixed(volts, 3));
    });
    if (!stored)
        postAlert(stored.error());
}

bool prepareOneSupply(double volts, const FiringWaits &waits)
{
    if (volts >= tooManyVolts)
        return refuse("The firing voltage must be smaller than 20 Volts.");
    // With 0.001 V or less, so also with 0, the test may start without a supply, and the port
    // isn't touched.
    if (volts <= leastVolts)
        return true;

    bool goesOn = true;
    // Notes in goesOn that a pause was cancelled and skips the later ones, so that a cancelled
    // probe can be told from a failed one, which alone gets an alert.
    const Pause pause = [&](std::chrono::milliseconds time) { return goesOn = goesOn && waits.pause(time); };
    if (!ProbeFiringSupply(settings().COM_Port_No, pause))
        return goesOn && refuse(noSupply);
    // From here reject() returns at once, so a cancel can't hide the dialog while the output is
    // being switched on.
    waits.beyondCancel();
    rememberVoltage(volts);
    return SetUpFiringSupply(settings().COM_Port_No, float(volts), pause) || refuse(noSupply);
}

bool awaitFiringControl(const Pause &pause)
{
    if (CountSelected() == 0)
        return refuse("No channel selected");
    if (CountSelected() > 1)
        return refuse("You can only start with one channel selected.");
    const int channel = SelectedChan();
    dll::ShowFiringControlForm(channel);
    while (!dll::FiringStartTest()) {
        if (dll::FiringStartCancel() || !pause(20ms))
            return false;
    }
    // The firing is set up for this channel, and the request would start whichever are selected by now.
    return (CountSelected() == 1 && SelectedChan() == channel)
           || refuse("Another channel has been selected meanwhile. Nothing was started.");
}

} // namespace

bool prepareFiring(double volts, const FiringWaits &waits)
{
    switch (settings().Special_GUI) {
    case records::OneFiringSupply:
        return prepareOneSupply(volts, waits);
    case records::TwoFiringSupplies:
        return awaitFiringControl(waits.pause);
    default:
        return true;
    }
}

} // namespace frontend::start
