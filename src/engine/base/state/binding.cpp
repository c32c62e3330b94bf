#include "engine/api/base.h"
#include "engine/base/events/guard.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/neighbours/link.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/base/stores/procstore.h"
#include "platform/texts/text.h"
#include "records/positionext.h"
#include "records/system.h"

namespace engine::base {
namespace {

using records::SharedEntry;

constexpr int bindingPlace = 10;

QString textAt(const char *const *pointer)
{
    return pointer && *pointer ? platform::fromAnsi(*pointer) : QString();
}

// Takes the entries of the front end's table and notes those that are needed but missing.
class Binder
{
public:
    explicit Binder(const records::SharedArrayTable &table) : m_table(table) {}

    void *entry(SharedEntry which) const { return m_table[std::size_t(which)]; }

    template<typename T>
    void operator()(BoundArray<T> &array, SharedEntry which, int count)
    {
        if (T *first = count > 0 ? needed<T>(which) : nullptr)
            array = BoundArray<T>(first, std::size_t(count));
    }

    template<typename T>
    void operator()(Bound<T> &variable, SharedEntry which)
    {
        variable = needed<T>(which);
    }

    Result<void> outcome() const
    {
        if (m_missing.isEmpty())
            return {};
        return failure(QString("The front end's array table lacks entry %1.").arg(m_missing.join(", ")));
    }

private:
    template<typename T>
    T *needed(SharedEntry which)
    {
        if (!entry(which))
            m_missing << QString::number(int(which));
        return static_cast<T *>(entry(which));
    }

    const records::SharedArrayTable &m_table;
    QStringList m_missing;
};

void bindArrays(Binder &bind, Shared &to)
{
    const int channels = to.settings->Max_Channels;
    bind(to.positions, SharedEntry::Positions, channels);
    bind(to.positionExts, SharedEntry::PositionExts, channels);
    bind(to.status, SharedEntry::Status, channels);
    bind(to.extParams, SharedEntry::ExtParams, channels);
    bind(to.chParms, SharedEntry::ChParms, channels);
    bind(to.combinedChannels, SharedEntry::CombinedChannels, channels);
    bind(to.regimeSlots, SharedEntry::RegimeSlots, channels);
    bind(to.voltageDividers, SharedEntry::VoltageDividers, channels);
    bind(to.channelMap, SharedEntry::ChannelMap, records::channelMapSize);
    bind(to.boards, SharedEntry::Boards, to.settings->Channel_Controller_Boards);
    bind(to.auxBoards, SharedEntry::AuxBoards, to.settings->Auxiliary_Input_Boards);
    bind(to.rawAuxReadings, SharedEntry::RawAuxReadings, to.settings->Auxiliary_Input_Boards);
    bind(to.chambers, SharedEntry::Chambers, records::chamberTableSize);
}

void bindVariables(Binder &bind, Shared &to)
{
    bind(to.initial2Data, SharedEntry::Initial2Data);
    bind(to.initial3Data, SharedEntry::Initial3Data);
    bind(to.initial5Data, SharedEntry::Initial5Data);
    bind(to.initial6Data, SharedEntry::Initial6Data);
    bind(to.initial7Data, SharedEntry::Initial7Data);
    bind(to.initial11Data, SharedEntry::Initial11Data);
    bind(to.advancedStart, SharedEntry::AdvancedStart);
    bind(to.commCounters, SharedEntry::CommCounters);
    bind(to.debugSwitches, SharedEntry::DebugSwitches);
    bind(to.windowRequest, SharedEntry::WindowRequest);
    bind(to.startPending, SharedEntry::StartPending);
    bind(to.engineRequests, SharedEntry::EngineRequests);
    bind(to.downloadBoard, SharedEntry::DownloadBoard);
    bind(to.auditSkipChannel, SharedEntry::AuditSkipChannel);
    bind(to.analyzerHeartbeat, SharedEntry::AnalyzerHeartbeat);
    bind(to.powerFailBoard, SharedEntry::PowerFailBoard);
    bind(to.powerFailChannel, SharedEntry::PowerFailChannel);
    bind(to.userId, SharedEntry::UserId);

    to.memShare = bind.entry(SharedEntry::MemShare);
    const auto *chamberAddress = static_cast<const char *>(bind.entry(SharedEntry::ChamberAddress));
    to.chamberAddress = textAt(&chamberAddress);
}

// All or nothing: whoever finds isBound() true relies on every array.
Result<void> bindAll(records::TSystemRecord &settings, const records::SharedArrayTable &table)
{
    Shared bound{.paths = shared().paths, .settings = &settings};
    Binder bind(table);
    bindArrays(bind, bound);
    bindVariables(bind, bound);
    return bind.outcome().map([&] { shared() = std::move(bound); });
}

Result<void> startEngine()
{
    sizeEngineArrays();
    SizeProcRowLists();
    if (const auto loaded = LoadDebugSettings(); !loaded)
        return loaded;
    if (const auto started = neighbours::link().StartEngineServices(); !started)
        return started;
    neighbours::exec().InitProcDataArray();
    return {};
}

} // namespace

extern "C" qint32 InitializeVars(const char *const *systemId, const char *const *rootFolder,
                                 const char *const *systemFolder, records::TSystemRecord *settings,
                                 const records::SharedArrayTable *arrays)
{
    guarded(bindingPlace, [&]() -> Result<void> {
        // The paths come first, so that a failure finds the event log.
        shared() = {.paths = {textAt(systemId), textAt(rootFolder), textAt(systemFolder),
                              textAt(rootFolder) + "\\Procedur"}};
        if (!settings || !arrays)
            return failure("The front end passed no settings record or no array table.");
        return bindAll(*settings, *arrays).and_then(startEngine);
    });
    return 0;
}

} // namespace engine::base
