/*
 * Converts smart-battery ends and refresh steps to and from their dialog form. A refresh step
 * keeps each parameter in an end of its own kind, at the slot that refreshEnds gives it. Most
 * reading goes through parameter(), which yields nothing for a slot with other contents, so the
 * defaults of SmbRefresh stay in force. Writing goes through storeParameter, which replaces the
 * slot and leads it to the next step.
 */
#include "procedure_editor/editing/special/smbsteps.h"

#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "procedure_editor/core/values/fittednumbers.h"
#include "procedure_editor/core/values/numbertexts.h"
#include "procedure_editor/core/values/valueparsers.h"
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "procedure_editor/editing/special/cellbalance.h"

namespace editor {
namespace {

using enum EndKind;

constexpr ValueMarker highByteMarker = u'H', lowByteMarker = u'L';

// Each parameter has its slot.
constexpr std::array refreshEnds = {StepTime,      InitAddress,     InitValue,      Validate,
                                    InitI2cOption, PeriodicAddress, PeriodicValues, PeriodicI2cOption,
                                    Period,        FirstSend};

// Takes only the types listed in refreshEnds. Any other would give 10, one past the last
// parameter's slot.
int slotOf(EndKind type)
{
    return int(std::ranges::find(refreshEnds, type) - refreshEnds.begin());
}

// Null unless the slot holds this very type with "=". The pointer leads into the step, so it must
// not outlive it.
const TValue *parameter(const TStepInfo &step, EndKind type)
{
    const EndSlot &end = step.Ends[slotOf(type)];
    return end.EndType == type && end.EndOp == Oper::Equal ? &end.EndValue : nullptr;
}

// Anything but "FALSE" counts as ticked, an empty text included; case and outer blanks don't
// matter.
bool isTicked(const QString &flag)
{
    return platform::trim(flag).toUpper() != u"FALSE";
}

QString flagText(bool ticked)
{
    return ticked ? "TRUE" : "FALSE";
}

QString addressText(SmbAddress address)
{
    // The register loses its first two characters, so that both bytes read as one number behind a
    // single prefix.
    return hexByteText(address.device) + hexByteText(address.reg).sliced(2);
}

SmbRefresh::Message messageOf(const TStepInfo &step, EndKind address, EndKind bytes, EndKind option)
{
    SmbRefresh::Message message;
    if (const TValue *value = parameter(step, address))
        message.address =
            SmbAddress::fromWord(platform::parseInt(value->StringValue).value_or(SmbAddress().word()));
    if (const TValue *value = parameter(step, bytes))
        message.bytes = value->StringValue;
    if (const TValue *value = parameter(step, option))
        message.i2cOption = isTicked(value->StringValue);
    return message;
}

} // namespace

SmbEnd SmbEnd::of(const EndSlot &end)
{
    // A stored word of 0 means that no address is set, which the dialog form marks by noAddress in
    // the register.
    return {.address = end.EndAuxSMB ? SmbAddress::fromWord(end.EndAuxSMB) : SmbAddress{.reg = noAddress},
            .isPattern = end.EndOp == Oper::Equal,
            .number = end.EndValue.BitValue,
            .pattern = BitsToText(end.EndValue.BitValue, end.EndValue.BitMask, portBits),
            .lowByte = end.EndParam == lowByteMarker};
}

void SmbEnd::storeIn(EndSlot &end) const
{
    // A pattern that can't be read is stored as an empty one. A plain number is cut to 16 bits:
    // 65537 becomes 1.
    const BitPattern bits =
        isPattern ? TextToBits(pattern, portBits).value_or(BitPattern()) : BitPattern{quint16(number)};
    end.EndValue = {.BitValue = bits.Value, .BitMask = bits.Mask};
    // Which byte is meant is kept for patterns only; after a plain number, reading gives lowByte
    // as false.
    end.EndParam = !isPattern ? plainValue : lowByte ? lowByteMarker : highByteMarker;
    end.EndDtime = 0;
    end.EndAuxSMB = address.word();
    end.ErrEndValue.clear();
}

SmbRefresh SmbRefresh::of(const TStepInfo &step)
{
    SmbRefresh refresh{.deactivate = step.StepMode == ModeKind::Deactivate,
                       .initial = messageOf(step, InitAddress, InitValue, InitI2cOption),
                       .periodic = messageOf(step, PeriodicAddress, PeriodicValues, PeriodicI2cOption)};
    if (const TValue *flags = parameter(step, Validate)) {
        refresh.validate = isTicked(flags->StringValue.section(u'/', 0, 0));
        // "TRUE/FALSE" validates and minds the last byte. "TRUE" alone has an empty second part,
        // which counts as ticked, and without validation the last byte is ignored whatever the
        // text says.
        refresh.ignoreLastByte = !refresh.validate || isTicked(flags->StringValue.section(u'/', 1));
    }
    if (const TValue *value = parameter(step, Period))
        refresh.period = platform::roundTo<int>(value->Value).value_or(refresh.period);
    if (const TValue *value = parameter(step, FirstSend))
        refresh.firstSend = platform::roundTo<int>(value->Value).value_or(refresh.firstSend);
    // StepTime has slot 0. A time of 0 keeps the default of 10 seconds, and likewise 1 second for
    // the report below.
    if (const float seconds = step.Ends[0].EndValue.Value; seconds != 0)
        refresh.duration = SecondsToTimeText(seconds);
    if (const float seconds = step.Reports[0].RptValue.Value; seconds != 0)
        refresh.reportInterval = SecondsToTimeText(seconds);
    return refresh;
}

void SmbRefresh::storeIn(TStepInfo &step, int index) const
{
    step.StepMode = deactivate ? ModeKind::Deactivate : ModeKind::Activate;
    ParseModeValue(u"0", step);
    step.Reports[0].RptType = ReportKind::StepTime;
    ParseReportValue(reportInterval, step, 0);

    // Slot and type both come from the one kind, so what is written here is found again by
    // parameter().
    const auto store = [&](EndKind type, const QString &text) {
        storeParameter(step, index, slotOf(type), type, text);
    };
    store(StepTime, duration);
    store(InitAddress, addressText(initial.address));
    store(InitValue, initial.bytes);
    store(Validate, flagText(validate) + u'/' + flagText(ignoreLastByte));
    store(InitI2cOption, flagText(initial.i2cOption));
    store(PeriodicAddress, addressText(periodic.address));
    store(PeriodicValues, periodic.bytes);
    store(PeriodicI2cOption, flagText(periodic.i2cOption));
    store(Period, QString::number(period));
    store(FirstSend, QString::number(firstSend));
}

} // namespace editor
