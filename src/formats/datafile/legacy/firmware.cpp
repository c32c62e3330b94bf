/*
 * Turns the compiled steps of a section back into the rows of a procedure. Each step passes
 * through decodeStep, which names it from a table by its type code and lets that entry decide how
 * much else is decoded: range, controlled value and limits, and end conditions. One Step object
 * serves the whole run, so the range ratio of an earlier step remains in force for a later one
 * that sets none. The kinds that use their fields differently are handled last and overwrite what
 * the general path wrote.
 */
#include "formats/datafile/legacy/firmware.h"

#include "formats/datafile/legacy/firmwareends.h"
#include "formats/datafile/modecodes.h"
#include "records/procedures/stepparam.h"

namespace formats {

using namespace firmware;
using records::StepParam;

namespace {

constexpr int advanceCycle = 3, endStep = 7;
constexpr quint16 setSmartBattery = 0x4253, getSmartBattery = 0x5253; // in ILim of an input/output step

// Charge and Discharge choose the side whose full scale and ratios apply, and both have range,
// value and ends decoded. EndsOnly leaves out range and value.
enum class Decoding { None, Charge, Discharge, EndsOnly };

struct StepKind {
    QStringView name;
    Decoding decoding = Decoding::None;
    QStringView synchronisedName = {};
};

// By type code.
constexpr StepKind stepKinds[] = {
    {u"  None  "},
    {u" Charge ", Decoding::Charge, u"Sync Chg"},
    {u"Dischrge", Decoding::Discharge, u"Sync Dis"},
    {u"AdvCycle"},
    {u"  Rest  ", Decoding::Discharge, u"SyncRest"},
    {u" Pause  "},
    {u"GSM DIS ", Decoding::Discharge},
    {u"  End   "},
    {u"Ext Chg ", Decoding::Charge},
    {u"Ext Dis ", Decoding::Discharge},
    {u"  Do 1  "},
    {u"  Do 2  "},
    {u"  Do 3  "},
    {u"  Do 4  "},
    {u" Loop 1 ", Decoding::EndsOnly},
    {u" Loop 2 ", Decoding::EndsOnly},
    {u" Loop 3 ", Decoding::EndsOnly},
    {u" Loop 4 ", Decoding::EndsOnly},
    {u"AuxMeas "},
    {u"Pls Chg ", Decoding::Charge},
    {u"Pls Dis ", Decoding::Discharge},
    {u"I/O Out "},
    {u"EnvChmbr", Decoding::Discharge},
    {u"Scan    ", Decoding::Charge},
    {u"RampDis ", Decoding::Discharge},
    {u"EndOnCyc"},
    {u"SubRout ", Decoding::EndsOnly},
    {u"AC Imp  ", Decoding::Discharge},
};
constexpr StepKind unknownKind{u"UNKNOWN "};

// By Control.
constexpr QStringView controlNames[] = {u"        ", u"Current ", u"Voltage ",
                                        u" Power  ", u" Resis  ", u"PulseCnt"};

// Must run before decodeParameters, which divides by step.factor, and before decodeEnds, which
// also looks at row.Range to find the start of the end conditions.
void decodeRange(Step &step, StepParam &row)
{
    const LegacySection &section = step.section;
    // The compiled step itself holds no range; its first end condition does.
    int range = rangeOfCode(section.endCondition(section.firstEndOf(step.compiled)).Range);
    if (range == 1 && section.BrdInfo.brdType == 0)
        range = 4;
    const double ratio = rangeRatio(step.charge ? section.ChData.chg : section.ChData.dis, range);
    // The factor becomes a divisor, so a ratio of zero, one out of bounds or one that is not a
    // number is replaced by 1.
    step.factor = std::abs(ratio) >= 1e-9 && std::abs(ratio) <= 1e8 ? ratio : 1;
    // A chamber step needs the factor for its ends, but its range and option fields stay zero.
    if (step.type == mode::chamber)
        return;
    const quint16 bits = step.compiled.SType;
    row.Range = bits & records::autoRangeBit ? 'A' : char('0' + range);
    row.Option1 = bits & records::keepsStepTimeBit ? 'Y' : 'N';
    row.Option2 = bits & records::keepsCountersBit ? 'Y' : 'N';
    row.Option3 = bits & records::countsDownBit ? 'Y' : 'N';
}

// The value of the quantity that the step controls, and those of the others as its limits.
void decodeParameters(const Step &step, StepParam &row)
{
    const LegacySection &section = step.section;
    const records::dlAlgParam in = step.compiled;
    const Control control = step.control();
    // The count is spread over two fields. VLim 0x0102 with PLim 0x03000000 gives 2 * 65536 + 256
    // + 3 = 131331. The return below then ends the work for this control, as it has no limits.
    if (control == PulseCountControl)
        put(row.Value, QString::number((in.VLim & 7) * 65536u + (in.VLim & 0xFF00) + (in.PLim >> 24)));
    if (control < CurrentControl || control > ResistanceControl)
        return;

    // The ratio divides the largest current: an Imax of 5 with a factor of 100 gives a full scale
    // of 0.05.
    const double fullScale = (step.charge ? section.ChData.chg : section.ChData.dis).Imax / step.factor;
    const bool external = step.type == mode::externalCharge && control == VoltageControl;
    const bool pulse = step.type == mode::pulseCharge || step.type == mode::pulseDischarge;
    const double power = in.PLim / longFullScale * section.Vspan * fullScale;
    // In the order in which limits are listed. `limits` tells whether a quantity that isn't
    // controlled appears as a limit: a voltage or current code of zero or all ones does not, nor
    // does a power at or above maxV times the full scale. One of the four is the controlled one
    // here, so at most three limits are written.
    const struct {
        Control control;
        double value;
        bool limits;
    } quantities[] = {
        {VoltageControl, external ? section.externalVoltageOf(in.VLim) : section.voltageOf(in.VLim),
         in.VLim != 0 && in.VLim != 0xFFFF},
        {CurrentControl, in.ILim / wordFullScale * fullScale,
         in.ILim != 0 && in.ILim != 0xFFFF && !(pulse && control == PowerControl)},
        {PowerControl, power,
         in.PLim != 0xFFFF'FFFF && (!pulse || control == ResistanceControl)
             && power < section.ChData.maxV * fullScale},
        {ResistanceControl, section.Vspan / (conductanceOf(in.RLim) * fullScale),
         in.RLim != 0 && in.RLim != 0xFFFF'FFFF && !pulse},
    };
    auto limit = row.Limit.begin();
    for (const auto &quantity : quantities) {
        if (quantity.control == control) {
            put(row.Value, currentText(quantity.value));
        } else if (quantity.limits) {
            put(limit->Mode, controlNames[quantity.control]);
            // A limit on current has the same text form as a controlled value; the other limits
            // are written with fixedText.
            put(limit->Value,
                quantity.control == CurrentControl ? currentText(quantity.value) : fixedText(quantity.value));
            ++limit;
        }
    }
}

void decodeInputOutput(const records::dlAlgParam &in, StepParam &row)
{
    if (in.ILim != setSmartBattery && in.ILim != getSmartBattery) {
        put(row.Value, digitalText(in.VLim));
        return;
    }
    put(row.SType, in.ILim == setSmartBattery ? u"Set SMB " : u"Get SMB ");
    put(row.Mode, u"Address ");
    // PLim 0x00160010 means address 22 and, for a set step, data 16.
    put(row.Value, QString::number(in.PLim >> 16));
    if (in.ILim == setSmartBattery) {
        put(row.Limit[0].Mode, u"Data    ");
        put(row.Limit[0].Value, QString::number(in.PLim & 0xFFFF));
    }
}

// Runs after the general decoding, because it replaces names, modes and values already put into
// the row.
void decodeSpecialKinds(const Step &step, StepParam &row)
{
    if (step.type == advanceCycle && step.control() == CurrentControl) {
        put(row.SType, u"EndOnCyc");
        put(row.Mode, controlNames[NoControl]);
    } else if (step.type == mode::externalCharge && step.section.hasExternalPowerControl()) {
        put(row.SType, u"EPC     ");
    } else if (step.type == mode::inputOutput) {
        decodeInputOutput(step.compiled, row);
    } else if (step.type == mode::hostStep) {
        put(row.Value, u"        ");
        put(row.Listing, u"Subroutine name cannot be extracted from data file");
    }
}

StepParam decodeStep(Step &step)
{
    const LegacySection &section = step.section;
    const StepKind &kind = step.type < std::ssize(stepKinds) ? stepKinds[step.type] : unknownKind;
    // The mark of a synchronised step is in its first end condition. It changes the name only for
    // kinds that have a second one.
    const bool synchronised = section.endCondition(section.firstEndOf(step.compiled)).extPos_loopCnt == 1;

    StepParam row{};
    put(row.SType, synchronised && !kind.synchronisedName.isEmpty() ? kind.synchronisedName : kind.name);
    if (step.control() < std::ssize(controlNames))
        put(row.Mode, controlNames[step.control()]);
    // Set anew for each step, unlike the factor, and before decodeRange, which picks the side by
    // it.
    step.charge = kind.decoding == Decoding::Charge;
    if (step.charge || kind.decoding == Decoding::Discharge) {
        decodeRange(step, row);
        decodeParameters(step, row);
    }
    if (kind.decoding != Decoding::None)
        decodeEnds(step, row);
    decodeSpecialKinds(step, row);
    return row;
}

} // namespace

std::vector<StepParam> DecodeFWProcedure(const LegacySection &section)
{
    const int SystemType = section.FileHeader.SystemType;
    std::vector<StepParam> rows(1);
    // Starting as an End step makes a table that opens with End yield row 0 alone.
    Step step{section, {}, endStep};
    for (const records::dlAlgParam &compiled : section.AlgList) {
        const int type = compiled.SType & 0xFF;
        // The first End after another kind of step still gets its row; the second one in
        // succession stops the loop.
        if (type == endStep && step.type == endStep) // the table is filled up with End steps
            break;
        step.compiled = compiled;
        step.type =
            type == mode::acImpedance2 && (SystemType == 1 || SystemType == 2) ? mode::acImpedance : type;
        rows.push_back(decodeStep(step));
    }
    return rows;
}

} // namespace formats
