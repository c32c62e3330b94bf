/*
 * Turns a mode, set value and range given by hand into an endless step and puts it on the power
 * stage at once, with the set value in the one limit that the mode controls and the other limits
 * left open.
 */
#include "simulator/board/channel.h"

namespace simulator {
namespace {

constexpr quint8 dischargeFlag = 16;
constexpr quint16 fullCode = 0xFFFF;
constexpr quint32 noLimit = 0xFFFFFFFF;
constexpr quint8 range4 = 0; // as MRBstate has it

enum Control : quint8 {
    AtRest,
    ConstantOutput,
    ConstantCurrent,
    ConstantVoltage,
    ConstantPower,
    ConstantResistance,
    ExternalCharge,
    ExternalLoad,
};

StepKind kindOf(quint8 mode)
{
    switch (mode) {
    case AtRest:
        return StepKind::Rest;
    case ExternalCharge:
        return StepKind::ExternalCharge;
    case ExternalLoad:
        return StepKind::ExternalDischarge;
    default:
        return mode & dischargeFlag ? StepKind::Discharge : StepKind::Charge;
    }
}

} // namespace

// It takes over whatever the channel was doing, as a step without an end.
void Channel::maintain(quint8 mode, quint32 setValue, quint8 range)
{
    // The flag only gives the direction: 19 is 16 + 3, a discharge at constant voltage.
    const int control = mode & ~dischargeFlag;
    const bool isExternal = control > ConstantResistance;
    if (isExternal) {
        range = range4;
        // m_isMaintained must still hold its old value here, as it tells switching on from a later
        // call.
        if (setValue == 0)
            setValue = m_isMaintained ? externalCodes.second : externalCodes.first;
    }
    m_step = {.range = range};
    m_step.head.SType = quint16(kindOf(mode));
    m_step.head.ILim = control < ConstantVoltage || isExternal ? quint16(setValue) : fullCode;
    // direction() reads SType, so that is set first. An open voltage limit is full scale for a
    // charge but 0 for a discharge.
    m_step.head.VLim = control == ConstantVoltage ? quint16(setValue) : m_step.direction() > 0 ? fullCode : 0;
    m_step.head.PLim = control == ConstantPower ? setValue : noLimit;
    m_step.head.RLim = control == ConstantResistance ? setValue : noLimit;
    m_isMaintained = m_wasMaintained = true;
    m_isUnregulated = control == ConstantOutput;
    m_status.RF1 = quint8(m_step.kind());
    m_status.MRBstate = range;
    regulate();
}

} // namespace simulator
