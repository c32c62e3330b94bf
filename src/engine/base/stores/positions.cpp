#include "engine/base/stores/positions.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/neighbours/stoppedtest.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/base/timing/clocks.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "records/dataheader.h"
#include "records/layouts.h"
#include "records/positionext.h"
#include "records/positionflags.h"
#include "records/system.h"

#include <set>

namespace engine::base {
namespace {

using namespace records;
using platform::File;
using platform::trimmedText;

constexpr int positionsPlace = 1240;
constexpr int testInfoLength = 255;
constexpr QStringView positionFile = u"Position.dat";
constexpr QStringView extensionFile = u"PositionEXT.dat";

struct PositionFiles {
    UnreadFiles unread;
    bool behind = false; // the last store failed
    std::set<int> changedExtensions;
};

constinit UnitOf<PositionFiles> state;

void packExtension(int channel, PositionDataExt &to)
{
    const neighbours::StoppedTest *before = neighbours::start().testBeforeChange(channel);
    PositionDataExtFromVB(before ? before->extension : shared().positionExts[channel], to);
    to.Assignments = runningStep(channel).assigned.count;
}

constexpr u8 countAfter(u8 count)
{
    return u8(count % std::numeric_limits<u8>::max() + 1);
}

Result<void> store(RecordRange range)
{
    const auto position = [](int channel, PositionData &to) {
        const neighbours::StoppedTest *before = neighbours::start().testBeforeChange(channel);
        PositionDataFromVB(before ? before->position : shared().positions[channel], to);
        if (to.Stat == ChannelState::Starting && neighbours::start().isBeingPrepared(channel))
            to.Stat = ChannelState::Start;
    };
    return state->unread.copy()
        .and_then(
            [&] { return updateRecords<PositionData>(positionFile, range, position, File::Mode::Update); })
        .and_then([&] {
            return updateRecords<PositionDataExt>(extensionFile, range, packExtension, File::Mode::Update);
        });
}

Result<void> storeExtensions(const std::set<int> &channels)
{
    const auto update = [&](int channel, PositionDataExt &to) {
        if (channels.contains(channel))
            packExtension(channel, to);
    };
    const RecordRange range{*channels.begin(), *channels.rbegin() - *channels.begin() + 1};
    return state->unread.copy().and_then(
        [&] { return updateRecords<PositionDataExt>(extensionFile, range, update, File::Mode::Update); });
}

// Reports only the first failure of an outage. The log lies beside these files, so the operator is told
// directly, too.
Result<void> tellOnce(const Result<void> &stored)
{
    if (stored || std::exchange(state->behind, true))
        return {};
    ShowSafeMessage("The states of the channels can't be stored. " + stored.error()
                    + "\nThe tests go on. But if the power fails or the program ends, cells that have been "
                      "suspended since may be driven again. Check the disk, and the tester's right to write "
                      "there.");
    return stored;
}

template<typename Packed>
Result<void> readOrCreate(QStringView name, const auto &take)
{
    if (const QString path = systemFile(name); platform::isMissing(path))
        return platform::replaceFile(path, QByteArray(channelCount() * qsizetype(sizeof(Packed)), '\0'));
    return readRecords<Packed>(name, channelCount(), take);
}

void takePosition(int channel, const PositionData &stored)
{
    const TSystemRecord &system = settings();
    VBPositionData &position = shared().positions[channel];
    PositionDataToVB(stored, position);
    if (!system.Smart_Battery_Boards && !system.SMB2_Boards && !system.SMB3_Boards && !system.SMB4_Boards)
        position.SMBbrd = 0;
    if (position.Stat == ChannelState::RemoteMaintenance) // whoever drove it has to begin anew
        publishState(channel, ChannelState::Available, Stored::Later);
    if (position.Stat == ChannelState::EDA)
        publishState(channel, ChannelState::Active, Stored::Later);
    if (system.SystemType == 1)
        position.CANpos = 0;
}

void takeExtension(int channel, const PositionDataExt &stored)
{
    VBPositionDataExt &extension = shared().positionExts[channel];
    PositionDataExtToVB(stored, extension);
    // Part of the time since then has been counted, and the clock may have been set.
    if (extension.EV_FRA_LastReport != 0)
        extension.EV_FRA_LastReport = steadyTime();

    AssignedVariables &assigned = runningStep(channel).assigned;
    if (assigned.count == countAfter(stored.Assignments)) { // the last run ended before it stored them here
        std::ranges::copy(assigned.VarF, extension.VarF);
        shared().positions[channel].Flags |= variablesChangedFlag;
        storeExtensionSoon(channel);
    } else { // either file may be a backup, or could not be read or written
        assigned.count = stored.Assignments;
    }
}

// Records from before the long texts existed have only the short ones. Returns whether this was one.
bool rebuildLongTexts(int channel)
{
    VBPositionData &position = shared().positions[channel];
    const VBPositionDataExt &extension = shared().positionExts[channel];
    QString name = trimmedText(position.Dref);
    if (name.isEmpty())
        name = trimmedText(position.LongDref);
    if (name.isEmpty() || platform::fieldText(position.DataFileName).startsWith(name, Qt::CaseInsensitive)
        || name.compare(ActiveDataFileMask(channel), Qt::CaseInsensitive) != 0)
        return false;

    QString procedure = trimmedText(extension.ProcName);
    if (procedure.isEmpty())
        procedure = trimmedText(position.test);
    if (procedure.endsWith(u".000"))
        procedure.chop(4);
    const QString description = trimmedText(extension.ProcDesc);
    const QString shortDescription = trimmedText(position.testDef);
    const QString comment = guarded(positionsPlace, QString(), [&] { return ReadActiveTestInfo(channel); });

    platform::setField(position.DataFileName, name, u'\0');
    platform::setField(position.TestComment, comment, u'\0');
    platform::setField(position.ProcName, procedure, u'\0');
    platform::setField(position.ProcComment,
                       shortDescription.size() > description.size() ? shortDescription : description, u'\0');
    return true;
}

// Its record has only the low byte of each letter.
void restoreLongDref(VBPositionData &position)
{
    if (const QString name = trimmedText(position.DataFileName); !name.isEmpty())
        platform::setField(position.LongDref, name, u'\0');
}

// With the setting ChannelNumberOffset changes the number that ends the name of a channel's data file.
// Returns whether the name has changed.
bool followChannelNumber(int channel)
{
    VBPositionData &position = shared().positions[channel];
    const QString old = trimmedText(position.DataFileName);
    const QString number = platform::extensionOf(old), present = u'.' + FormatChannelNumber(channel);
    if (number == present || !platform::parseInt(number.mid(1)))
        return false;
    const QString name = old.chopped(number.size()) + present;
    const QString folder = activeDataFolder(channel) + u'\\';
    if (platform::fileExists(folder + old)) {
        if (platform::fileExists(folder + name)) // another channel's, which has to give way first
            return false;
        if (const auto moved = platform::moveFile(folder + old, folder + name); !moved) {
            reportFailure(positionsPlace, moved.error(), channel);
            return false;
        }
    }
    constexpr qsizetype shortNameLength = 12;
    platform::setField(position.DataFileName, name, u'\0');
    platform::setField(position.LongDref, name, u'\0');
    platform::setField(position.Dref, name.size() <= shortNameLength ? name : QString(), u'\0');
    return true;
}

bool followChannelNumbers()
{
    bool anyChanged = false;
    for (int channel = 0; channel < channelCount(); ++channel)
        anyChanged |= followChannelNumber(channel);
    for (int channel = channelCount() - 1; channel >= 0; --channel)
        anyChanged |= followChannelNumber(channel);
    return anyChanged;
}

// The time of a parallel resistor's last sample is a tick, and ticks begin anew when the PC does.
bool forgetTicksOfEarlierBoot()
{
    constexpr double millisecondsPerDay = 86'400'000;
    const platform::DateTime boot = platform::now() - double(platform::tick64()) / millisecondsPerDay;
    const bool isStoredSince = platform::fileTime(systemFile(extensionFile)).value_or(0) >= boot;
    const quint32 now = platform::tick32();
    bool any = false;
    for (VBPositionDataExt &extension : shared().positionExts) {
        // A tick that is still to come shows that the PC was started anew, also where its clock was set back.
        if (!isStoredSince || extension.ParallelR_LastT > now)
            any |= std::exchange(extension.ParallelR_LastT, 0) != 0;
    }
    return any;
}

Result<void> load()
{
    std::ranges::fill(shared().positions, VBPositionData{});
    std::ranges::fill(shared().positionExts, VBPositionDataExt{});
    const auto loaded = readOrCreate<PositionData>(positionFile, takePosition).and_then([] {
        return readOrCreate<PositionDataExt>(extensionFile, takeExtension);
    });
    if (!loaded) {
        state->unread = UnreadFiles({positionFile, extensionFile});
        (void)state->unread.copy();
        return loaded;
    }
    state->unread = {};

    bool anyChanged = forgetTicksOfEarlierBoot();
    anyChanged |= followChannelNumbers();
    for (int channel = 0; channel < channelCount(); ++channel)
        anyChanged |= rebuildLongTexts(channel);
    for (VBPositionData &position : shared().positions)
        restoreLongDref(position);
    if (anyChanged)
        StorePosXX(allRecords);
    return {};
}

} // namespace

Unit &positionsUnit()
{
    return state;
}

void storeExtensionSoon(int channel)
{
    state->changedExtensions.insert(channel);
}

void storeChangedExtensions()
{
    guarded(positionsPlace, [] {
        if (state->changedExtensions.empty())
            return Result<void>();
        const Result<void> stored = storeExtensions(state->changedExtensions);
        if (stored)
            state->changedExtensions.clear();
        return tellOnce(stored);
    });
}

void storeAssignments(int channel)
{
    if (!state->changedExtensions.contains(channel))
        return storeRunningStep(channel);
    AssignedVariables &assigned = runningStep(channel).assigned;
    std::ranges::copy(shared().positionExts[channel].VarF, assigned.VarF);
    assigned.count = countAfter(assigned.count);
    storeRunningStep(channel);
    StorePosXX(channel);
}

Result<QString> ReadActiveTestInfo(int channel)
{
    const auto file = openActiveDataFile(channel);
    if (!file)
        return failure(file.error());
    if (!*file)
        return QString();
    return (*file)->recordAt<HeaderType>(0).and_then([&](const HeaderType &header) -> Result<QString> {
        if (header.TestInfoPtr < 1)
            return QString();
        return (*file)->readAt(header.TestInfoPtr - 1, testInfoLength).map([](const QByteArray &text) {
            return platform::trim(platform::fromAnsi(text));
        });
    });
}

extern "C" void StorePosXX(qint32 channel)
{
    guarded(positionsPlace, [&] {
        if (!isBound())
            return Result<void>(failure("The positions can't be stored before the engine is initialised."));
        const RecordRange wanted = oneOrAll(channel, channelCount());
        // The store that ends an outage makes up for all that were missed.
        const Result<void> stored = store(state->behind ? RecordRange{0, channelCount()} : wanted);
        state->behind &= !stored;
        return tellOnce(stored);
    });
}

extern "C" qint32 LoadPosXX()
{
    if (!isBound()) {
        reportFailure(positionsPlace, "The positions can't be loaded before the engine is initialised.");
        return 0;
    }
    LoadRunningSteps();
    guarded(positionsPlace, load);
    storeChangedExtensions(); // or the next assignments would put it two counts behind
    guarded(positionsPlace, mendInterruptedWrites);
    guarded(positionsPlace, neighbours::devices().LoadCANSetStat);
    const auto lostPower = [](const VBPositionData &p) { return p.Stat == ChannelState::PowerFail; };
    return std::ranges::any_of(shared().positions, lostPower) ? -1 : 0;
}

} // namespace engine::base
