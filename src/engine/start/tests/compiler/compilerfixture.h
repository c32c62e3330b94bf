#pragma once

#include "engine/start/compiler/compiler.h"
#include "formats/procedure/fixedrows.h"
#include "platform/bytes.h"
#include "records/channel.h"
#include "records/procedures/stepparam.h"
#include "testing/bench/procedure.h"

namespace engine::start {

using namespace test;

// 10 A in ranges of 1, 2, 5 and 10 A, 0 to 5 V, a tick of 10 ms.
inline CompileTarget tenAmpereChannel()
{
    const records::CdParm side{.Imax = 10,
                               .Ilim = 10,
                               .Islope3 = 1,
                               .Vslope = 1,
                               .Plim = 50,
                               .Ratio1 = 10,
                               .Ratio2 = 5,
                               .Ratio3 = 2,
                               .Ratio4 = 1,
                               .R1UsefulPct = 100};
    CompileTarget target{.channel = {.chg = side, .dis = side, .maxV = 5},
                         .board = {.brdType = 1, .activeChan = 7, .minorTic = 1250},
                         .rates = {.C = 2}};
    target.channel.chg.Vsafe = 5;
    return target;
}

inline CompileTarget onSystem(int type)
{
    CompileTarget target = tenAmpereChannel();
    target.settings.SystemType = qint16(type);
    return target;
}

// How a case's channel differs from the one above.
using Change = std::function<void(CompileTarget &)>;

inline Change systemType(int type)
{
    return [=](CompileTarget &target) { target.settings.SystemType = qint16(type); };
}

inline Change board(int type, int channels = 8)
{
    return [=](CompileTarget &target) {
        target.board.brdType = quint8(type);
        target.board.activeChan = quint8(channels - 1);
    };
}

inline Change specialRange(int kind)
{
    return [=](CompileTarget &target) { target.board.SpecialRange = quint8(kind); };
}

inline CompileTarget changed(const std::vector<Change> &changes)
{
    CompileTarget target = tenAmpereChannel();
    for (const Change &change : changes)
        change(target);
    return target;
}

inline std::vector<records::StepParam> rowsOf(const std::vector<Step> &steps)
{
    std::vector<records::StepParam> rows;
    for (const Step &step : steps)
        rows.push_back(formats::fixedRow(step, formats::ProcedureVariant::Engine));
    return rows;
}

inline Refusable<CompiledProcedure> compile(const std::vector<Step> &steps,
                                            const CompileTarget &target = tenAmpereChannel())
{
    const std::vector<records::StepParam> rows = rowsOf(steps);
    std::vector<int> formulaTargets;
    for (std::size_t index = 0; index < steps.size(); ++index)
        formulaTargets.push_back(formulaTargetOf(rows[index], steps[index], int(index) + 1));
    return compileProcedure(target, rows, {}, formulaTargets);
}

// One step on its own, by default where the rules for the first don't apply.
inline Refusable<CompiledStep> compileOne(const Step &step, const std::vector<Change> &changes = {},
                                          int number = 2)
{
    CompiledProcedure procedure;
    return BuildBoardStepTable(changed(changes), rowsOf({step})[0], number, procedure).map([&] {
        return CompiledStep{procedure.steps[number - 1], procedure.endArea};
    });
}

// Nothing for what passed.
template<typename T>
std::vector<int> eventsOf(const Refusable<T> &result)
{
    return result ? std::vector<int>() : result.error().events;
}

inline QByteArray hex(const char *digits)
{
    return QByteArray::fromHex(digits);
}

} // namespace engine::start
