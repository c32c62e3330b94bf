/*
 * Provides the initial data block of a section, of the kind that the channel's AddInitInfo names.
 * Kind 8 and the tare lie ready in the channel's initialData record; the other kinds come from the
 * pending start or, if that holds none, from the shared entry records, packed into their file
 * form. A restart takes the tare from an earlier section, so that the zero stays the same through
 * the test. keepInitialData and takeUpInitialData carry what was entered over to a later run of
 * the program through a file beside the procedure's copy.
 */
#include "engine/start/files/section/initialdata.h"

#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/start/events.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/datafile.h"
#include "engine/start/request/pendingstart.h"
#include "engine/start/request/startflags.h"
#include "platform/texts/numbers.h"
#include "records/devices/auxiliary.h"
#include "records/initialdata.h"
#include "records/layouts.h"

#include <numeric>

namespace engine::start {
namespace {

using namespace records;
using base::shared;

constexpr int remoteKind = 8; // from a client, for one channel

// The reading of an input, counted from 1, at which it shows nothing; only pressure inputs have one.
std::optional<int> pressureOffset(int number)
{
    // The index is split into board, panel and input. With 64 inputs per board and 8 per panel,
    // number 75 would give index 74: board 1, panel 1, input 2.
    const int index = number - 1;
    if (index < 0 || !shared().auxBoards.has(index / auxInputsPerBoard))
        return std::nullopt;
    const VBAiPanelParam &panel =
        shared().auxBoards[index / auxInputsPerBoard].Panel[index % auxInputsPerBoard / auxInputsPerPanel];
    if (panel.Kind != PanelKind::Pressure)
        return std::nullopt;
    const CalParam cal = panel.Input[index % auxInputsPerPanel].Cal;
    // The offset is turned into counts of the raw reading: an offset of 50 with a slope of 0.5
    // gives 100. A slope of 0 can't be divided by, and it gives 0, as does a quotient that can't
    // be rounded into range.
    return cal.slope == 0 ? 0 : platform::roundTo<qint32>(double(cal.offset) / cal.slope).value_or(0);
}

// Pressures are counted from the same zero to the end of the test. An earlier run of the program may have
// begun it. The section `before` is one of the last, which are looked through from there.
bool takeUpTare(int channel, FilePointer before)
{
    const Result<DataFile> opened = DataFile::open(dataFilePath(channel), DataFile::Mode::Read, before);
    const auto stored = opened.and_then([](const DataFile &file) {
        return file.lastSection().and_then([&](const FileSection &last) -> Result<QByteArray> {
            // A block of another length can't be a tare. The empty result is not an error, but it
            // is refused below like one.
            if (last.header.AddInitDataLen != sizeof(TInitial10Data))
                return {};
            return file.read(last.header.AddInitDataPtr, sizeof(TInitial10Data));
        });
    });
    // The length alone doesn't prove the kind, so the type stored in the record is checked too. On
    // false nothing has been changed, and the caller measures anew.
    if (!stored || stored->isEmpty() || platform::valueAt<TInitial10Data>(*stored).InitDataType != tareKind)
        return false;
    base::arrays().initialData[channel].Initial10Data = platform::valueAt<TInitial10Data>(*stored);
    return true;
}

// Appends the block and returns its pointer, or 0 when there is nothing to store.
FilePointer addOfKind(Section &section, int channel, int kind)
{
    const TInitialDataUnit &own = base::arrays().initialData[channel];
    switch (kind) {
    case remoteKind:
        return section.add(platform::bytesOf(own.Initial8Data));
    case tareKind:
        // Only a restart looks for an earlier tare, beginning at the section before this one. Any
        // other start, or a restart that finds none, takes the present readings. Either way
        // Initial10Data is set before it is added.
        if (startFlagOf(shared().positions[channel]) != StartFlag::Restart
            || !takeUpTare(channel, section.header.LastHdr))
            FillTareInitialData(channel);
        return section.add(platform::bytesOf(own.Initial10Data));
    default:
        // Data that is present but empty counts as entered and gives pointer 0. Only a pending
        // start without any falls back on the shared records.
        const QByteArray entered = pendingStart(channel).initialData.value_or(enteredInitialData(kind));
        return entered.isEmpty() ? 0 : section.add(entered);
    }
}

// The record starts out value-initialised, so fields that `pack` leaves alone don't hold chance
// bytes. toByteArray makes a copy that outlives the local record.
template<typename From, typename To>
QByteArray packed(void (*pack)(const From &, To &), const From &record)
{
    To data{};
    pack(record, data);
    return platform::bytesOf(data).toByteArray();
}

} // namespace

void addInitialData(Section &section, int channel)
{
    const FilePointer pointer = addOfKind(section, channel, shared().positions[channel].AddInitInfo);
    section.header.AddInitDataPtr = pointer;
    // The length is what was appended since the pointer was taken, so nothing else may be added in
    // between. A pointer of 5001 and a position of 5101 give 100.
    section.header.AddInitDataLen = pointer ? section.position() - pointer : 0;
}

QByteArray enteredInitialData(int kind)
{
    switch (kind) {
    case 2:
        return packed(records::Initial2DataFromVB, *shared().initial2Data);
    case 3:
        return packed(records::Initial3DataFromVB, *shared().initial3Data);
    case 5:
        return packed(records::Initial5DataFromVB, *shared().initial5Data);
    case 6:
        return packed(records::Initial6DataFromVB, *shared().initial6Data);
    case 7:
        return packed(records::Initial7DataFromVB, *shared().initial7Data);
    case 11:
        return packed(records::Initial11DataFromVB, *shared().initial11Data);
    // Kinds without a shared entry record, among them 8 and 10, give an empty array; addOfKind
    // serves those two itself.
    default:
        return {};
    }
}

void keepInitialData(int channel)
{
    // The remote kind is kept from the channel's own record, which is where takeUpInitialData puts
    // it back. Other kinds are kept only if the pending start holds them; the shared records are
    // not looked at here.
    const QByteArray entered =
        shared().positions[channel].AddInitInfo == remoteKind
            ? platform::bytesOf(base::arrays().initialData[channel].Initial8Data).toByteArray()
            : pendingStart(channel).initialData.value_or(QByteArray());
    if (entered.isEmpty())
        return;
    if (const auto kept = keepCalledFiles(channel, {{initialDataFile, entered}}); !kept)
        qCWarning(lcStart).noquote() << kept.error();
}

void takeUpInitialData(int channel)
{
    // A missing or unreadable file counts as empty. For the entered kinds that empty value is
    // stored all the same, which stops addOfKind from using the shared records.
    const QByteArray kept =
        calledFile(channel, initialDataFile).value_or(std::nullopt).value_or(QByteArray());
    if (shared().positions[channel].AddInitInfo == remoteKind)
        base::arrays().initialData[channel].Initial8Data = platform::valueAt<TInitial8Data>(kept);
    else
        pendingStart(channel).initialData = kept; // if there are none, those of another test are no better
}

void FillTareInitialData(int channel)
{
    const base::TAuxAssignment &inputs = base::arrays().auxAssignments[channel];
    TInitial10Data tare{.InitDataType = tareKind};
    // The smallest of three bounds: the inputs assigned over all kinds, the positions listed, and
    // the places in Ptare. 10 assigned inputs with 8 positions give at most 8, so no index leaves
    // its array.
    const auto count =
        std::min<std::size_t>({std::accumulate(inputs.NrInput.begin(), inputs.NrInput.end(), 0u),
                               inputs.AbsAuxPos.size(), sizeof tare.Ptare / sizeof(u16)});
    for (std::size_t index = 0; index < count; ++index) {
        if (const std::optional<int> offset = pressureOffset(inputs.AbsAuxPos[index]))
            tare.Ptare[index] = u16(qint64(*offset) + shared().status[channel].aux_data.AsWords[index]);
    }
    base::arrays().initialData[channel].Initial10Data = tare;
}

} // namespace engine::start
