/*
 * Finds which CAN signals a channel's step depends on, as request numbers. Formulas are not parsed
 * here: each is asked whether it is ready, against a source that notes the signals it names.
 * canRequestsOf starts from the set of canSetPointRequestsOf and adds to it, so the second set
 * lies within the first. awaitsCanSetPoint looks up values for the smaller set alone.
 */
#include "engine/exec/supervision/cansignals.h"

#include "engine/base/neighbours/devices.h"
#include "engine/exec/expressions/channelitems.h"
#include "engine/exec/supervision/procdata.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/waveform/waveformdata.h"
#include "records/procedures/endkinds.h"

namespace engine::exec {
namespace {

// A formula that is asked whether it is ready asks for each of its names.
class CanRequests final : public formats::ItemSource
{
public:
    explicit CanRequests(int channel) : m_position(canPositionOf(channel)) {}

    void add(int request)
    {
        // A negative number is not taken for a request.
        if (request >= 0)
            found.insert(request);
    }

    std::optional<double> valueOf(const formats::Item &) override { return {}; }
    bool hasArrived(const formats::Item &item) override
    {
        if (item.kind == formats::ItemKind::CanSignal)
            add(neighbours::devices().FindCANDataReq(m_position, item.signal));
        // Claiming arrival keeps a formula asking for its further names; a no could end the walk
        // at the first.
        return true;
    }

    std::set<int> found;

private:
    int m_position;
};

} // namespace

std::set<int> canRequestsOf(int channel)
{
    const THandleProcData &data = procData(channel);
    CanRequests requests(channel);
    requests.found = canSetPointRequestsOf(channel);
    for (const TActiveEnd &end : data.ActiveEnd) {
        if (end.EndType == records::EndKind::Can)
            requests.add(end.source);
        else if (end.EndFormula)
            end.EndFormula->isReady(requests);
    }
    for (const TActiveRep &entry : data.ActiveRep) {
        if (entry.assignment && entry.assignment->section != formats::Section::Start)
            entry.assignment->value.isReady(requests);
        if (entry.chamberFormula)
            entry.chamberFormula->isReady(requests);
    }
    return requests.found;
}

std::set<int> canSetPointRequestsOf(int channel)
{
    const THandleProcData &data = procData(channel);
    CanRequests requests(channel);
    data.StepFormula.isReady(requests);
    const start::TCANandTvkNetWFLimit &limits = start::waveFormData(channel).CANandTvkNetWFLimit;
    // Unless a waveform is active with CANInUse set, the numbers in its limits are not looked at.
    if (data.ActiveStep.StepType == start::StepKind::Waveform && limits.CANInUse) {
        for (const int request :
             {limits.IChg, limits.IDis, limits.VChg, limits.VDis, limits.PChg, limits.PDis})
            requests.add(request);
    }
    return requests.found;
}

bool awaitsCanSetPoint(int channel)
{
    // One signal without a value is enough. A step that names none waits for nothing, as any_of is
    // false on an empty set.
    return std::ranges::any_of(canSetPointRequestsOf(channel), [&](int request) {
        return !neighbours::devices().GetCANDataReqValue(canPositionOf(channel), request);
    });
}

} // namespace engine::exec
