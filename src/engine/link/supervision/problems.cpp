/*
 * Finds the words that tell an operator why a channel has stopped or still waits, and shows them.
 * problemText looks at the position's state first, then at the stop code in the channel's status.
 * For a safety stop it turns to the engine's own bit mask, for other codes to the table of board
 * problems, and at last to general texts. DispProblem calls it and chooses between the status line
 * and a message box. The tables are fixed, and nothing here changes the channel.
 */
#include "engine/link/supervision/problems.h"

#include "engine/api/link.h"
#include "engine/base/events/guard.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/wire/boardtable.h"
#include "platform/messages.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "records/vocabulary.h"

namespace engine::link {
namespace {

constexpr int problemPlace = 570;

// Operators know these texts by heart: the spelling stays as it is.
constexpr char afterLimit[] = " Use resume to continue or use reset channel, under Actions, to Reset.";
constexpr char afterFault[] = " Use Resume to continue or Use Reset Channel, Under Actions, To Reset";

// Holds pointers to literals, so that the tables can be built at compile time; the two parts are
// put together only when a text is asked for. The advice must bring its own leading space.
struct Text {
    const char *cause = nullptr;
    const char *advice = "";

    QString joined() const { return QString(cause) + advice; }
};

// Has a name of its own only to keep the table below readable: it is the ordinary text of code
// 252.
constexpr Text unnamedSafety{"Voltage or power safety exceeded as reported from controller board or fatal "
                             "user function. Check system events.",
                             afterLimit};
// The reasons of safety stops live only as long as the program.
constexpr Text forgottenSafety{"The channel was stopped for safety. Check system events for the reason.",
                               afterLimit};
constexpr Text boardWasReset{
    "Controller board has been reset while the channel was active. Check the System Events Log for details."};

// Some codes mean something else on high power systems. Where onHighPowerSystems is left out, its
// cause stays null, and problemText uses the ordinary text there too.
struct BoardProblem {
    int RF2;
    Text text;
    Text onHighPowerSystems = {};
};

// Searched from the top by RF2, so a code should stand here once: a second entry would never be
// reached. Code 251, for example, reads as a brick power limit on ordinary systems and as a
// negative channel voltage on high power systems.
constexpr BoardProblem boardProblems[] = {
    {164, {"Problem during waveform or function end.", afterFault}},
    {194, {"Infinite Loop Lock Up. Use Reset Channel, Under Actions, To Reset."}},
    {195, {"No heartbeat.", afterFault}},
    {198, {"Slave Board Error. Check Attached Boards"}},
    {246, boardWasReset},
    {247, boardWasReset},
    {248,
     {"Capacitor Charge Timeout. Capacitor bank never reached voltage window. Check the System Events Log "
      "for details. Use Resume to continue or Use Reset Channel, Under Actions."}},
    {249, {"Relay error. Check the System Events Log for details."}},
    {250, {"ABB breaker Has been manually tripped. Check the System Events Log for details."}},
    {251, {"Brick power limit exceeded (FW)", afterFault}, {"Negative channel voltage (<-5 V).", afterFault}},
    {252, unnamedSafety, {"Negative capacitor voltage (<-5 V).", afterFault}},
    {254,
     {"Lost current control.", afterFault},
     {"Lost current control or negative capacitor voltage (<-2 V)", afterFault}},
    {255, {"Buffer full.", afterFault}},
};

// In the order of the bits of ProblemBM.
constexpr Text engineProblems[] = {
    {"Charge voltage safety value exceeded.", afterLimit},
    {"Discharge voltage safety value exceeded.", afterLimit},
    {"Charge current safety value exceeded.", afterLimit},
    {"Discharge current safety value exceeded.", afterLimit},
    {"Charge battery power safety value exceeded.", afterLimit},
    {"Discharge battery power safety value exceeded.", afterLimit},
    {"Charge channel power safety value exceeded.", afterLimit},
    {"Discharge channel power safety value exceeded.", afterLimit},
    {"Temperature safety exceeded.", afterLimit},
    {"SW Lost current control.", afterFault},
    {"Stop caused by erroneous function.", afterFault},
    {"The data file is too large. You have to reset the channel and start a new test."},
    {"The function setpoint is out of range.", afterFault},
    {"Audit stop. Check the SysEvents for details.", afterFault},
    {"In Multi-Level Pulse step and cannot be resumed.  Use Reset Channel, Under Actions, To Reset"},
    {"Procedure defined error state.  Fix the problem and use Reset Channel, Under Actions, To Reset"},
    {"Problem with cell balancing. Check the details under Tools -> Cell Balancing details"},
    {"Auxiliary board not responding. Check the system events for more details."},
    {"SMB server board not responding. Check the system events for more details."},
    {"SMB client not responding. Check the system events for more details."},
    {"CAN not responding. Check the system events for more details."},
    {"No access to critical SMB readings for SMB Charge. Check SMB setup and communication."},
    {"SMB battery not responding. Check the system events for more details."},
    {"SMB refresh failed. Check the system events for more details."},
};

QString engineProblemText(quint64 ProblemBM)
{
    // Has to be settled first: without a set bit, countr_zero would give 64 and the text would
    // speak of an unknown index.
    if (ProblemBM == 0)
        return forgottenSafety.joined();
    // Takes the lowest set bit, so with several problems at once only the first in the table is
    // named. A mask of 40 has bits 3 and 5 set and gives entry 3, the discharge current.
    const int bit = std::countr_zero(ProblemBM);
    // The table covers bits 0 to 23. A new bit needs its text at the matching place, since
    // inserting one in the middle would shift the meaning of all that follow.
    if (bit < std::ssize(engineProblems))
        return engineProblems[bit].joined();
    return QString("Unknown problem BM index %1. Check system events.").arg(bit) + afterLimit;
}

QString waitingText(int channel)
{
    return neighbours::dialogs().ChanShown(channel)
               ? "This test waits until its values are confirmed in the window \"Test Initialization\"."
               : "This test waits for its board or its turn, and then starts by itself.";
}

} // namespace

QString problemText(int channel)
{
    // Comes before the look at the stop code, so that a channel waiting to start isn't described
    // by whatever code its status holds.
    if (base::shared().positions[channel].Stat == records::ChannelState::Start)
        return waitingText(channel);
    const int code = base::shared().status[channel].RF2;
    // This code says only that there was a safety stop. Which limit it was stands in ProblemBM.
    if (code == records::StopReason::ForSafety)
        return engineProblemText(base::arrays().safety[channel].ProblemBM);
    for (const auto &[RF2, text, onHighPowerSystems] : boardProblems) {
        if (RF2 == code)
            return (isHighPowerSystem() && onHighPowerSystems.cause ? onHighPowerSystems : text).joined();
    }
    // Reached only when the code has no entry in the table, so a known board problem takes
    // precedence over a missing procedure.
    if (base::shared().positions[channel].RegimePos != 0)
        return "Test procedure missing in regime or archive file locked. Restore the file, reset the channel "
               "or unlock the archived file.";
    // afterFault is put into the middle of the sentence. If code 7 gets here, the text begins
    // "Problem code: 7. Use Resume to continue" and ends with the battery connections.
    return QString("Problem code: %1.%2. Check all battery connections.").arg(code).arg(afterFault);
}

extern "C" void DispProblem(qint32 channel)
{
    // Keeps the low 16 bits, so 65539 becomes 3 and a negative number becomes a large positive
    // one. The lambda below uses the value changed here.
    channel = quint16(channel);
    base::guarded(problemPlace, [&] {
        const QString text = problemText(channel);
        // Whoever has clicked a channel that is about to start may want to suspend it at once, without a box
        // in the way.
        if (base::shared().positions[channel].Stat == records::ChannelState::Start)
            ShowStatusText(text);
        else
            platform::ask({.text = text});
    });
}

} // namespace engine::link
