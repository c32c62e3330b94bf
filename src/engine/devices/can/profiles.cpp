#include "engine/devices/can/profiles.h"

#include "engine/base/events/guard.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/devices/can/canlink.h"
#include "engine/exec/expressions/channelitems.h"
#include "engine/exec/expressions/compiledtexts.h"
#include "engine/start/files/datafile.h"
#include "engine/start/files/section/devices.h"
#include "engine/start/request/chamber.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "records/channelstate.h"
#include "records/holdstest.h"
#include "records/position.h"

namespace engine::devices {
namespace {

using base::shared;
using base::TCANSetStat;
using formats::TCANDataReq;

constexpr int profilesPlace = 710;

// The positions and signals whose formula has been reported as failing.
constinit UnitOf<std::set<std::pair<int, QString>>> failingWrites;

TCANSetStat *profileOf(int position)
{
    auto &rows = base::arrays().canPositions;
    return position < base::settings().CAN_Channels && rows.has(position) ? &rows[position] : nullptr;
}

void install(int position, formats::CanProfile profile)
{
    TCANSetStat &row = *profileOf(position);
    row.ProfileName = profile.ProfileName;
    row.Comment = profile.Comment;
    row.IDlist = profile.IDlist;
    row.DataReq = std::move(profile.DataReq);
    row.WriteDataActive = std::ranges::any_of(
        row.DataReq, [](const TCANDataReq &request) { return !request.WriteData.isEmpty(); });
    canFramesOf(position)->setFilter(row.IDlist);
    std::erase_if(*failingWrites, [&](const auto &failing) { return failing.first == position; });
}

// The file is given its own name, by which its copy in a data file will be known.
Result<void> loadFromFolder(int position, const QString &name)
{
    if (name.isEmpty())
        return {};
    if (!platform::isPlainFileName(name))
        return failure(QString("\"%1\" is not the name of a CAN profile.").arg(name));
    const QString path = start::inCANFolder(name);
    if (platform::isMissing(path))
        return {};
    return platform::IniFile::load(path).and_then([&](platform::IniFile ini) {
        const bool isNamed = ini.readString(u"Common", u"ProfileName") == name;
        ini.writeString(u"Common", u"ProfileName", name);
        install(position, formats::parseCanProfile(ini.toBytes()));
        return isNamed ? Result<void>() : ini.save(path);
    });
}

// Where the profile lies in the file; without one the size is 0.
Result<formats::CanProfilePlace> placeOfProfile(const start::DataFile &file)
{
    const Result<start::FileSection> first = file.sectionAt(start::firstHeader),
                                     current = file.currentSection();
    if (!first || first->header.CANPtr > 0 || !current || current->header.CANPtr == 0)
        return first.map([](const auto &section) { return formats::placeOfCanProfile(section.header); });
    // The test began without CAN, and has gone on with it from some section on.
    return file.sections().map([](const std::vector<start::FileSection> &sections) {
        const auto holder = std::ranges::find_if(
            sections, [](const start::FileSection &section) { return section.header.CANPtr > 0; });
        return holder == sections.end() ? formats::CanProfilePlace()
                                        : formats::placeOfCanProfile(holder->header);
    });
}

Result<QByteArray> profileInDataFile(int channel)
{
    if (!base::hasActiveDataFile(channel))
        return QByteArray();
    return start::DataFile::ofChannel(channel).and_then([](const start::DataFile &file) {
        return placeOfProfile(file).and_then([&](const formats::CanProfilePlace &place) {
            return file.file().readAt(place.offset, place.size);
        });
    });
}

// A test that is yet to be loaded has only its copy. Without either, the position keeps its signals.
Result<void> loadOfTest(int position, int channel)
{
    return profileInDataFile(channel).map([&](const QByteArray &stored) {
        const QByteArray profile = stored.isEmpty() ? start::keptCANProfile(channel) : stored;
        if (!profile.isEmpty())
            install(position, formats::parseCanProfile(profile));
    });
}

// Nothing for a formula that waits for its values, or that fails, which is reported once.
std::optional<double> valueToWrite(int position, const TCANDataReq &request, exec::ChannelItems &items)
{
    const Result<std::optional<double>> value =
        exec::compileExpression(request.WriteData).and_then([&](const auto &formula) {
            return formula.evaluateIfKnown(items);
        });
    if (!value && failingWrites->emplace(position, request.Name).second) {
        const QString sentence =
            QString("The CAN signal \"%1\" is not written. ").arg(request.Name) + value.error();
        logCanMessage({sentence, true});
        base::reportFailure(profilesPlace, sentence, items.channel());
    }
    return value.value_or(std::nullopt);
}

// The signals of one identifier go into one frame; its other bits stay as they were last received.
void writeSignals(int channel, int position, bool isExtended)
{
    exec::ChannelItems items(channel, shared().status[channel]);
    std::vector<CanMessage> frames;
    for (const TCANDataReq &request : profileOf(position)->DataReq) {
        const auto value =
            request.WriteData.isEmpty() ? std::nullopt : valueToWrite(position, request, items);
        if (!value)
            continue;
        auto frame = std::ranges::find(frames, request.ID, &CanMessage::identifier);
        if (frame == frames.end()) {
            const formats::CanData received = GetTCANRegData(position, request.ID);
            frame = frames.insert(frame, {isExtended, request.ID, sizeof received, received});
        }
        formats::putCanRawValue(request, *value, frame->data);
    }
    for (const CanMessage &frame : frames)
        SendCANmessage(position, frame);
}

} // namespace

Unit &canProfilesUnit()
{
    return failingWrites;
}

void LoadCANProfile(int CANPos, int Channel, const QString &ProfileName)
{
    const int position = Channel < 0 ? CANPos : exec::canPositionOf(Channel);
    if (!profileOf(position))
        return;
    base::guarded(profilesPlace, [&] {
        if (Channel < 0)
            return loadFromFolder(position, ProfileName);
        return loadOfTest(position, Channel);
    });
}

void LoadCANSetStat()
{
    // Where two share a position, the test that is not over has the last word.
    for (const bool isOver : {true, false}) {
        for (int channel = 0; channel < base::channelCount(); ++channel) {
            const records::VBPositionData &position = shared().positions[channel];
            if (position.CANpos == 0 || !holdsTest(position)
                || (position.Stat == records::ChannelState::Completed) != isOver)
                continue;
            if (start::hasCANChambers())
                start::nameCANChamberProfile(channel);
            else
                LoadCANProfile(-1, channel, {});
        }
    }
}

int FindCANDataReq(int CANPos, const QString &Name)
{
    const TCANSetStat *profile = profileOf(CANPos);
    const QString wanted = platform::trim(Name);
    for (int index = 0; profile && index < std::ssize(profile->DataReq); ++index) {
        if (platform::trim(profile->DataReq[std::size_t(index)].Name).compare(wanted, Qt::CaseInsensitive)
            == 0)
            return index;
    }
    return -1;
}

std::optional<float> GetCANDataReqValue(int CANPos, int Index)
{
    TCANSetStat *profile = profileOf(CANPos);
    if (!profile || Index < 0 || Index >= std::ssize(profile->DataReq))
        return {};
    TCANDataReq &request = profile->DataReq[std::size_t(Index)];
    const std::optional<formats::CanData> data = canFramesOf(CANPos)->dataOf(request.ID);
    return data ? formats::canValue(request, *data) : std::nullopt;
}

std::vector<quint32> identifiersOf(const std::set<int> &used, int position)
{
    std::vector<quint32> identifiers;
    const auto add = [&](quint32 identifier) {
        if (std::ranges::find(identifiers, identifier) == identifiers.end())
            identifiers.push_back(identifier);
    };
    const TCANSetStat &profile = *profileOf(position);
    for (const int request : used) {
        if (request < std::ssize(profile.DataReq))
            add(profile.DataReq[std::size_t(request)].ID);
    }
    std::ranges::for_each(profile.IDlist, add);
    return identifiers;
}

QString ceasedSignalAmong(const std::set<int> &used, int position, std::chrono::milliseconds silence)
{
    const std::vector<TCANDataReq> &requests = profileOf(position)->DataReq;
    for (int index = 0; index < std::ssize(requests); ++index) {
        const TCANDataReq &request = requests[std::size_t(index)];
        if (used.contains(index) && canFramesOf(position)->hasCeased(request.ID, silence, platform::tick64()))
            return QString("The CAN signal \"%1\" no longer comes. Check the unit that sends it.")
                .arg(request.Name);
    }
    return {};
}

QString unheardSignalAmong(const std::set<int> &used, int position)
{
    const std::vector<TCANDataReq> &requests = profileOf(position)->DataReq;
    for (int index = 0; index < std::ssize(requests); ++index) {
        if (used.contains(index) && !GetCANDataReqValue(position, index))
            return QString("The CAN signal \"%1\" does not come. Check the unit that sends it.")
                .arg(requests[std::size_t(index)].Name);
    }
    return {};
}

void WriteTimerTimer()
{
    const CanGateways *gateways = canGateways();
    for (int channel = 0; gateways && channel < base::channelCount(); ++channel) {
        const int position = exec::canPositionOf(channel);
        const TCANSetStat *profile = profileOf(position);
        if (profile && profile->WriteDataActive
            && shared().positions[channel].Stat == records::ChannelState::Active)
            writeSignals(channel, position,
                         gateways->settings(position).CAN_Spec == CanSettings::extendedIdentifiers);
    }
}

} // namespace engine::devices
