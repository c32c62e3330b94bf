/*
 * Settles which current range a step runs in and the factors that depend on its board. chooseRange
 * turns the range letter into a code, replaces automatic range by a fixed one where a plain
 * current step allows it, fits the code to the board and refuses a range that the board lacks.
 * rangeByte reads the resulting RangeCode, so it needs chooseRange to have run; readBoardTick
 * depends on neither.
 */
#include "engine/start/compiler/ranges.h"

namespace engine::start {
namespace {

using namespace records;

constexpr int twoRangeBoard = 2;
constexpr int boardWithoutRange3 = 6;
constexpr int boardWithoutRanges2And3 = 7;
constexpr double largestAutoRangeRatio = 50; // of a dual range board

bool hasOneRange(const TVBBrdTypeStruct &board)
{
    return board.brdType == 0 || board.brdType == 4;
}

bool hasRange(const TVBBrdTypeStruct &board, int range)
{
    // Ranges 1 and 4 pass for any board. Boards with one range aren't told apart here, so
    // chooseRange has to override the code for them.
    const bool outerOnly =
        board.SpecialRange == SpecialRange::Dual || board.brdType == boardWithoutRanges2And3;
    if (range == 2)
        return !outerOnly && board.SpecialRange != SpecialRange::Triple;
    if (range == 3)
        return !outerOnly && board.brdType != boardWithoutRange3;
    return true;
}

int requestedRange(char range)
{
    if (range >= '1' && range <= '4')
        return range - '0';
    return range == 'A' || range == 'a' ? autoRangeCode : fullRangeCode;
}

bool isPlainCurrentStep(const StepParam &step)
{
    const auto isUnused = [](const LimitParam &limit) {
        return LimitModeIndex(limit.Mode) == LimitMode::None;
    };
    return LimitModeIndex(step.Mode) == LimitMode::Current && std::ranges::all_of(step.Limit, isUnused);
}

Refusable<double> largestCurrent(const StepCompileContext &context)
{
    Refusable<double> largest = context.value(context.Step.Value);
    const auto consider = [&](const auto &condition) {
        if (largest && endKindOf(condition.SType) == EndKind::Current)
            largest =
                context.value(condition.Value).map([&](double value) { return std::max(value, *largest); });
    };
    std::ranges::for_each(context.Step.Ends, consider);
    std::ranges::for_each(context.Step.Report, consider);
    return largest;
}

int smallestRangeFor(const StepCompileContext &context, double current)
{
    for (int range = 1; range < fullRangeCode; ++range) {
        // The comparison is strict: with an Imax of 5 A and a ratio of 50, range 1 ends at 0.1 A,
        // so 0.08 A fits it and 0.1 A needs a larger range.
        const double fullScale = context.target.channel.dis.Imax / context.rangeRatio(range);
        if (hasRange(context.target.board, range) && current < fullScale)
            return range;
    }
    return fullRangeCode;
}

double stepRangeRatio(const StepCompileContext &context)
{
    if (context.AutoRange() || (context.target.board.brdType == twoRangeBoard && context.RangeCode != 1))
        return 1;
    return context.rangeRatio(context.RangeCode);
}

} // namespace

Refusable<void> chooseRange(StepCompileContext &context)
{
    const TVBBrdTypeStruct &board = context.target.board;
    context.RangeCode = requestedRange(context.Step.Range);
    // Without further limits, the largest current that the step names is known beforehand, so a
    // fixed range can be chosen that also covers its current ends and reports.
    if (context.AutoRange() && isPlainCurrentStep(context.Step)) {
        const Refusable<double> current = largestCurrent(context);
        if (!current)
            return tl::unexpected(current.error());
        context.RangeCode = smallestRangeFor(context, *current);
    }

    // A code scaled to a small range would drive a board that has none at many times the current.
    if (hasOneRange(board) && !context.AutoRange())
        context.RangeCode = fullRangeCode;
    // Must stand between the two overrides: a request for automatic range on a board with one
    // range gets its ratio of 1 here, and only then becomes full range.
    context.StepRangeRatio = stepRangeRatio(context);
    if (hasOneRange(board))
        context.RangeCode = fullRangeCode;

    const bool tooFarApart =
        board.SpecialRange == SpecialRange::Dual && context.rangeRatio(1) > largestAutoRangeRatio;
    if (context.AutoRange() ? tooFarApart : !hasRange(board, context.RangeCode))
        return refusal(CompileEvent::RangeNotOnBoard);
    return {};
}

Refusable<void> readBoardTick(StepCompileContext &context)
{
    constexpr QChar highSpeedSwitchingBrick = u'4';
    const TVBBrdTypeStruct &board = context.target.board;
    if (board.minorTic == 0)
        return refusal("The channel's board has no tick length. Please check the board configuration.");

    // Dividing by 8.0 keeps the fraction: activeChan 3 and minorTic 1250 give 4 / 8.0 * 1250 /
    // 1250 = 0.5.
    const int TickGroup = board.activeChan + 1;
    context.TickLength = float(TickGroup / 8.0 * board.minorTic / 1250);
    // SpecialDevice is read by board position; past its end mid yields an empty text, which
    // doesn't match.
    if (platform::fieldText(board.SpecialDevice).mid(context.target.ext.BrdPos, 1) == highSpeedSwitchingBrick)
        context.TickCorrection = float(context.TickLength * 0.0001);
    return {};
}

u8 rangeByte(const StepCompileContext &context)
{
    constexpr std::array<u8, rangeCount + 1> bytes = {0x00, 0x33, 0x22, 0x11, 0x00};
    if (context.target.board.brdType == twoRangeBoard && context.RangeCode != 1)
        return 0;
    return bytes.at(context.RangeCode);
}

} // namespace engine::start
