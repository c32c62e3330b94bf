#include "engine/link/polling/sections.h"

#include "engine/base/events/guard.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/link/smartbattery/fieldvalues.h"
#include "formats/datafile/input.h"
#include "platform/bytes.h"
#include "records/devices/chambermode.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/positionflags.h"
#include "records/system.h"

#include <map>
#include <set>

namespace engine::link {
namespace {

using base::shared;
using platform::bytesOf;

enum SectionType : quint16 {
    CanFrames = 1,
    SmartBatteryScan = 2,
    UserVariables = 3,
    FurtherAuxValues = 4,
    VariableFlags = 5,
};

constexpr int sectionsPlace = 850;
constexpr qsizetype canEntrySize = 12;

constinit UnitOf<std::map<int, QByteArray>> lastSections; // by channel

void addSection(QByteArray &sections, SectionType type, QByteArrayView data)
{
    sections.append(bytesOf(type)).append(bytesOf(quint16(data.size()))).append(data);
}

// With CAN chambers each channel has a row of its own, and only its chamber's identifier is filled in.
QByteArray canFrames(int channel, int canPosition)
{
    const std::vector<quint32> &identifiers = base::arrays().canPositions[canPosition].IDlist;
    const neighbours::Devices &devices = neighbours::devices();
    QByteArray frames;
    if (base::settings().Environmental_Chamber != records::CanChamberPerChannel) {
        for (const quint32 identifier : identifiers)
            frames.append(bytesOf(identifier))
                .append(bytesOf(devices.GetTCANRegData(canPosition, identifier)));
    } else if (!identifiers.empty()) {
        frames.append(bytesOf(identifiers.front())).append(bytesOf(devices.GetCANShareData(channel)));
    }
    return frames.leftJustified(std::ssize(identifiers) * canEntrySize, 0);
}

void addSmartBatteryScan(QByteArray &sections, int smbBoard, int position)
{
    if (base::settings().SMB4_Boards <= 0)
        addSection(sections, SmartBatteryScan, scannedBytes(smbBoard, position));
    else if (const auto scan = neighbours::devices().NewDataSinceLastFileWrite(smbBoard, position))
        addSection(sections, SmartBatteryScan, *scan);
}

void addMissing(QByteArray &sections, const QByteArray &replaced)
{
    std::set<quint16> types;
    formats::forEachEntry(sections, [&](quint16 type, QByteArrayView) { types.insert(type); });
    formats::forEachEntry(replaced, [&](quint16 type, QByteArrayView data) {
        if (!types.contains(type))
            addSection(sections, SectionType(type), data);
    });
}

} // namespace

Unit &sectionsUnit()
{
    return lastSections;
}

QByteArray takeExtraSections(int channel, bool replacesLast)
{
    return base::guarded(sectionsPlace, QByteArray(), [&] {
        records::VBPositionData &position = shared().positions[channel];
        const bool variablesChanged = position.Flags & records::variablesChangedFlag;
        position.Flags &= quint8(~records::variablesChangedFlag);

        QByteArray sections;
        if (position.CANpos > 0)
            addSection(sections, CanFrames, canFrames(channel, position.CANpos - 1));
        if (position.SMBbrd > 0)
            addSmartBatteryScan(sections, position.SMBbrd - 1, position.SMBpos);
        if (variablesChanged)
            addSection(sections, UserVariables, bytesOf(shared().positionExts[channel].VarF));
        if (const auto &further = base::arrays().extendedAuxReadings[channel]; !further.empty())
            addSection(sections, FurtherAuxValues, std::as_bytes(std::span(further)));
        if (variablesChanged)
            addSection(sections, VariableFlags, bytesOf(neighbours::exec().variableFlags(channel)));
        QByteArray &last = (*lastSections)[channel];
        if (replacesLast)
            addMissing(sections, last);
        last = sections;
        return sections;
    });
}

void recordWithSections(int channel, const records::VBchInfoType &point)
{
    base::WriteStatusDataRecord(channel, point, platform::now(),
                                {extraSectionsType, takeExtraSections(channel)});
}

} // namespace engine::link
