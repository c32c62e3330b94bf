/*
 * Turns the end rows of a step's procedure into the entries of ActiveEnd, which checkEndConditions
 * judges. For each row loadEndConditions makes one EndReader, whose read asks which task the PC
 * has with that end and branches on it. Each branch completes the same m_end with source,
 * threshold, window and code. A row gives no entry if the PC has nothing to judge, or if it is a
 * setting of a cell balance step, which goes to CellBalanceData instead.
 */
#include "engine/base/neighbours/devices.h"
#include "engine/base/state/shared.h"
#include "engine/exec/expressions/compiledtexts.h"
#include "engine/exec/supervision/ends.h"
#include "engine/exec/supervision/steptexts.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/link/vocabulary.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/compiler/steptext.h"
#include "engine/start/files/readback.h"
#include "engine/start/preparation/channeltarget.h"
#include "formats/datafile/modecodes.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/procedures/endkinds.h"

// An end that its board isn't given and that nobody reads here would never be met.
#pragma GCC diagnostic error "-Wswitch"

namespace engine::exec {
namespace {

namespace EndKind = records::EndKind;
namespace Operator = start::Operator;
using formats::ItemKind;
using link::isOneOf;
using start::PcTask;

constexpr double secondsPerMinute = 60;

enum EndCode : quint8 { EndedBySmbOrCan = 163, EndedByFormula = 164, EndedByDigitalInput = 165 };

// Gives 0 for a name that isn't in the table, an operator for which sampleUntilMet never reports
// an end as met.
int operatorNamed(const QString &name)
{
    constexpr std::pair<QStringView, int> operators[] = {
        {u"=", Operator::Equal},       {u">=", Operator::AtLeast},    {u"<=", Operator::AtMost},
        {u"+", Operator::Plus},        {u"-", Operator::Minus},       {u"<pk", Operator::BelowPeak},
        {u"+d1", Operator::RisingD1},  {u"-d1", Operator::FallingD1}, {u"+d2", Operator::RisingD2},
        {u"-d2", Operator::FallingD2}, {u">d1", Operator::AboveD1},   {u"<d1", Operator::BelowD1},
        {u">*", Operator::AtLeast},    {u"<*", Operator::AtMost}}; // times an earlier count
    const auto found = std::ranges::find(operators, name, &std::pair<QStringView, int>::first);
    return found == std::end(operators) ? 0 : found->second;
}

// What can't be rounded to an int becomes 0 instead of failing.
int wholeNumber(double value)
{
    return platform::roundTo<int>(value).value_or(0);
}

float hmsSeconds(const QString &text)
{
    return float(start::ParseHmsTime(text) / start::timeUnitsPerSecond);
}

// Makes one end row of the step into an entry, if the PC has to judge it.
class EndReader
{
public:
    EndReader(Pass &pass, std::size_t row)
        : m_pass(pass),
          m_row(pass.data.TestStep.Ends[row]),
          m_texts(pass.data.TestStepStr.Ends[row]),
          m_value(platform::trimmedText(m_row.Value)),
          m_end{.EndType = start::isCanEnd(m_row) ? EndKind::Can : start::endKindOf(m_row.SType),
                .EndOperator = operatorNamed(platform::trimmedText(m_row.Oper)),
                .GotoStep = wholeNumber(numberInField(platform::fieldText(m_row.Step), 0))}
    {}

    // Returns m_end by value after changing it, so a reader serves for one call and one row.
    std::optional<TActiveEnd> read()
    {
        const int oper = start::operatorOf(m_row);
        m_end.task = start::pcTaskOf(base::settings(), m_pass.data.TestStep, m_end.EndType, oper);
        switch (m_end.task) {
        case PcTask::CanSignal:
            return onCanSignal();
        case PcTask::BatteryTemperature:
            return withValueIn(0, EndedBySmbOrCan);
        case PcTask::BatteryRegister:
            return onSmbRegister();
        case PcTask::AuxInput:
            return onAuxInput();
        case PcTask::DigitalInputs:
            return onDigitalInputs();
        case PcTask::Formula:
            return onFormula();
        case PcTask::Reading:
            // Replaces the operator that the constructor looked up by name with the one just used
            // to choose the task.
            m_end.EndOperator = oper;
            return ordinary();
        case PcTask::Action:
            return {};
        case PcTask::None:
            break;
        }
        // Asked before the supervision below, because a StepTime row is a timeout here and must
        // not become an end as well.
        if (m_pass.data.ActiveStep.StepType == start::StepKind::CellBalance && takeBalanceSetting())
            return {};
        return isSupervised() ? ordinary() : std::nullopt;
    }

private:
    // The field behind the value is a window in minutes.
    TActiveEnd withValueIn(int field, int code)
    {
        // With field 0, a 2 in field 1 makes a window of 120 seconds.
        m_end.Value = float(numberInField(m_value, field));
        m_end.windowSeconds = float(numberInField(m_value, field + 1) * secondsPerMinute);
        m_end.EScode = quint8(code);
        return m_end;
    }

    TActiveEnd onCanSignal()
    {
        // The separate text has precedence; the row's own field serves only if that is empty.
        const QString fullName = platform::trim(m_texts.SType);
        m_end.source = neighbours::devices().FindCANDataReq(
            canPositionOf(m_pass.channel),
            fullName.isEmpty() ? platform::trimmedText(m_row.SType) : fullName);
        return withValueIn(0, EndedBySmbOrCan);
    }

    TActiveEnd onAuxInput()
    {
        m_end.source = auxInputOf(m_pass.channel, m_end.EndType, numberInField(m_value, 0));
        m_end.hasLostInput = hasLostInput();
        // Field 0 was the number of the input, so the threshold stands in field 1 and the window
        // in field 2.
        return withValueIn(1, formats::endcode::firstStepEnd + m_end.EndType);
    }

    // The start refuses what the channel lacks, but for the ends of a waveform: these may name an input that
    // only other channels have.
    bool hasLostInput() const
    {
        // The value() throws for a type without an auxiliary kind, so this is only for ends whose
        // task is AuxInput.
        const int channel = m_pass.channel, kind = start::auxKindOf(m_end.EndType).value();
        if (wholeNumber(numberInField(m_value, 0)) <= AuxAssignmentNrInput(channel, kind))
            return false;
        // In a waveform, a number beyond the assigned inputs counts as lost only if the channel
        // had more inputs at its start than it has now.
        return m_pass.data.ActiveStep.StepType != start::StepKind::Waveform
               || start::auxInputsAtStart(channel) > link::ChannelAuxCount(channel);
    }

    TActiveEnd onSmbRegister()
    {
        // smbRegister splits this into its two bytes: 278 is read as 1 and 22.
        m_end.source = quint16(wholeNumber(numberInField(m_value, 0)));
        // Other operators compare the whole word with a threshold; only Equal goes on to a bit
        // pattern for one byte.
        if (m_end.EndOperator != Operator::Equal)
            return withValueIn(1, EndedBySmbOrCan);
        m_end.comparesHighByte = m_value.section(u'/', 0, 0).endsWith(u'H', Qt::CaseInsensitive);
        // Without a slash indexOf gives -1, so the pattern is then the whole text.
        return withPattern(m_value.mid(m_value.indexOf(u'/') + 1), EndedBySmbOrCan);
    }

    TActiveEnd onDigitalInputs()
    {
        // Whatever the row says, a bit pattern is compared only under Equal.
        m_end.EndOperator = Operator::Equal;
        return withPattern(m_value, EndedByDigitalInput);
    }

    TActiveEnd withPattern(const QString &pattern, EndCode code)
    {
        const quint16 maskAndBits = link::ParseDigitalMask(pattern);
        // The mask is the high byte, the wanted bits the low one. 0x0F05 gives mask 0x0F and bits
        // 0x05, which an input byte of 0x35 meets, as its upper half is masked out.
        m_end.bits = quint8(maskAndBits);
        m_end.mask = quint8(maskAndBits >> 8);
        m_end.EScode = code;
        return m_end;
    }

    TActiveEnd onFormula()
    {
        if (const Result<formats::Expression> formula = compileExpression(m_texts.Value); !formula) {
            // The entry is still returned, but without a formula, and formulaEndsStep passes over
            // it. Its number is the size plus one because it has not been appended yet.
            reportUnreadableText(m_pass, StepEvent::EndFormulaUnreadable, m_texts.Value,
                                 int(m_pass.data.ActiveEnd.size()) + 1);
        } else if (!formula->text().isEmpty()) {
            m_end.EndFormula = *formula;
            // A formula that names the current has to wait, like a plain current end, until the
            // current is the step's own.
            m_end.goesByCurrent =
                std::ranges::count(formats::itemsIn(formula->text()), ItemKind::Current, &formats::Item::kind)
                > 0;
        }
        m_end.EndOperator = 0;
        m_end.EScode = EndedByFormula;
        return m_end;
    }

    // Returns true if the row was a setting and is used up, false if it is still to be treated as
    // an end.
    bool takeBalanceSetting()
    {
        TCellBalanceData &balance = m_pass.data.CellBalanceData;
        if (m_end.EndType == EndKind::StepTime)
            balance.TimeOut = hmsSeconds(m_value);
        else if (m_end.EndType == EndKind::SampleTime)
            balance.SampleTime = hmsSeconds(m_value);
        else if (m_end.EndType == EndKind::FinishTime)
            balance.FinishTime = hmsSeconds(m_value);
        else if (m_end.EndType == EndKind::Tolerance)
            balance.Tolerance = float(numberInField(m_value, 0));
        else
            return false;
        return true;
    }

    bool isElectrical() const
    {
        return isOneOf(m_end.EndType, EndKind::Current, EndKind::Voltage, EndKind::Power);
    }

    // Whether the PC judges an end that boards judge too. Those of system type 5 don't while they play a
    // waveform.
    bool isSupervised() const
    {
        const int system = base::settings().SystemType;
        return (system == 5 && m_pass.data.ActiveStep.StepType == start::StepKind::Waveform)
               || (system == 1 && !m_texts.SentToFW);
    }

    std::optional<TActiveEnd> ordinary()
    {
        const int type = m_end.EndType;
        // Relies on the order of the EndKind values: a kind placed between these two would count
        // as a counter.
        const bool isCounter = type >= EndKind::AmpHours && type <= EndKind::HalfCycleWattHours;
        // The boards of system type 1 judge none of these, those of type 5 do.
        const bool isLeftOut =
            base::settings().SystemType == 1
            && isOneOf(type, EndKind::TestTime, EndKind::CycleNumber, EndKind::Resistance,
                       EndKind::PreviousAmpHours, EndKind::PreviousWattHours, EndKind::LastHalfCycleAmpHours,
                       EndKind::LastHalfCycleWattHours, EndKind::HalfCycleTime);
        if (type != EndKind::StepTime && !isElectrical() && !isCounter && !isLeftOut)
            return {};
        // Fills in window and code. The threshold it sets is provisional and is replaced below,
        // since a plain number can be neither a time nor a C-rate.
        withValueIn(0, formats::endcode::firstStepEnd + type);
        m_end.goesByCurrent = isOneOf(type, EndKind::Current, EndKind::Power, EndKind::Resistance);
        // A window of 0 has passed at any later look, so samples are then not spaced out.
        if (!isElectrical() || !m_value.contains(u'/'))
            m_end.windowSeconds = 0;
        const bool isTime = isOneOf(type, EndKind::StepTime, EndKind::TestTime, EndKind::HalfCycleTime);
        m_end.Value = isTime ? hmsSeconds(m_value) : inRates(m_value);
        // A count may go from 9.9 to 10.1 and never be 10, and sampleUntilMet meets Equal only for
        // bit patterns.
        if (!isElectrical() && type != EndKind::Resistance) { // what only grows may skip a value
            if (m_end.EndOperator == Operator::Equal)
                m_end.EndOperator = Operator::AtLeast;
        } else if (type == EndKind::Current) {
            m_end.slowStartVLim = slowStartVoltage();
        }
        return m_end;
    }

    // The value as the compiler reads it: "0.8C" is a multiple of the C-rate.
    float inRates(const QString &text) const { return float(start::ParseRateValue(m_pass.channel, text)); }

    // On system type 1 a charge begins so slowly that its current would pass for the one that ends it.
    std::optional<float> slowStartVoltage() const
    {
        // The margin keeps the voltage mark just below the target: a range of 0 to 5 V gives 0.002
        // V, so a charge to 4.2 V has its mark at 4.198 V. Until the voltage has reached it,
        // countUntilConfirmed doesn't let the current end the step.
        constexpr double marginsInSpan = 2500;
        const THandleProcData &data = m_pass.data;
        // With a second limit set, no mark is derived, and the end is confirmed by counting alone.
        if (base::settings().SystemType != 1 || data.ActiveStep.StepType != start::StepKind::Charge
            || m_end.EndOperator != Operator::AtMost || !start::isBlank(data.TestStep.Limit[1].Mode))
            return {};
        const records::LimitParam &limit = data.TestStep.Limit[0];
        const std::pair modes{start::LimitMode(data.ActiveStep.Mode),
                              start::LimitMode(stepModeOf(limit.Mode))};
        const double margin = (m_pass.parameters.maxV - m_pass.parameters.minV) / marginsInSpan;
        // The voltage aimed at is the limit's value in a charge by current, and the step's own
        // value in a charge by voltage.
        if (modes == std::pair{start::LimitMode::Current, start::LimitMode::Voltage})
            return float(inRates(platform::fieldText(limit.Value)) - margin);
        if (modes == std::pair{start::LimitMode::Voltage, start::LimitMode::Current})
            return float(inRates(platform::fieldText(data.TestStep.Value)) - margin);
        return {};
    }

    // Members are initialised in this order, and m_end is built from m_row, so it has to stay
    // behind it.
    Pass &m_pass;
    const records::EndParam &m_row;
    const formats::EndParamStr &m_texts;
    const QString m_value;
    TActiveEnd m_end;
};

} // namespace

// Reading stops at the first row with a blank type, and rows behind it are ignored. Since some
// rows give no entry, a position in ActiveEnd is not a row number; the stored histories go by the
// position.
void loadEndConditions(Pass &pass)
{
    const auto &rows = pass.data.TestStep.Ends;
    pass.data.ActiveEnd.clear();
    for (std::size_t row = 0; row < rows.size() && !start::isBlank(rows[row].SType); ++row) {
        if (std::optional<TActiveEnd> end = EndReader(pass, row).read())
            pass.data.ActiveEnd.push_back(std::move(*end));
    }
}

// Where the result is kept as an entry's source, valueOf subtracts 1 from it before it reads the
// input.
int auxInputOf(int channel, int type, double number)
{
    return link::AuxKindOffset(channel, start::auxKindOf(type).value(), quint16(wholeNumber(number)));
}

} // namespace engine::exec
