#include "engine/start/waveform/block.h"

#include "engine/start/compiler/compiler.h"
#include "engine/start/waveform/levelstep.h"
#include "engine/start/waveform/waveformfile.h"
#include "platform/bytes.h"
#include "records/procedures/endkinds.h"
#include "records/status.h"

namespace engine::start {
namespace {

using namespace records;
using formats::letterOf;
using formats::LevelLine;

constexpr std::string_view fillerLine = "C\tI\t0.000000\t\t\t0.1\t\t\t\tT\t0.100000\t4";

class BlockCompiler
{
public:
    BlockCompiler(const CompileTarget &target, const BlockRequest &request)
        : m_target(target),
          m_request(request),
          m_block{.number = request.number, .nextOffset = request.offset}
    {
        for (RingLevel &level : m_block.levels)
            std::ranges::fill(platform::writableBytesOf(level.step), emptySlotByte);
    }

    WaveformBlock compile();

private:
    int position() const { return halfOf(m_request.number) * levelsPerBlock + m_block.count + 1; }
    u16 endPointer() const { return u16((position() - 1) * sizeof(LevelRecords)); }
    int nextStep() const;
    Refusable<void> addLevelsOfFile();
    tl::unexpected<Refusal> unreadable(const QString &sentence);
    Refusable<void> addLevel(const LevelLine &line, int next);
    void addFiller();
    void store(const CompiledStep &compiled, bool noRecord);
    void carryTime(double seconds);

    const CompileTarget &m_target;
    const BlockRequest &m_request;
    WaveformBlock m_block;
    double m_carriedTicks = 0;
};

WaveformBlock BlockCompiler::compile()
{
    if (const Refusable<void> added = addLevelsOfFile(); !added)
        m_block.refused = added.error();
    while (m_block.count < (m_block.AtEnd ? m_request.leastLevels : levelsPerBlock))
        addFiller();
    return m_block;
}

int BlockCompiler::nextStep() const
{
    if (m_request.endsAtMarker && position() % levelsPerBlock == 0)
        return position() == ringSize ? MarkerStep::AfterSecondHalf : MarkerStep::AfterFirstHalf;
    return position() % ringSize + 1;
}

Refusable<void> BlockCompiler::addLevelsOfFile()
{
    Result<LevelReader> reader = LevelReader::open(m_request.path, m_request.offset);
    if (!reader)
        return unreadable(reader.error());
    while (m_block.count < levelsPerBlock && !reader->atEnd()) {
        const Result<std::string_view> text = reader->next();
        if (!text)
            return unreadable(text.error());
        const LevelLine line = formats::splitLevelLine(*text);
        const bool isLast = reader->atEnd() && !(m_request.endsAtZeroAmps && letterOf(line.Type) == 'C');
        if (const Refusable<void> added = addLevel(line, isLast ? MarkerStep::Finished : nextStep()); !added)
            return added;
        m_block.nextOffset = reader->offset();
        m_block.AtEnd = isLast;
    }
    return {};
}

tl::unexpected<Refusal> BlockCompiler::unreadable(const QString &sentence)
{
    m_block.isUnreadable = true;
    return refusal(sentence);
}

Refusable<void> BlockCompiler::addLevel(const LevelLine &line, int next)
{
    const char report = letterOf(line.Report);
    return compileLevel(m_target, line, {position(), next, m_request.Option3}, endPointer())
        .map([&](const CompiledStep &level) {
            store(level, report == 'N' || report == 'Y');
            carryTime(formats::levelDuration(line.Duration));
        });
}

void BlockCompiler::addFiller()
{
    m_block.AtEnd = true;
    if (addLevel(formats::splitLevelLine(fillerLine), MarkerStep::Finished))
        return;
    // Not even that suits the channel: a rest of one tick, then.
    const dlERParam end{
        .SType = EndKind::StepTime, .Oper = Operator::Plus, .Value = 1, .SGoto = MarkerStep::Finished};
    store({{.SType = restKeepingCounters, .EndPtr = endPointer()}, platform::bytesOf(end).toByteArray()},
          false);
}

void BlockCompiler::store(const CompiledStep &compiled, bool noRecord)
{
    const auto levelRecords = platform::valueAt<LevelRecords>(compiled.ends);
    m_block.levels[m_block.count] = {.step = compiled.step,
                                     .range = currentRangeOf(levelRecords[0].Range),
                                     .duration = levelRecords[0].Value,
                                     .noRecord = noRecord};
    m_block.records[m_block.count++] = levelRecords;
}

// The board counts whole ticks. What is rounded off the last level belongs to the next, or a drive cycle
// would play too fast or too slowly.
void BlockCompiler::carryTime(double seconds)
{
    const int index = m_block.count - 1;
    const i64 rounded = m_block.records[index][0].Value;
    const double wanted = m_target.ticksIn(seconds * timeUnitsPerSecond) + m_carriedTicks;
    const i64 ticks = std::max<i64>(std::llrint(wanted), 1);
    m_carriedTicks = std::clamp(wanted - double(ticks), -0.5, 0.5);
    m_block.levels[index].duration = ticks;
    for (dlERParam &record : m_block.records[index]) {
        if (record.SType == EndKind::StepTime && record.Value == rounded)
            record.Value = ticks;
    }
}

} // namespace

WaveformBlock compileBlock(const CompileTarget &target, const BlockRequest &request)
{
    return BlockCompiler(target, request).compile();
}

} // namespace engine::start
