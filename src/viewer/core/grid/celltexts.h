#pragma once

#include "platform/texts/numbermask.h"
#include "viewer/core/grid/datetexts.h"
#include "viewer/core/grid/grid.h"

namespace viewer {

// Makes the text of a cell when it is needed: for the screen, the printer, the text file and the change
// search. One object serves one thread.
class CellTexts
{
public:
    // Numbers have the separators of the user's locale, or none between thousands.
    explicit CellTexts(GridPtr grid, bool thousandsApart = true);

    const Grid &grid() const { return *m_grid; }
    void append(QString &text, qsizetype row, int column);
    QString at(qsizetype row, int column);

private:
    struct Column : GridColumn {
        const ColumnKind &kind;
        platform::NumberMask mask;
        const Series *series = nullptr;
        QString inputName{}; // by the first header, as in the heading
    };

    void appendValue(QString &text, double value, const Column &column);
    void appendOfSample(QString &text, Row row, const Column &column) const;
    void appendOtherName(QString &text, quint32 record, const Column &column) const;
    void appendTime(QString &text, double seconds, const Column &column) const;

    GridPtr m_grid;
    std::vector<Column> m_columns;
    const platform::NumberMask m_decimal{"0"}, m_twoDigits{"00"}, m_sample;
    DateTexts m_dates;
};

} // namespace viewer
