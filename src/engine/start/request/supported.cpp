#include "engine/start/request/supported.h"

#include "engine/base/state/shared.h"
#include "engine/link/unserved.h"
#include "engine/start/request/refusal.h"
#include "platform/files.h"
#include "platform/text.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;

struct Need {
    bool present;
    const char *what;
};

Result<void> refuseFirstOf(std::initializer_list<Need> needs)
{
    const auto need = std::ranges::find_if(needs, &Need::present);
    return need == needs.end() ? Result<void>() : failure(notSupported(need->what));
}

Result<void> checkTester()
{
    if (Result<void> served = link::checkTesterIsServed(); !served)
        return served;
    const TSystemRecord &settings = base::settings();
    return refuseFirstOf({
        {settings.SystemType != 0, "A start on a system type other than 0"},
        {settings.Initialization_Screen > 0, "An initial data screen"},
        {settings.CAN_Channels != 0, "A start on a system with CAN positions"},
        {settings.SW_DO_Resume != 0, "Restoring the digital outputs"},
        {shared().advancedStart->AdvStart != 0, "An advanced start"},
    });
}

bool hasRegimePending(int channel)
{
    const TRegimeSlot &slot = shared().regimeSlots[channel];
    return !platform::trimmedText(slot.RegimeEntryName).isEmpty()
           || !platform::trimmedText(slot.RegimeDataName).isEmpty();
}

// Line n of the list names the library of channel n. A list that can't be read may name one.
bool hasUserLibrary(int channel)
{
    const QString list = base::systemFile(u"UserFunctions.cfg");
    if (!platform::fileExists(list))
        return false;
    const Result<QByteArray> content = platform::readFile(list);
    if (!content)
        return true;
    const QString name = platform::trim(platform::fromAnsi(content->split('\n').value(channel)));
    return !name.isEmpty() && platform::fileExists(base::systemFile(u"TvkUserFunctions") + "\\" + name);
}

bool namesUserLibrary(QString description)
{
    return description.remove(u' ').contains(u"[DLL=", Qt::CaseInsensitive);
}

} // namespace

Result<void> checkSupported(const StartRequest &request)
{
    const int addressed = std::max(request.channel, 0);
    const bool usesResistors = base::settings().UseParallelR;
    return checkTester().and_then([&] {
        return refuseFirstOf({
            {request.kind != StartKind::SelectedChannels, "This kind of start"},
            {request.channel >= 0 && shared().positions[addressed].SubLvl != 0, "A subroutine"},
            {!request.RegimeName.isEmpty() || !request.RegimeProcName.isEmpty()
                 || hasRegimePending(addressed),
             "A regime"},
            {request.ChamberNum > 0, "A test in an environmental chamber"},
            {usesResistors && request.ParallelR > 0, "A parallel resistance"},
            {usesResistors && request.VDivLoR > 0, "A voltage divider"},
        });
    });
}

Result<void> checkSupported(int channel)
{
    const VBPositionData &position = shared().positions[channel];
    const TVoltDivSpec &divider = shared().voltageDividers[channel];
    const bool isPrepared =
        position.Stat != ChannelState::Selected; // else these fields are an earlier test's
    return checkTester().and_then([&] {
        return refuseFirstOf({
            {isPrepared && position.SMRFlag != 0, "This kind of start"},
            {isPrepared && namesUserLibrary(platform::trimmedText(position.ProcComment)),
             "A procedure with a user library"},
            {hasUserLibrary(channel), "A channel with a user library"},
            {position.SubLvl != 0 || position.StSubFlag != 0, "A subroutine"},
            {position.RegimePos != 0, "A regime"},
            {(position.Flags & waveformRunsFlag) != 0, "A waveform"},
            {position.SMBbrd != 0, "A channel with a smart battery"},
            {divider.Values[0] != 0 || divider.Values[1] != 0,
             "A channel that is scaled for a voltage divider"},
        });
    });
}

} // namespace engine::start
