/*
 * Computes the statistics of the cells' capacities and voltages and excludes cells whose capacity
 * is too low by a chosen rule. The rules read the stored capacity figures, so compute must have
 * run before them. Excluding only marks cells, and the figures don't follow until compute runs
 * again.
 */
#include "datamgmt/reports/cellgroup/groupstatistics.h"

#include "platform/texts/numbers.h"

#include <numeric>

namespace datamgmt {
namespace {

TCellStats statsOf(std::vector<double> values)
{
    TCellStats stats;
    stats.N = int(values.size());
    if (values.empty())
        return stats;
    std::ranges::sort(values);
    stats.Min = values.front();
    stats.Max = values.back();
    const size_t middle = values.size() / 2;
    // With an even count the two middle values are averaged: 1, 2, 4 and 9 give 3.
    stats.Med = values.size() % 2 ? values[middle] : (values[middle - 1] + values[middle]) / 2;
    stats.Mean = std::accumulate(values.begin(), values.end(), 0.0) / stats.N;
    if (stats.N >= 2) {
        double squares = 0;
        for (double value : values)
            squares += (value - stats.Mean) * (value - stats.Mean);
        stats.SD = std::sqrt(squares / (stats.N - 1));
    }
    stats.COV = stats.Mean != 0 ? stats.SD / stats.Mean * 100 : 0;
    return stats;
}

} // namespace

void GroupStatistics::compute()
{
    std::vector<double> capacities, voltages;
    for (const Cell &cell : m_cells) {
        if (!cell.Excluded) {
            capacities.push_back(cell.Ah);
            voltages.push_back(cell.Vbar);
        }
    }
    m_Ah = statsOf(std::move(capacities));
    m_Vbar = statsOf(std::move(voltages));
}

GroupStatistics::Exclusions GroupStatistics::applyRule(int rule)
{
    Exclusions found;
    if (rule == 1) {
        // With a median of 3, a cell above 4 counts as high. If the best has 4.5, the limit lies
        // as far below the median, at 1.5; without a high cell it is 2.
        found.main =
            excludeBelow(hasCellAbove(m_Ah.Med * 4 / 3) ? 2 * m_Ah.Med - m_Ah.Max : m_Ah.Med * 2 / 3);
        return found;
    }
    if (isConsistent())
        return found;
    if (rule == 2) {
        constexpr int fewest = 11;
        if (m_Ah.N >= fewest && !hasCellAbove(m_Ah.Mean + 3 * m_Ah.SD))
            found.main = excludeBelow(m_Ah.Mean - 3 * m_Ah.SD);
        return found;
    }
    // A mean above the median means the spread leans to the high side, so no low cell is excluded.
    if (m_Ah.Mean > m_Ah.Med)
        return found;
    if (rule == 3)
        leaveOutPoorPerformers();
    else
        leaveOutLowest();
    // The wider limit goes first, because cells already excluded are skipped by the second call.
    // With a mean of 10 and an SD of 0.5, cells below 7.5 become secondary and those from 7.5 to
    // below 8.5 main. Both limits rest on the same figures.
    found.secondary = excludeBelow(m_Ah.Mean - 5 * m_Ah.SD);
    found.main = excludeBelow(m_Ah.Mean - 3 * m_Ah.SD);
    return found;
}

// The fewer cells there are, the more they may differ.
bool GroupStatistics::isConsistent() const
{
    struct Limit {
        double COV;
        int N;
    };
    constexpr Limit limits[] = {{2.0, 25}, {2.6, 15}, {2.9, 12}, {3.35, 9}, {4.15, 6}};
    const auto holds = [this](const Limit &limit) { return m_Ah.COV <= limit.COV && m_Ah.N <= limit.N; };
    // One matching pair is enough: a COV of 3.0 passes with 9 cells through the 3.35 limit, but
    // not with 10. The widest limit holds for exactly three cells.
    return std::ranges::any_of(limits, holds) || (m_Ah.COV <= 5.97 && m_Ah.N == 3);
}

bool GroupStatistics::hasCellAbove(double limit) const
{
    return std::ranges::any_of(m_cells, [=](const Cell &cell) { return !cell.Excluded && cell.Ah > limit; });
}

QStringList GroupStatistics::excludeBelow(double limit)
{
    QStringList excluded;
    for (Cell &cell : m_cells) {
        if (cell.Excluded || cell.Ah >= limit)
            continue;
        cell.Excluded = true;
        excluded << platform::formatMask(u"00000", cell.Serial) + " (" + platform::shownNumber(cell.Ah, 3)
                        + ')';
    }
    return excluded;
}

// The figures stay those of the reduced group, while the marks are taken back so that the cells
// left out can still be judged against them. The cells passed must not be excluded already, or
// they would be included again.
void GroupStatistics::computeWithout(const std::vector<size_t> &cells)
{
    for (size_t cell : cells)
        m_cells[cell].Excluded = true;
    compute();
    for (size_t cell : cells)
        m_cells[cell].Excluded = false;
}

void GroupStatistics::leaveOutPoorPerformers()
{
    constexpr int fewest = 6;
    if (m_Ah.N < fewest || hasCellAbove(m_Ah.Mean + 2 * m_Ah.SD))
        return;
    std::vector<size_t> poor;
    for (size_t i = 0; i < m_cells.size(); ++i) {
        if (!m_cells[i].Excluded && m_cells[i].Ah < m_Ah.Mean - 2 * m_Ah.SD)
            poor.push_back(i);
    }
    // Recomputing waits until the loop is done, as the comparison uses the mean and SD of the
    // whole group.
    computeWithout(poor);
}

void GroupStatistics::leaveOutLowest()
{
    constexpr int fewest = 3, most = 10;
    if (m_Ah.N < fewest || m_Ah.N > most)
        return;
    std::optional<size_t> lowest;
    for (size_t i = 0; i < m_cells.size(); ++i) {
        if (!m_cells[i].Excluded && (!lowest || m_cells[i].Ah < m_cells[*lowest].Ah))
            lowest = i;
    }
    // The minimum of three counted cells ensures that a lowest one was found. Among equals the
    // first is left out.
    computeWithout({*lowest});
}

} // namespace datamgmt
