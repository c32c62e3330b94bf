/*
 * Converts one step to the text row of a procedure file and back. Reading starts with the step
 * type, which decides whether a mode is read, how many limits count and whether the row goes to
 * the pulse code. Unknown codes become messages and don't stop the reading. Writing goes the same
 * way back and closes up the entries as it goes. endEntry also supplies the form in which safety
 * ends are copied and compared.
 */
#include "procedure_editor/core/files/steprows.h"

#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/files/pulserows.h"
#include "procedure_editor/core/values/valueparsers.h"
#include "procedure_editor/core/values/valuetexts.h"
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "procedure_editor/core/vocabulary/names.h"

using formats::StepParamStr;
using platform::trim;

namespace editor {
namespace {

constexpr char canSignalMark[] = "CAN";

// Bounds both reading and writing, so limit entries beyond this count are neither read into a step
// nor written from one.
int limitsInFile(StepKind type)
{
    if (type == StepKind::ZodeZaro)
        return 1;
    if (type == StepKind::Amlp)
        return 2;
    return fileSteps.contains(type) ? 0 : shownLimits;
}

StepOptions optionsOf(const StepParamStr &row, StepKind type)
{
    constexpr qsizetype withoutRange = 3; // as the first editors wrote them
    if (stepsWithoutOptions.contains(type))
        return {};
    StepOptions options{row.Range, row.Option1, row.Option2, row.Option3, row.Option4};
    // With only three options, each belongs one place further on: A, B, C in Range, Option1 and
    // Option2 become Option1, Option2 and Option3, and the range is set to '4'.
    if (options.text().size() == withoutRange)
        options = {'4', row.Range, row.Option1, row.Option2, row.Option4};
    // Characters up to the blank, the null character included, count as not set. The fourth option
    // is filled in only when the third one is set.
    if (isNextGeneration() && options.Option3 > ' ' && options.Option4 <= ' ')
        options.Option4 = 'N';
    return options;
}

// Reads a single row. It keeps references to the row and to the message list, so both must outlive
// it, and a second read() would add the messages again.
class RowReader
{
public:
    RowReader(const StepParamStr &row, int number, QStringList &unknownCodes)
        : m_row(row), m_number(number), m_unknownCodes(unknownCodes)
    {}

    TStepInfo read()
    {
        // The code for an empty step is expected, so it leaves the type at None without a message.
        if (trim(m_row.SType) != trim(QString(emptyStepCode)))
            m_step.StepType = known(StepTypeFromCode, m_row.SType, "step type");
        // Steps that run a file have a fixed mode, so whatever stands in the mode field is neither
        // used nor reported.
        m_step.StepMode = fileSteps.contains(m_step.StepType) ? ModeKind::FileName
                                                              : known(ModeFromCode, m_row.Mode, "mode");
        ParseModeValue(m_row.Value, m_step);
        m_step.Options = optionsOf(m_row, m_step.StepType);
        m_step.StepNote = trim(m_row.Listing);
        if (pulseSteps.contains(m_step.StepType)) {
            for (const QString &code : readPulse(m_row, m_step, m_number))
                addUnknown(QString("\"%1\" in a pulse").arg(code));
            // The ends and reports of a pulse row hold times and settings, which the loops below
            // would take for ordinary conditions.
            return m_step;
        }
        for (int slot = 0; slot < limitsInFile(m_step.StepType); ++slot)
            readLimit(slot);
        for (int slot = 0; slot < shownEnds; ++slot)
            readEnd(slot);
        for (int slot = 0; slot < reportSlots; ++slot)
            readReport(slot);
        return m_step;
    }

private:
    void addUnknown(const QString &what)
    {
        m_unknownCodes.append(QString("Step %1: %2").arg(m_number).arg(what));
    }

    // Blank text gives None silently; other text that gives None is reported as well. The step is
    // read on in both cases.
    template<typename Code>
    Code known(Code (*fromCode)(QStringView), const QString &text, const QString &field)
    {
        const Code code = fromCode(text);
        if (code == Code::None && !trim(text).isEmpty())
            addUnknown(QString("%1 \"%2\"").arg(field, trim(text)));
        return code;
    }

    void readLimit(int slot)
    {
        const formats::LimitParamStr &entry = m_row.Limit[slot];
        // The reader has dropped the name of a limit that it doesn't know.
        if (trim(entry.Mode).isEmpty() && !trim(entry.Value).isEmpty())
            addUnknown(QString("the limit with the value \"%1\"").arg(trim(entry.Value)));
        m_step.Limits[slot].Limit = known(LimitFromCode, entry.Mode, "limit");
        ParseLimitValue(entry.Value, m_step, slot);
    }

    void readEnd(int slot)
    {
        const formats::EndParamStr &entry = m_row.Ends[slot];
        EndSlot &end = m_step.Ends[slot];
        // The mark is tested before the type, because a CAN end has the name of its signal in the
        // type field, and that is no code to look up.
        if (entry.aiId == canSignalMark || entry.aiId == u"1") { // as binary files say it
            end.EndType = EndKind::Can;
            end.EndTypeStr = trim(entry.SType);
        } else if (!trim(entry.SType).isEmpty()) {
            end.EndType = known(EndTypeFromCode, entry.SType, "end type");
        } else {
            // An entry without mark and type leaves its slot empty. The next entry still goes into
            // the slot of its own number.
            return;
        }
        end.EndOp = known(EndOperFromCode, entry.Oper, "operator");
        ParseEndValue(entry.Value, m_step, slot);
        readGoto(entry, end, m_number);
        // In steps other than the first, a flag in the file is ignored.
        end.ChanSafetyEnds = m_number == 1 && entry.ChanSafetyEnd;
    }

    void readReport(int slot)
    {
        const formats::ReportParamStr &entry = m_row.Report[slot];
        if (trim(entry.SType).isEmpty())
            return;
        m_step.Reports[slot].RptType = known(ReportFromCode, entry.SType, "report type");
        // For types without a value, anything in the value field is passed over.
        if (!reportsWithoutValue.contains(m_step.Reports[slot].RptType))
            ParseReportValue(entry.Value, m_step, slot);
    }

    const StepParamStr &m_row;
    int m_number;
    QStringList &m_unknownCodes;
    TStepInfo m_step;
};

void writeConditions(const TStepInfo &step, StepParamStr &row)
{
    auto limit = row.Limit.begin();
    for (int slot = 0; slot < limitsInFile(step.StepType); ++slot) {
        // The target moves on only when something is written: limits in slots 0 and 2 of the step
        // land in entries 0 and 1 of the row.
        if (const QString code = LimitToCode(step.Limits[slot].Limit); !trim(code).isEmpty())
            *limit++ = {code, LimitValueText(step, slot, TextFor::File)};
    }
    auto end = row.Ends.begin();
    // A step can have more end slots than the row has entries, so both bounds are checked.
    for (int slot = 0; slot < endSlots && end != row.Ends.end(); ++slot) {
        if (step.Ends[slot].EndType == EndKind::None)
            continue;
        // The writer would stop at an entry that has neither type nor value, unless it awaits its CAN signal.
        if (const auto entry = endEntry(step, slot); !trim(entry.SType + entry.Value + entry.aiId).isEmpty())
            *end++ = entry;
    }
    auto report = row.Report.begin();
    for (int slot = 0; slot < reportSlots; ++slot) {
        if (const QString code = ReportToCode(step.Reports[slot].RptType); !trim(code).isEmpty())
            *report++ = {code, ReportValueFileText(step, slot)};
    }
}

} // namespace

TStepInfo stepFromRow(const StepParamStr &row, int number, QStringList &unknownCodes)
{
    return RowReader(row, number, unknownCodes).read();
}

StepParamStr rowFromStep(const TStepInfo &step)
{
    StepParamStr row;
    row.SType = step.StepType == StepKind::None ? emptyStepCode : StepTypeToCode(step.StepType);
    // The high level of a current pulse goes out under the plain name, which readPulse maps back
    // through its table. For IoOut the mode field stays empty.
    if (step.StepType != StepKind::IoOut)
        row.Mode = step.StepMode == ModeKind::CurrentHigh ? "Current" : ModeToCode(step.StepMode);
    row.Value = ModeValueText(step, TextFor::File);
    if (pulseSteps.contains(step.StepType))
        writePulse(step, row);
    else
        writeConditions(step, row);
    // The same set makes optionsOf return defaults, so these steps neither read nor write options.
    if (!stepsWithoutOptions.contains(step.StepType)) {
        row.Range = step.Options.StepRange;
        row.Option1 = step.Options.Option1;
        row.Option2 = step.Options.Option2;
        row.Option3 = step.Options.Option3;
        row.Option4 = step.Options.Option4;
    }
    row.Listing = trim(step.StepNote);
    return row;
}

formats::EndParamStr endEntry(const TStepInfo &step, int slot)
{
    const EndSlot &end = step.Ends[slot];
    // A CAN end puts its signal's name in the type field and the mark in aiId, by which readEnd
    // recognises it.
    const bool onSignal = end.EndType == EndKind::Can;
    return {.SType = onSignal ? trim(end.EndTypeStr) : EndTypeToCode(end.EndType),
            .Oper = EndOperToCode(end.EndOp),
            .Value = EndValueFileText(step, slot),
            .Step = GotoFileText(step, slot),
            .aiId = onSignal ? canSignalMark : "",
            .ChanSafetyEnd = end.ChanSafetyEnds};
}

void readGoto(const formats::EndParamStr &entry, EndSlot &end, int number)
{
    // The file counts steps from 1 and the editor from 0, so "5" becomes index 4. Blank, negative
    // or other text leads to the next step, since `number` is this step's position from 1 and thus
    // the index of the one after: in step 3 it gives index 3. Text that isn't blank is kept in
    // ErrGoto.
    const std::optional<int> target = platform::parseInt(trim(entry.Step));
    const bool isNumber = target >= 0;
    end.EndGoto = isNumber ? *target - 1 : number;
    end.ErrGoto = isNumber ? QString() : trim(entry.Step);
}

} // namespace editor
