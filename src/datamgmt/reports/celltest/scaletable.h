#pragma once

#include "datamgmt/reports/graph/axis.h"

#include <QStringList>

#include <vector>

namespace datamgmt {

// "Scaling and precision": how the operator wants each quantity of a report in its graphs and tables.
class ScaleTable
{
public:
    enum Row {
        GraphMinimum,
        GraphMaximum,
        GraphMajorDiv,
        GraphMinorDiv,
        TablePrecision,
        Units,
        GraphDecimals
    };
    static constexpr int rowCount = 7;

    struct Quantity {
        QString title;
        QStringList cells; // by row, as they begin; an empty one stays empty
    };
    explicit ScaleTable(std::vector<Quantity> quantities);

    int columnCount() const { return int(m_quantities.size()) + 1; } // the first holds the rows' names
    QString title(int column) const;
    const QString &cell(Row row, int column) const { return m_cells[size_t(row)][column]; }
    bool isEditable(Row row, int column) const;
    QStringList units(int column) const;
    // Tells why it refuses the text.
    bool store(Row row, int column, const QString &text);

    QStringList lines() const; // for a settings file
    void takeLine(int row, const QString &line);

    double unitFactor(int column) const; // from the base unit to the chosen one
    QString FormatScaled(double value, int column) const;
    GraphAxis axis(const GraphAxis &automatic, int column) const;

private:
    std::vector<Quantity> m_quantities;
    std::vector<QStringList> m_cells;
};

} // namespace datamgmt
