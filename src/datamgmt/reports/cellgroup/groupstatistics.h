#pragma once

#include <QStringList>

#include <vector>

namespace datamgmt {

struct TCellStats {
    double Max = 0, Min = 0, Med = 0, Mean = 0, SD = 0, COV = 0; // COV in per cent
    int N = 0;
};

// The capacities and mean voltages of a group of cells, and the rules that leave premature failures and poor
// performers out of them.
class GroupStatistics
{
public:
    struct Cell {
        int Serial = 0;
        double Ah = 0, Vbar = 0;
        bool Excluded = false;
    };
    explicit GroupStatistics(std::vector<Cell> cells) : m_cells(std::move(cells)) { compute(); }

    void compute(); // over the cells that aren't excluded
    const TCellStats &Ah() const { return m_Ah; }
    const TCellStats &Vbar() const { return m_Vbar; }

    struct Exclusions {
        QStringList main, secondary; // "00017 (2.315)"
        bool isEmpty() const { return main.isEmpty() && secondary.isEmpty(); }
    };
    // Excludes the cells that the rule, 1 to 4, finds. They stay excluded for the next one.
    Exclusions applyRule(int rule);

private:
    bool isConsistent() const;
    bool hasCellAbove(double limit) const;
    QStringList excludeBelow(double limit);
    void computeWithout(const std::vector<size_t> &cells);
    void leaveOutPoorPerformers();
    void leaveOutLowest();

    std::vector<Cell> m_cells;
    TCellStats m_Ah, m_Vbar;
};

} // namespace datamgmt
