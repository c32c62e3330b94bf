/*
 * Writes the edited table back as steps, in the form that HighSpeedPulse asks for. storePulse
 * checks the high-speed limits and then lets a PulseWriter work on a copy of the procedure, which
 * is taken over only on success. The writer first brings the number of steps to what the form
 * needs: onlyStep shrinks a pulse to one step, makeRoom stretches or cuts it to a Do, its levels
 * and a Loop. Then the fields are filled. Refused texts do not stop the writing; the first one is
 * kept in m_refusal and returned at the end.
 */
#include "platform/texts/numbers.h"
#include "procedure_editor/core/steps/clearing.h"
#include "procedure_editor/core/values/numbertexts.h"
#include "procedure_editor/core/values/valueparsers.h"
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "procedure_editor/pulses/pulsesteps.h"

namespace editor {
namespace {

// Writes the steps of one pulse, and notes the first text that is refused.
class PulseWriter
{
public:
    // The extent is measured on the steps as they are before any change. The table and the
    // procedure are held by reference and must outlive the writer.
    PulseWriter(const PulseTable &table, Procedure &procedure, int ActiveStep)
        : m_table(table), m_procedure(procedure), m_extent(extentOfPulse(procedure.StepInfo, ActiveStep))
    {}

    Result<void> write()
    {
        if (m_table.HighSpeedPulse) {
            // Failures of structure, such as no room, return at once; a refused text only shows up
            // in m_refusal below.
            if (const Result<void> written = writeMultiLevel(); !written)
                return written;
        } else {
            writeTwoLevels(onlyStep());
        }
        return m_refusal;
    }

private:
    int first() const { return m_extent.StartingPulseStep; }

    // Old error marks go, because the step is about to be rewritten. The reference stands for a
    // position, so fetch it after steps have been inserted or deleted.
    TStepInfo &unmarkedStep(int index)
    {
        m_procedure.StepError[index] = {};
        return m_procedure.StepInfo[index];
    }

    // An empty text is for the syntax check to report.
    void require(bool accepted, const QString &text, const char *field)
    {
        // A result without failure tests true, so the last condition keeps the first refusal from
        // being replaced by later ones.
        if (!accepted && !text.trimmed().isEmpty() && m_refusal)
            m_refusal = failure(QString("\"%1\" is not a valid %2. Please correct it.").arg(text, field));
    }

    // One that was entered before the pulse itself.
    static void keepFormulaEnd(TStepInfo &step, int slot)
    {
        // The formula end moves one slot back, and the caller has to fill the freed slot right
        // away.
        if (step.Ends[slot].EndType == EndKind::Function)
            std::shift_right(step.Ends.begin() + slot, step.Ends.end(), 1);
    }

    void setTime(TStepInfo &step, int slot, EndKind kind, const PulseLevel &level, int next)
    {
        // An empty optional compares less than any number, so this refuses both a text that is no
        // number and a negative time.
        require(StrToFloatAny(level.time) >= 0.0, level.time, "Time");
        keepFormulaEnd(step, slot);
        // The end gets milliseconds whatever the unit shown: "2" in seconds is passed as 2000.
        step.Ends[slot] = pulse::timeEnd(kind, m_table.timeMs(level), next);
        // timeMs gives 0 for an empty text; clearing keeps that 0 from passing for an entered
        // time.
        if (level.time.isEmpty())
            step.Ends[slot].clearValue();
    }

    // The step's type must be set before this, because the comparison depends on it.
    void setVoltageEnd(TStepInfo &step, int slot, const QString &text, int next)
    {
        if (text.isEmpty()) {
            // removeEnd wants error marks to adjust, but those of this step were already cleared,
            // so a throwaway serves.
            TStepError unmarked;
            if (step.Ends[slot].EndType == EndKind::Voltage)
                removeEnd(step, unmarked, slot);
            return;
        }
        keepFormulaEnd(step, slot);
        step.Ends[slot] = {
            .EndType = EndKind::Voltage, .EndOp = pulse::voltageOper(step.StepType), .EndGoto = next};
        require(ParseEndValue(text, step, slot), text, "Voltage End");
    }

    void setCount(TStepInfo &step, int slot, ReportKind kind, const QString &text, const char *field)
    {
        // An action report in the slot is moved one back instead of being overwritten.
        if (pulse::actions.contains(step.Reports[slot].RptType))
            std::shift_right(step.Reports.begin() + slot, step.Reports.end(), 1);
        step.Reports[slot] = {.RptType = kind};
        require(ParseReportValue(text, step, slot), text, field);
    }

    // An empty text removes a count of this kind only; a report of another kind in the slot stays.
    void setCountIfAny(TStepInfo &step, int slot, ReportKind kind, const QString &text, const char *field)
    {
        if (!text.isEmpty())
            setCount(step, slot, kind, text, field);
        else if (step.Reports[slot].RptType == kind)
            step.Reports[slot] = {};
    }

    static void setOptions(TStepInfo &step, const PulseLevel &level)
    {
        // The table carries only the first four characters of the options, so this one is saved
        // around the replacement.
        const char showScopeTrace = step.Options.Option4;
        step.Options = StepOptions::fromText(level.options.isEmpty() ? defaultLevelOptions : level.options);
        step.Options.Option4 = showScopeTrace;
    }

    // A value "2" with the formula "F1" gives "2|F1", the form that loading splits again. A
    // formula of blanks counts as none.
    static QString withFormula(const PulseLevel &level)
    {
        return level.formula.trimmed().isEmpty() ? level.value : level.value + u'|' + level.formula;
    }

    TStepInfo &onlyStep()
    {
        // Each deletion moves the following steps up, so the same position is deleted every time.
        // With the Do at 3 and the Loop at 6, position 4 is deleted three times; a single step is
        // left alone.
        for (int index = first(); index < m_extent.EndingPulseStep; ++index)
            DeleteStepAt(first() + 1, m_procedure);
        TStepInfo &step = unmarkedStep(first());
        // A former Do or level is rebuilt from nothing but its note. A step that already was a
        // two-level pulse keeps the fields that are not written below.
        if (m_extent.levels() > 0 || step.MultiLevelPulseStep)
            step = {.StepType = m_table.PulseType, .StepNote = step.StepNote};
        return step;
    }

    void writeTwoLevels(TStepInfo &step)
    {
        const PulseLevel &high = m_table.levels[0], &low = m_table.levels[1];
        const pulse::Control &control = pulse::controls[size_t(m_table.pMode)];
        if (control.high == ModeKind::ResistanceHigh) {
            // and_then skips the check once a refusal is held, so the first one survives here too.
            for (const PulseLevel *level : {&high, &low})
                m_refusal = m_refusal.and_then([&] { return platform::checkIsClear(level->value, "ohms"); });
        }
        // Mode and limit kind come before the parsing, which is handed the step they belong to.
        step.StepMode = control.high;
        step.Limits[pulse::lowLevel].Limit = control.low;
        require(ParseModeValue(withFormula(high), step), withFormula(high), "Value");
        require(ParseLimitValue(withFormula(low), step, pulse::lowLevel), withFormula(low), "Value");

        const PulseTiming timing = m_table.timing();
        step.ManPulseMode = m_table.modeByHand != pulse::Mode::None;
        // A mode chosen by hand wins; otherwise it follows from the timing and from whether the
        // choice is GSM.
        const pulse::Mode mode =
            step.ManPulseMode ? m_table.modeByHand : GetPulseMode(timing, m_table.choice().isGsm);
        // These three hidden limits are what restoreBoardSpeed reads when the pulse is loaded
        // again. The tick is stored in microseconds, so 0.8 ms becomes 800.
        step.Limits[pulse::mode] = pulse::hiddenLimit(LimitKind::PulseMode, int(mode));
        step.Limits[pulse::minorTick] = pulse::hiddenLimit(LimitKind::MinorTick, int(timing.tickUs));
        step.Limits[pulse::boardSpeed] = pulse::hiddenLimit(LimitKind::BoardSpeed, m_table.choiceIndex);

        // The pulse is a single step by now, so first() + 1 is the step behind it.
        setTime(step, pulse::timeHigh, EndKind::TimeHigh, high, first() + 1);
        setTime(step, pulse::timeLow, EndKind::TimeLow, low, first() + 1);
        setVoltageEnd(step, pulse::voltageEnd, high.voltageEnd, first() + 1);
        setCountIfAny(step, pulse::duration, ReportKind::ReportsPerStep, m_table.stepDuration,
                      "Step Duration");
        setCountIfAny(step, pulse::interval, ReportKind::PulsesPerReport, m_table.reportInterval,
                      "Report Interval");
        setOptions(step, high);
    }

    // Steps are inserted in front of the pulse's last one, so that every GOTO to the step behind it follows
    // that.
    Result<void> makeRoom(int levels)
    {
        // A reference, so that the extent follows each insertion and deletion.
        int &last = m_extent.EndingPulseStep;
        // A single step becomes part of the new group and must not bring its old contents along.
        if (m_extent.levels() == 0)
            unmarkedStep(first()) = {};
        for (; last > first() + levels + 1; --last)
            DeleteStepAt(last - 1, m_procedure);
        // For a single step at 5 and three levels, `last` runs from 5 to 9: the Do at 5, the
        // levels at 6 to 8 and the Loop at 9.
        for (; last < first() + levels + 1; ++last) {
            m_procedure.StepInfo[last].StepType =
                StepKind::Loop1; // an empty step could be pushed out unnoticed
            if (const Result<void> inserted = InsertStepAt(last, m_procedure); !inserted)
                return inserted;
            // Inserting in front of the only step pushed it, with its id, to the next position;
            // the swap brings the id back to the front.
            if (last == first()) // whoever knows the pulse by its id means its first step
                m_procedure.StepIds.swapItemsAt(first(), first() + 1);
        }
        return {};
    }

    Result<void> writeMultiLevel()
    {
        const std::vector<PulseLevel> levels = m_table.filledLevels();
        if (levels.empty())
            return failure("Enter the value and the time of at least one level.");
        const Steps &steps = m_procedure.StepInfo;
        // An existing group keeps its nesting level; a new one takes the first that is free, with
        // 0 for none.
        const int nesting =
            m_extent.levels() > 0 ? LoopLevel(steps[first()].StepType) : FirstFreeDoLevel(first(), steps);
        if (nesting == 0)
            return failure(
                "A multi-level pulse needs a Do level of its own, but the steps before it use all four.");

        // Copied now, because makeRoom may clear the step that holds it.
        const QString note = steps[first()].StepNote;
        // The steps are written only if makeRoom succeeded. From first() on, the index advances by
        // one through the Do, the levels and the Loop.
        return makeRoom(int(levels.size())).map([&] {
            int index = first();
            unmarkedStep(index).StepType = DoStepForLevel(nesting);
            m_procedure.StepInfo[index].StepNote = note;
            for (const PulseLevel &level : levels)
                writeLevel(level, ++index);
            writeLoop(LoopStepForLevel(nesting), ++index);
        });
    }

    void writeLevel(const PulseLevel &level, int index)
    {
        TStepInfo &step = unmarkedStep(index);
        step.StepType = m_table.PulseType;
        step.StepMode = ModeKind::Current;
        step.MultiLevelPulseStep = true;
        require(ParseModeValue(level.value, step), level.value, "Value");
        setTime(step, pulse::timeHigh, EndKind::TimeHigh, level, index + 1);
        setVoltageEnd(step, pulse::levelVoltageEnd, level.voltageEnd, index + 1);
        // With an empty voltage text, an end of another kind may remain in this slot; it too has
        // to lead to the next step.
        if (EndSlot &voltage = step.Ends[pulse::levelVoltageEnd]; voltage.EndType != EndKind::None)
            voltage.leadTo(index + 1);
        setOptions(step, level);
    }

    void writeLoop(StepKind type, int index)
    {
        TStepInfo &step = unmarkedStep(index);
        // A pulse that ends on voltage, or has no duration, gets the count "0".
        const QString pulses =
            m_table.endsOnVoltage || m_table.stepDuration.isEmpty() ? "0" : m_table.stepDuration;
        step.StepType = type;
        step.Ends[0] = {.EndType = EndKind::LoopCount, .EndOp = Oper::Equal, .EndGoto = index + 1};
        require(ParseEndValue(pulses, step, 0), pulses, "Step Duration");
        // Written even for an empty interval, so that the Loop has its report slot in any case;
        // require() lets the empty text through.
        setCount(step, 0, ReportKind::LoopCount, m_table.reportInterval, "Report Interval");
    }

    const PulseTable &m_table;
    Procedure &m_procedure;
    PulseExtent m_extent;
    Result<void> m_refusal;
};

} // namespace

Result<void> storePulse(const PulseTable &table, Procedure &procedure, int ActiveStep)
{
    // The limits of a high-speed choice apply even when the pulse is stored in the two-level form.
    if (table.choice().isHighSpeed || table.HighSpeedPulse) {
        if (const Result<void> checked = table.CheckMLP(); !checked)
            return checked;
    }
    // Steps are deleted and inserted before all texts have been checked, so a late refusal would
    // otherwise leave the procedure half changed.
    Procedure changed = procedure;
    return PulseWriter(table, changed, ActiveStep).write().map([&] {
        // Steps and marks are written over the existing ones, and the ids go with them, since
        // insertions and deletions shift them. Other members of the procedure keep their present
        // values.
        std::ranges::move(changed.StepInfo, procedure.StepInfo.begin());
        std::ranges::copy(changed.StepError, procedure.StepError.begin());
        procedure.StepIds = changed.StepIds;
    });
}

} // namespace editor
