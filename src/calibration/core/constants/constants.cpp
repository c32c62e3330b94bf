/*
 * Reads and stores the slopes and offsets that a calibration yields for a target, which is a
 * voltage, a current range or an external control of one channel. One table of member pointers
 * tells slopeOffsetOf and storeSlopeOffset which fields belong to a range, so both agree on them.
 * Storing first tests the pair, and a refused one is logged and reported as false, while a failure
 * means that a record couldn't be read or written. Voltage and current constants go into ChParms
 * and their date into ExtParams, which also holds everything external.
 */
#include "calibration/core/constants/constants.h"

#include "calibration/core/results/calactivity.h"
#include "metrology/calblock.h"
#include "platform/oneof.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/memberaccess.h"

#include <QDateTime>

namespace calibration {
namespace {

using records::CdParm;

// The output pointers stay null for the voltage, which has no output constants; whoever uses the
// table must test them first.
struct RangeFields {
    float CdParm::*slope, CdParm::*offset;
    float CdParm::*outputSlope = nullptr, CdParm::*outputOffset = nullptr;
};

// From the voltage to range 4.
constexpr std::array<RangeFields, fullRange + 1> fields{{
    {&CdParm::Vslope, &CdParm::Voffset},
    {&CdParm::Islope, &CdParm::Ioffset, &CdParm::IoutSlope1, &CdParm::IoutOffset1},
    {&CdParm::Islope1, &CdParm::Ioffset1, &CdParm::IoutSlope2, &CdParm::IoutOffset2},
    {&CdParm::Islope2, &CdParm::Ioffset2, &CdParm::IoutSlope3, &CdParm::IoutOffset3},
    {&CdParm::Islope3, &CdParm::Ioffset3, &CdParm::IoutSlope4, &CdParm::IoutOffset4},
}};

void enter(CdParm &side, int range, const SlopeOffset &constants, bool hasOutputs)
{
    // Index 0 is the voltage and 1 to 4 are the current ranges. The measuring fields run one
    // number behind the output fields: range 2 uses Islope1 but IoutSlope2. Any other range makes
    // at() throw.
    const RangeFields &to = fields.at(std::size_t(range));
    writeField(side, to.slope, float(constants.slope));
    writeField(side, to.offset, float(constants.offset));
    if (hasOutputs && to.outputSlope) {
        writeField(side, to.outputSlope, float(constants.outputSlope));
        writeField(side, to.outputOffset, float(constants.outputOffset));
    }
}

// The pair that the limits forbid, or that would reach the board as another one.
std::optional<SlopeOffset> rejectedPair(const Tester &tester, const Target &target,
                                        const SlopeOffset &constants)
{
    using enum metrology::Constant;
    const int systemType = tester.settings.SystemType;
    const auto boardHolds = [&](metrology::Constant kind, double value) {
        // Tested as a float because that is what gets stored, and rounding could carry a value
        // across a border.
        return metrology::boardCanHold(kind, float(value), systemType);
    };
    // The settings' limits don't apply to external controls; those only have to fit the board.
    const bool isAllowed = target.isExternal() || isWithinLimits(tester.settings.constantLimits, constants);
    const metrology::Constant slope = target.isExternal()  ? ExternalSlope
                                      : target.isVoltage() ? VoltageSlope
                                                           : CurrentSlope;
    if (!isAllowed || !boardHolds(slope, constants.slope) || !boardHolds(Offset, constants.offset))
        return constants;
    const auto outputOf = [](const SlopeOffset &each) {
        return SlopeOffset{each.outputSlope, each.outputOffset};
    };
    const SlopeOffset output = outputOf(constants);
    // Output constants count on system type 0 only, and only when they differ from the stored
    // ones. An unchanged output pair therefore can't block new measuring constants.
    const bool isNew = systemType == 0 && output != outputOf(slopeOffsetOf(tester, target));
    // Handed back as a plain slope and offset, so that the log shows the pair that was refused and
    // not the measuring one.
    if (isNew && !(boardHolds(OutputSlope, output.slope) && boardHolds(OutputOffset, output.offset)))
        return output;
    return std::nullopt;
}

QString dateText()
{
    // The C locale keeps the month names English, whatever language the computer is set to.
    return QLocale::c().toString(QDate::currentDate(), "d MMM yyyy");
}

Result<void> storeExternal(Tester &tester, const Target &target, const SlopeOffset &constants)
{
    // For an external target, charges doesn't mean a direction: true selects ECC and false ELC,
    // and slopeOffsetOf reads them by the same rule. Both share one date.
    return tester.ExtParams.change(target.channel, [&](records::ExtParam &ext) {
        (target.charges ? ext.eccslope : ext.ELCslope) = float(constants.slope);
        (target.charges ? ext.eccoffset : ext.ELCoffset) = float(constants.offset);
        platform::setField(ext.extdt, dateText());
    });
}

} // namespace

SlopeOffset slopeOffsetOf(const Tester &tester, const Target &target)
{
    if (target.isExternal()) {
        const records::ExtParam &ext = tester.ExtParams[target.channel];
        return target.charges ? SlopeOffset{ext.eccslope, ext.eccoffset}
                              : SlopeOffset{ext.ELCslope, ext.ELCoffset};
    }
    const records::ChParm &channel = tester.ChParms[target.channel];
    const CdParm &side = target.charges ? channel.chg : channel.dis;
    const RangeFields &from = fields.at(std::size_t(target.range));
    SlopeOffset constants{readField(side, from.slope), readField(side, from.offset)};
    // For the voltage the output constants keep the defaults of SlopeOffset.
    if (from.outputSlope) {
        constants.outputSlope = readField(side, from.outputSlope);
        constants.outputOffset = readField(side, from.outputOffset);
    }
    return constants;
}

bool isWithinLimits(const metrology::ConstantLimits &limits, const SlopeOffset &constants)
{
    return limits.allowsSlope(constants.slope) && limits.allowsOffset(constants.offset);
}

void decline(NewConstants &constants, const std::vector<Target> &targets)
{
    for (const Target &target : targets) {
        // Targets without new constants are passed over. The entry stays in the map and is only
        // marked.
        if (const auto found = constants.find(target); found != constants.end())
            found->second.isDeclined = true;
    }
}

Result<bool> storeSlopeOffset(Tester &tester, const Target &target, const SlopeOffset &constants)
{
    // False says that the pair was refused and the refusal logged. If logging itself fails, the
    // caller gets that failure instead.
    if (const auto rejected = rejectedPair(tester, target, constants))
        return logBadCalibration(tester, target, *rejected).map([] { return false; });
    if (target.isExternal())
        return storeExternal(tester, target, constants).map([] { return true; });
    // The date goes into ExtParams after the constants. Checking first keeps an unreadable file
    // from being noticed only when the constants are already changed.
    if (const auto readable = tester.ExtParams.checkReadable(); !readable)
        return failure(readable.error());
    // Boards with a single range measure all of them alike.
    const bool isSingle = target.range == fullRange
                          && !platform::isOneOf(tester.boardTypeOf(target.channel).brdType, 1, 3, 6, 7);
    // On this system the sense wires are measured alike in both directions, and as a charge only.
    const bool isForBoth = target.isVoltage() && tester.settings.SystemType == 7;
    return tester.ChParms
        .change(target.channel,
                [&](records::ChParm &channel) {
                    // The other direction is written only for the voltage on system type 7;
                    // everywhere else one pass is skipped.
                    for (const bool charges : {true, false}) {
                        if (charges != target.charges && !isForBoth)
                            continue;
                        CdParm &side = charges ? channel.chg : channel.dis;
                        // On a single-range board a target of range 4 fills ranges 1 to 4 with the
                        // same constants. Otherwise the loop runs once, for the target's own
                        // range.
                        for (int range = isSingle ? 1 : target.range; range <= target.range; ++range)
                            enter(side, range, constants, tester.settings.SystemType == 0);
                    }
                })
        .and_then([&] {
            // Runs only after the constants were stored. If it fails, they remain in ChParms with
            // the old date, and the caller gets the failure.
            return tester.ExtParams.change(target.channel, [&](records::ExtParam &ext) {
                platform::setField(target.isVoltage() ? ext.Vdt : ext.Idt, dateText());
            });
        })
        .map([] { return true; });
}

} // namespace calibration
