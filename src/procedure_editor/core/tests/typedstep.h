/*
 * Lets tests write a procedure the way its cells would be filled in. A Typed step hands its texts
 * to the value parsers, and its chained calls fill the limit, end and report slots in order.
 * typed() lines the steps up, resolves the open GOTOs and adds the End step; saved() and
 * reopened() pass the result through the file writer and reader. The default options depend on the
 * current system, so useSystem() belongs before the steps are built.
 */
#pragma once

#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/files/procedurefile.h"
#include "procedure_editor/core/values/valueparsers.h"
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "testing/support.h"

namespace editor {

// A step as its cells were filled in. A GOTO counts from 1; without one an end goes to the next step.
struct Typed : TStepInfo {
    // Not explicit, so that a bare StepKind can stand for a step in the list given to typed().
    Typed(StepKind type, ModeKind mode = ModeKind::None, const QString &value = {})
        : TStepInfo{.StepType = type, .StepMode = mode}
    {
        ParseModeValue(value, *this);
        if (!stepsWithoutOptions.contains(type))
            Options = StepOptions::fromText(isNextGeneration() ? u"4NNNN" : u"4NNN");
    }

    Typed &limit(LimitKind type, const QString &value)
    {
        Limits.at(m_limits).Limit = type;
        ParseLimitValue(value, *this, m_limits++);
        return *this;
    }

    // Type and operator are stored before the value is parsed, because they decide how it is read.
    // The slot is assigned as a whole, so asSafetyEnd() and onSignal() must follow this call. A
    // target of 0 is stored as -1, which typed() takes for noGoto.
    Typed &end(EndKind type, Oper oper, const QString &value, int target = 0)
    {
        Ends.at(m_ends) = {.EndType = type, .EndOp = oper, .EndGoto = target - 1};
        ParseEndValue(value, *this, m_ends++);
        return *this;
    }

    Typed &after(const QString &time, int target = 0)
    {
        return end(EndKind::StepTime, Oper::Equal, time, target);
    }

    Typed &report(ReportKind type, const QString &value = {})
    {
        Reports.at(m_reports).RptType = type;
        ParseReportValue(value, *this, m_reports++);
        return *this;
    }

    Typed &every(const QString &time) { return report(ReportKind::StepTime, time); }

    // These two mean the end that was entered last.
    Typed &asSafetyEnd() { return Ends.at(m_ends - 1).ChanSafetyEnds = true, *this; }
    Typed &onSignal(const QString &name) { return Ends.at(m_ends - 1).EndTypeStr = name, *this; }

    Typed &options(QStringView text) { return Options = StepOptions::fromText(text), *this; }

private:
    // The next free slot of each kind. The counters are copied with the step, so
    // resting().after("1::") fills the second end and keeps the first.
    int m_limits = 0, m_ends = 0, m_reports = 0;
};

inline Typed resting(const QString &time = "::5")
{
    return Typed(StepKind::Rest).after(time);
}

inline Typed charging(const QString &current = "1")
{
    return {StepKind::Charge, ModeKind::Current, current};
}

inline Typed discharging(const QString &current = "1")
{
    return {StepKind::Discharge, ModeKind::Current, current};
}

inline Typed calling(StepKind type, const QString &file)
{
    return {type, ModeKind::FileName, file};
}

inline Typed looping(StepKind type, const QString &count = "2", int target = 0)
{
    return Typed(type).end(EndKind::LoopCount, Oper::Equal, count, target);
}

// The steps, and an End step.
inline Procedure typed(const std::vector<Typed> &steps)
{
    Procedure procedure;
    for (int index = 0; const Typed &step : steps) {
        // The index is already raised when the ends are visited, so it is that of the following
        // step: an open end in the first step gets 1, shown as 002. In the last step it leads to
        // the End step placed below.
        for (EndSlot &end : (procedure.StepInfo[index++] = step).Ends) {
            if (end.EndType != EndKind::None && end.EndGoto == noGoto)
                end.EndGoto = index;
        }
    }
    EndAsLastStep(procedure.StepInfo);
    return procedure;
}

inline QByteArray saved(const Procedure &procedure)
{
    return test::must(writerFor(procedure, {}).content());
}

inline Procedure reopened(const Procedure &procedure)
{
    return test::must(formats::TReadProcFile::fromBytes(saved(procedure)).and_then(procedureFrom)).procedure;
}

// Fields not listed here fall back to their defaults, so a test has to set further ones after this
// call. The settings stay in force until the next one.
inline void useSystem(int type)
{
    systemSettings() = {.TrevikPath = "C:\\Trevik",
                        .SystemPath = "C:\\Trevik\\System\\Lab",
                        .ProcPath = "C:\\Trevik\\Procedur",
                        .FRAProcPath = "C:\\Trevik\\FRA",
                        .ChanContBrd = 2,
                        .SystemType = type};
}

} // namespace editor
