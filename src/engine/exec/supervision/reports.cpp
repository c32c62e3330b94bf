#include "engine/exec/supervision/reports.h"

#include "engine/base/stores/positions.h"
#include "engine/exec/expressions/compiledtexts.h"
#include "engine/exec/expressions/evaluation.h"
#include "engine/exec/expressions/smbreadings.h"
#include "engine/exec/supervision/actions.h"
#include "engine/exec/supervision/ends.h"
#include "engine/exec/supervision/steptexts.h"
#include "engine/link/commands/gotostep.h"
#include "engine/link/polling/storedreadings.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/start/compiler/kinds.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/procedures/endkinds.h"

namespace engine::exec {
namespace {

namespace EndKind = records::EndKind;
using formats::Section;

constexpr int auxiliaryInputMoved = 18; // the end code of the data point
constexpr int procedureMailEvent = 1;

bool runsAlong(const TActiveRep &entry)
{
    return entry.assignment
           && link::isOneOf(entry.assignment->section, Section::Maximum, Section::Minimum,
                            Section::Continuous);
}

bool isDueAt(const TActiveRep &entry, Section section)
{
    return (entry.assignment ? entry.assignment->section : formats::sectionOf(entry.action)) == section;
}

void stopForFormula(Pass &pass, int event, const QString &text, int number)
{
    if (link::wasStoppedSince(pass.channel))
        return;
    reportStepFault(pass, event, text, number);
    stopForSafety(pass, ProblemBit::FormulaFailed);
}

// Late assignments to the same variable are out of date, unless the new value builds on them.
void replaceLateOnes(THandleProcData &data, const formats::Assignment &assignment)
{
    if (data.lateAssignments.empty() || !assignment.target)
        return;
    const QString &target = assignment.target->text;
    const auto named = formats::itemsIn(assignment.value.text());
    if (std::ranges::find(named, target, &formats::Item::text) == named.end())
        std::erase_if(data.lateAssignments, [&](const TLateAssignment &late) {
            return late.assignment.target && late.assignment.target->text == target;
        });
}

void assign(Pass &pass, const TActiveRep &entry, int number, ChannelItems &items, int failureEvent)
{
    constexpr std::size_t mostLateOnes = 1000;
    std::vector<TLateAssignment> &late = pass.data.lateAssignments;
    if (!runsAlong(entry))
        replaceLateOnes(pass.data, *entry.assignment);
    const Result<bool> made = SetVar(*entry.assignment, items);
    if (!made)
        stopForFormula(pass, failureEvent, entry.assignment->text, number);
    else if (!*made && !runsAlong(entry) && late.size() < mostLateOnes) // running ones get another turn soon
        late.push_back({*entry.assignment, failureEvent, number, items.status()});
}

// Late assignments are made in their order: one that names a variable which is still to come waits for that.
void makeLateAssignments(Pass &pass)
{
    const auto late = std::exchange(pass.data.lateAssignments, {});
    for (const TLateAssignment &each : late) {
        ChannelItems items(pass.channel, each.status);
        const Result<bool> made = SetVar(each.assignment, items);
        if (!made)
            stopForFormula(pass, each.failureEvent, each.assignment.text, each.entry);
        else if (!*made)
            pass.data.lateAssignments.push_back(each);
    }
    if (pass.data.lateAssignments.size() < late.size())
        base::storeAssignments(pass.channel);
}

void sendAction(Pass &pass, const TActiveRep &entry)
{
    const bool isCan = entry.RepType == EndKind::SendCan;
    pass.SmbWritten |= !isCan;
    const auto send = isCan                              ? SendStepCanMessage
                      : entry.RepType == EndKind::SetSmb ? WriteSmbVariable
                                                         : WriteSmbGeneric;
    if (const Result<void> sent = send(pass.channel, entry.action); !sent)
        reportStepFault(pass, StepEvent::PassFailed, sent.error());
}

void sendMail(const Pass &pass, int row)
{
    reportStepEvent(
        pass, {.SysEventType = base::EventType::Procedure,
               .SysEventID = procedureMailEvent,
               .P2 = row + 1,
               .WinErrorStr = pass.data.TestStepStr.Listing
                              + "; Test name: " + platform::trimmedText(pass.position.DataFileName)
                              + "; Procedure: " + platform::trimmedText(pass.position.ProcName) + ".000"});
}

std::size_t usedRows(const Pass &pass)
{
    const std::size_t mayBeBlank = start::isPulse(start::stepKindOf(pass.data.TestStep)) ? 3 : 0;
    const auto &rows = pass.data.TestStep.Report;
    std::size_t row = 0;
    while (row < rows.size() && (row < mayBeBlank || !start::isBlank(rows[row].SType)))
        ++row;
    return row;
}

template<typename Compiled>
std::optional<Compiled> reportingFailure(const Pass &pass, const Result<Compiled> &compiled)
{
    if (compiled)
        return *compiled;
    reportUnreadableText(pass, StepEvent::PassFailed, compiled.error());
    return {};
}

std::optional<TActiveRep> entryOf(const Pass &pass, std::size_t row)
{
    const records::ReportParam &report = pass.data.TestStep.Report[row];
    const QString &text = pass.data.TestStepStr.Report[row].Value;
    const QString value = platform::fieldText(report.Value);
    TActiveRep entry{.RepType = start::endKindOf(report.SType)};
    if (link::isOneOf(entry.RepType, EndKind::SendCan, EndKind::SetSmb, EndKind::SmbExtended)) {
        entry.action = text.toUpper();
    } else if (entry.RepType == EndKind::SetChamberTemperature) {
        entry.chamberFormula = reportingFailure(pass, compileExpression(text));
    } else if (entry.RepType == EndKind::SetVariable) {
        entry.assignment = reportingFailure(pass, compileAssignment(text));
    } else if (entry.RepType == EndKind::SmbTemperature) {
        entry.Value = float(numberInField(value, 0));
    } else if (start::auxKindOf(entry.RepType)) {
        entry.auxInput = auxInputOf(pass.channel, entry.RepType, numberInField(value, 0));
        entry.Value = float(numberInField(value, 1));
    } else {
        return {};
    }
    return entry;
}

void runStartAction(Pass &pass, TActiveRep &entry, int number)
{
    if (!runsAlong(entry) && (pass.isResumption() || !isDueAt(entry, Section::Start)))
        return;
    ChannelItems items(pass.channel, pass.status);
    if (entry.assignment)
        assign(pass, entry, number, items, StepEvent::EnteringAssignmentFailed);
    else
        sendAction(pass, entry);
}

void followFormulas(Pass &pass)
{
    makeLateAssignments(pass);
    const bool setsChamber = !link::isOfThePast(pass.channel);
    ChannelItems items(pass.channel, pass.data.LastChanStat);
    int number = 0;
    for (TActiveRep &entry : pass.data.ActiveRep) {
        ++number;
        if (setsChamber && entry.chamberFormula && !SetEVChamber(*entry.chamberFormula, items))
            stopForFormula(pass, StepEvent::ChamberFormulaFailed, entry.chamberFormula->text(), number);
        if (runsAlong(entry))
            assign(pass, entry, number, items, StepEvent::RunningAssignmentFailed);
    }
}

bool takeMove(int channel, TActiveRep &entry)
{
    std::optional<float> value;
    if (entry.RepType == EndKind::SmbTemperature)
        value = smbTemperature(channel);
    else if (start::auxKindOf(entry.RepType))
        value = link::firmAuxValue(channel, entry.auxInput - 1);
    if (!value || std::isnan(*value))
        return false;

    if (!entry.reference) {
        entry.reference = value;
        return false;
    }
    const bool moved = std::abs(double(*value) - *entry.reference) >= entry.Value;
    if (moved)
        entry.reference.reset();
    return moved;
}

} // namespace

void runLeavingActions(Pass &pass)
{
    ChannelItems items(pass.channel, pass.data.LastChanStat);
    int number = 0;
    for (TActiveRep &entry : pass.data.ActiveRep) {
        ++number;
        if (!runsAlong(entry) && !isDueAt(entry, Section::End))
            continue;
        if (entry.assignment)
            assign(pass, entry, number, items, StepEvent::LeavingAssignmentFailed);
        else
            sendAction(pass, entry);
    }
}

void readReportEntries(Pass &pass)
{
    std::vector<TActiveRep> &entries = pass.data.ActiveRep;
    entries.clear();
    for (std::size_t row = 0, end = usedRows(pass); row < end; ++row) {
        if (std::optional<TActiveRep> entry = entryOf(pass, row))
            entries.push_back(std::move(*entry));
    }
}

void loadReportEntries(Pass &pass)
{
    for (std::size_t row = 0, end = usedRows(pass); row < end; ++row) {
        if (start::endKindOf(pass.data.TestStep.Report[row].SType) == EndKind::SendMail)
            sendMail(pass, int(row));
    }
    readReportEntries(pass);
    int number = 0;
    for (TActiveRep &entry : pass.data.ActiveRep)
        runStartAction(pass, entry, ++number);
}

void serveReportEntries(Pass &pass)
{
    if (pass.hasSettled())
        followFormulas(pass);
    if (pass.EndFired)
        return;
    pass.EndFired = std::ranges::any_of(pass.data.ActiveRep,
                                        [&](TActiveRep &entry) { return takeMove(pass.channel, entry); });
    if (pass.EndFired)
        link::SendGotoStep(pass.channel, auxiliaryInputMoved);
}

} // namespace engine::exec
