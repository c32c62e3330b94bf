/*
 * Draws a curve whose records may belong to the levels of pulses, as one line or split by level.
 * take computes the values of a batch, keeps them all for allValues and hands them to takeRecord
 * one by one. That sends a shown record to addToTwo, addToLevel or addToOne, depending on the
 * pulses seen so far and the user's options. What spans records, such as a run of levels, is kept
 * in members, so the records must come in order. series returns the main line first and then the
 * other lines that have points.
 */
#include "datamgmt/timechart/reading/pulselines.h"

#include "formats/datafile/modecodes.h"

#include <QRegularExpression>

namespace datamgmt {
namespace {

// Also the size of the arrays by level: a level other than 0 must lie between 1 and this, and
// level - 1 is its index.
constexpr int mostLevels = 16;

// "5, 6, 7": the steps that are the levels 1, 2 and 3.
std::map<int, int> levelsOf(const QString &list)
{
    static const QRegularExpression digits("[0-9]+");
    std::map<int, int> levels;
    int level = 0;
    // Whatever isn't a digit separates, so "5-7" means the steps 5 and 7 without 6. A step named
    // twice keeps its later place: in "5, 6, 5" step 5 is level 3.
    for (const QRegularExpressionMatch &match : digits.globalMatch(list)) {
        if (++level > mostLevels)
            break;
        levels[match.captured().toInt()] = level;
    }
    return levels;
}

class PulseLine : public CurveLine
{
public:
    PulseLine(const LineOptions &options, const RecordOptions &records, ValuesOf valuesOf)
        : m_options(options),
          m_quantity(records.quantity),
          m_layout(records.layout),
          m_XScale(records.XScale),
          m_levelOfStep(levelsOf(options.levels.ManStr)),
          m_valuesOf(std::move(valuesOf)),
          m_all(records.quantity)
    {}

    // Only this holds a value for every record. The drawn lines share the records among them and
    // grow as they need.
    void reserve(size_t count) override { m_all.reserve(count); }

    void take(std::span<const PlacedRecord> records) override
    {
        m_values.resize(records.size());
        m_valuesOf(records, m_values.data());
        m_all.take(records, m_values.data());
        for (size_t i = 0; i < records.size(); ++i)
            takeRecord(records[i], m_values[i]);
    }

    std::vector<Series> series(const CommonPoints &, const CurveScale &scale) override
    {
        std::vector<Series> all{m_main.soFar(scale)};
        const auto add = [&](PlacedPoints &points) {
            if (points.x.size() == 0)
                return;
            all.push_back(points.soFar(scale));
            // The parts belong to one curve, so only the main line has an entry in the legend.
            all.back().inLegend = false;
        };
        add(m_first);
        std::ranges::for_each(m_levels, add);
        return all;
    }

    ValuesPtr allValues(const CurveScale &scale) override { return m_all.soFar(scale); }

private:
    bool isSplit() const { return m_options.levels.Option != ConnectAllPoints; }
    // 0 means that the record belongs to no level. With a list only the list counts, and the level
    // stored with the step is ignored.
    int levelOf(const PlacedRecord &at) const
    {
        if (m_options.levels.Option != splitByList)
            return at.step->pulseLevel;
        const auto level = m_levelOfStep.find(at.record->StepNum);
        return level == m_levelOfStep.end() ? 0 : level->second;
    }

    void takeRecord(const PlacedRecord &at, double Y)
    {
        using namespace formats;
        const int EndCode = at.record->EndCode, level = levelOf(at);
        const bool endsStep = EndCode >= endcode::firstStepEnd;
        // Once set it stays, so the records between such pulses go to both lines as well.
        m_hasTwoLevels =
            m_hasTwoLevels || EndCode == endcode::pulseFirstLevel || EndCode == endcode::pulseSecondLevel;
        // The record before had no level. If this one has, a new run begins with it.
        if (!m_isInRun) {
            m_begun = {};
            m_isFirst = m_isFirst || level > 0;
        }

        // An undivided curve over cycles shows the last value of each cycle, which is known only
        // when the next one begins.
        const bool byCycle = !m_hasTwoLevels && !isSplit() && m_quantity == TimeXQuantity::Cycle;
        if (byCycle && at.followsCycle)
            m_main.add(at.lastX, m_lastY, at.lastRecNum);
        // This follows the point of the finished cycle and precedes that of this record, so that
        // the gap falls between them.
        if (at.isLeftOut ? at.beginsGap : at.startsLine)
            breakLines(at);
        if (!at.isLeftOut) {
            if (m_hasTwoLevels)
                addToTwo(at, Y);
            else if (isSplit() && level > 0)
                addToLevel(at, Y, level, endsStep);
            else if (!byCycle)
                addToOne(at, Y, isSplit() ? 0 : level);
            else if (m_options.type == TimeCurve::I)
                m_main.add(at.X, Y, at.record->RecNum);
        }

        // The run's first point has been drawn. With LastDPonly that happens only at the end of a
        // step, so the mark must last until then.
        if (!m_options.levels.LastDPonly || endsStep)
            m_isFirst = false;
        m_isInRun = level > 0;
        if (m_isInRun)
            m_begun[size_t(level - 1)] = true;
        // Kept for records left out too, since a cycle may end with one.
        m_lastY = Y;
    }

    void breakLines(const PlacedRecord &at)
    {
        // Each level has to open with a gap again after a break.
        m_begun = {};
        m_main.addGap(at.X, at.record->RecNum);
        if (m_hasTwoLevels)
            m_first.addGap(at.X, at.record->RecNum);
    }

    // The end of a first level goes to m_first, that of a second to m_main, and any other record
    // to both. A level that PulseHiLoPlot hides leaves a gap in its line instead of a point.
    void addToTwo(const PlacedRecord &at, double Y)
    {
        enum { HighAndLow, HighOnly, LowOnly };
        using namespace formats;
        const quint32 RecNum = at.record->RecNum;
        const int EndCode = at.record->EndCode;
        const auto add = [&](PlacedPoints &line, bool isShown) {
            if (isShown)
                line.add(at.X, Y, RecNum);
            else
                line.addGap(at.X, RecNum);
        };
        if (EndCode != endcode::pulseFirstLevel)
            add(m_main, EndCode != endcode::pulseSecondLevel || m_options.PulseHiLoPlot != HighOnly);
        if (EndCode != endcode::pulseSecondLevel)
            add(m_first, EndCode != endcode::pulseFirstLevel || m_options.PulseHiLoPlot != LowOnly);
    }

    // The main line goes on from level to level, through their ends.
    void addToLevel(const PlacedRecord &at, double Y, int level, bool endsStep)
    {
        const quint32 RecNum = at.record->RecNum;
        PlacedPoints &line = m_levels[size_t(level - 1)];
        // Separates this run from the same level's points in the run before.
        if (!m_begun[size_t(level - 1)])
            line.addGap(at.X, RecNum);
        // The main line takes the first drawn record of a run and the end of each step; the other
        // drawn records put a gap there.
        if (!m_options.levels.LastDPonly || endsStep) {
            if (m_isFirst)
                m_main.add(at.X, Y, RecNum);
            else
                m_main.addGap(at.X, RecNum);
            line.add(at.X, Y, RecNum);
        }
        if (endsStep)
            m_main.add(at.X, Y, RecNum);
    }

    // A current changes at once where a level begins.
    void addToOne(const PlacedRecord &at, double Y, int level)
    {
        const quint32 RecNum = at.record->RecNum;
        if (m_options.type == TimeCurve::I && level > 0) {
            const bool hasTime =
                m_quantity == TimeXQuantity::Time && m_layout != CycleLayout::IndividualFrom0;
            // Goes back by the time spent in the level: at X = 10, a levelTime of 30 and an XScale
            // of 60 give 9.5.
            const double begin = hasTime ? at.X - at.step->levelTime / m_XScale : at.X;
            // This extra point with the new value makes the current rise upright. A later level
            // begins where the record before it lies, while the first one, or one that starts a
            // line, has no such neighbour and uses its own time.
            m_main.add(level == 1 || at.startsLine ? begin : at.lastX, Y, RecNum);
        }
        m_main.add(at.X, Y, RecNum);
    }

    const LineOptions m_options;
    const TimeXQuantity m_quantity;
    const CycleLayout m_layout;
    const double m_XScale;
    const std::map<int, int> m_levelOfStep; // by the user's list
    const ValuesOf m_valuesOf;
    std::vector<double> m_values;
    CommonValues m_all;

    PlacedPoints m_main, m_first;
    std::array<PlacedPoints, mostLevels> m_levels;
    bool m_hasTwoLevels = false; // since the first record of such a pulse
    // Of the levels that follow each other.
    bool m_isInRun = false, m_isFirst = false;
    // By level - 1: whether the level has had a record in this run.
    std::array<bool, mostLevels> m_begun{};
    double m_lastY = 0;
};

} // namespace

// valuesOf must not be null, since take calls it without a test.
std::unique_ptr<CurveLine> makePulseLine(const LineOptions &options, const RecordOptions &records,
                                         ValuesOf valuesOf)
{
    return std::make_unique<PulseLine>(options, records, std::move(valuesOf));
}

} // namespace datamgmt
