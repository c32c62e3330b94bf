/*
 * Opens the network adapter for the engine and hands the engine the addresses of the program's
 * state. The adapter is tried at once, then repeatedly while a message is shown, and finally once
 * more after the engine's own adapter selection. Binding collects raw addresses in state() into
 * one table, so the arrays must have their final size before it and must stay in place after it.
 */
#include "frontend/startup/engine/binding.h"

#include "frontend/startup/config/systemini.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/remote/shelllink.h"
#include "frontend/startup/state/state.h"
#include "platform/texts/text.h"
#include "platform/time/sequence.h"
#include "records/positionext.h"

namespace frontend {
namespace {

using platform::toAnsi;

// An empty adapter name counts as failed without asking the engine. Otherwise 0 means failed, 3
// means open with two drivers, and any other answer, such as 1, means open.
NetworkOutcome initLan()
{
    constexpr quint8 twoDrivers = 3;
    const QString &name = settings().Net_Adapter_Name;
    const quint8 result = name.isEmpty() ? 0 : dll::InitLAN(toAnsi(name), toAnsi(paths().SysPath));
    return result == 0            ? NetworkOutcome::Failed
           : result == twoDrivers ? NetworkOutcome::OpenWithTwoDrivers
                                  : NetworkOutcome::Open;
}

// After a power failure the adapter may come up later than this program.
NetworkOutcome initLanUntilAnswered()
{
    constexpr std::chrono::seconds betweenAttempts(2);
    auto outcome = NetworkOutcome::Failed;
    platform::Stopwatch watch;
    // The first new attempt therefore comes two seconds after the message appears, since
    // openNetworkAdapter has just tried.
    watch.restart();
    askUntil(
        {"Could not initialize Trevik network adapter or it is not selected. Please check your settings."},
        [&] {
            if (watch.hasRun(betweenAttempts)) {
                outcome = initLan();
                // Restarted after the attempt, so the time that InitLAN itself takes doesn't
                // shorten the pause before the next one.
                watch.restart();
            }
            return outcome != NetworkOutcome::Failed;
        });
    // Still Failed if the asking ended before an attempt succeeded, which sends openNetworkAdapter
    // on to the selection.
    return outcome;
}

// The addresses lose their types here, so the record layouts must be the ones the engine expects.
// The text behind chamberAddress belongs to the caller.
records::SharedArrayTable sharedArrayTable(char *chamberAddress)
{
    using enum records::SharedEntry;
    State &all = state();
    // The order of this list is free, because the loop below places each address by its
    // SharedEntry value.
    const std::pair<records::SharedEntry, void *> entries[] = {
        {ChannelMap, all.BoardPositionTable.data()},
        {Positions, all.positions.data()},
        {PositionExts, all.positionExts.data()},
        {Status, all.status.data()},
        {RawAuxReadings, all.rawAuxReadings.data()},
        {Boards, all.boards.data()},
        {ExtParams, all.extParams.data()},
        {ChParms, all.chParms.data()},
        {ChamberAddress, chamberAddress},
        {AuxBoards, all.auxBoards.data()},
        {CombinedChannels, all.combinedChannels.data()},
        {Initial2Data, &all.initial2Data},
        {Initial3Data, &all.initial3Data},
        {Initial5Data, &all.initial5Data},
        {Initial6Data, &all.initial6Data},
        {Initial7Data, &all.initial7Data},
        {Initial11Data, &all.initial11Data},
        {AdvancedStart, &all.AdvancedStartRecord},
        {CommCounters, &all.LinkCounters},
        {MemShare, &shellMemHandle()},
        {Chambers, all.EVChamberStatus.data()},
        {DebugSwitches, &all.debugSwitches},
        {WindowRequest, &all.WindowModeRequest},
        {StartPending, &all.StartMsgPending},
        {EngineRequests, &all.EngineRequests},
        {DownloadBoard, &all.downloadBoard},
        {AuditSkipChannel, &all.auditSkipChannel},
        {AnalyzerHeartbeat, &all.EdaDownloadStart},
        {PowerFailBoard, &all.powerFailBoard},
        {PowerFailChannel, &all.powerFailChannel},
        {RegimeSlots, all.RemoteStartNames.data()},
        {UserId, &all.OperatorUserID},
        {VoltageDividers, all.voltageDividers.data()},
    };
    // The braces set all addresses to null, so an entry missing from the list is null and not
    // random.
    records::SharedArrayTable table{};
    for (const auto &[entry, address] : entries)
        table[std::size_t(entry)] = address;
    return table;
}

} // namespace

NetworkOutcome openNetworkAdapter()
{
    if (const NetworkOutcome outcome = initLan(); outcome != NetworkOutcome::Failed)
        return outcome;

    if (const NetworkOutcome outcome = initLanUntilAnswered(); outcome != NetworkOutcome::Failed)
        return outcome;
    dll::SetNetAdapter(toAnsi(paths().SysPath));
    // The selection runs beside this code, so it is polled about every 10 ms until it is no longer
    // visible.
    while (dll::SetNetAdapterVisible())
        DelaySeconds(0.01);
    // initLan takes the name from settings(), which still holds the old one, so it is read again
    // from the disk. If System.ini can't be read, the old name is tried once more.
    if (const auto ini = loadSystemIni())
        settings().Net_Adapter_Name = GetIniString(*ini, u"System_Settings", u"Net_Adapter_Name");
    return initLan();
}

void bindEngine()
{
    QByteArray chamberAddress = toAnsi(settings().chamberAddress);
    const QByteArray texts[] = {toAnsi(paths().SystemID), toAnsi(paths().TrevikPath),
                                toAnsi(paths().SysPath)};
    // The engine takes the address of each pointer, so the pointers need variables of their own,
    // while texts owns the characters during the call.
    const char *const systemId = texts[0], *const root = texts[1], *const system = texts[2];
    const records::SharedArrayTable table = sharedArrayTable(chamberAddress.data());
    dll::InitializeVars(&systemId, &root, &system, &settings(), &table);
}

} // namespace frontend
