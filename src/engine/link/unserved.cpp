#include "engine/link/unserved.h"

#include "engine/base/guard.h"
#include "engine/base/safemessage.h"
#include "engine/base/shared.h"

#include <QSet>

namespace engine::link {
namespace {

constexpr int pollingPlace = 830;

struct Reported {
    bool equipment = false;
    QSet<QString> sentences;
};

constinit UnitOf<Reported> state;

void reportOnce(const QString &sentence, int channel)
{
    if (state->sentences.contains(sentence))
        return;
    state->sentences.insert(sentence);
    base::reportFailure(pollingPlace, sentence, channel);
    base::ShowSafeMessage(sentence);
}

} // namespace

Unit &unservedUnit()
{
    return state;
}

int servedBoardCount()
{
    return base::settings().SystemType == 0 ? base::shared().boards.count() : 0;
}

Result<void> checkTesterIsServed()
{
    const records::TSystemRecord &system = base::settings();
    const std::pair<bool, const char *> equipment[] = {
        {system.SystemType != 0, "a system type other than 0"},
        {system.Auxiliary_Input_Boards, "auxiliary input boards"},
        {system.Smart_Battery_Boards || system.SMB2_Boards || system.SMB3_Boards || system.SMB4_Boards,
         "smart-battery boards"},
        {system.EDA_Boards, "EDA boards"},
        {system.Environmental_Chamber, "environmental chambers"},
        {system.CAN_Channels, "CAN positions"},
        {system.Interlock_Smoke_detect, "interlock and smoke detection"},
    };
    QStringList present;
    for (const auto &[isPresent, name] : equipment) {
        if (isPresent)
            present << name;
    }
    if (present.isEmpty())
        return {};
    return failure("System.ini sets up " + present.join(", ")
                   + ", which this version of the tester neither reads nor watches.");
}

void reportUnservedEquipment()
{
    if (std::exchange(state->equipment, true))
        return;
    if (const auto served = checkTesterIsServed(); !served)
        reportOnce(served.error(), -1);
}

void reportUnserved(const QString &need, int channel)
{
    reportOnce(need + ", which this version of the tester does not support.", channel);
}

} // namespace engine::link
