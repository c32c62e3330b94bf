#pragma once

#include "records/remote/status.h"

#include <QStringList>

#include <map>

namespace nettest {

// The texts of the channel grid, a row for each channel. A reply changes only its own columns.
class ChannelSheet
{
public:
    enum Column { Chan, RF1, RF2, Stat, Voltage, Current, TestTime, Details };
    static constexpr int mostColumns = Details + 1 + records::remote::variableCount;

    // False for a reply that has nothing for the grid.
    bool take(const records::remote::TUDPData &reply);

    int rows() const { return m_rows; }
    int columns() const { return m_columns; }
    QString title(int column) const { return m_titles[column]; }
    QString cell(int row, int column) const;

private:
    using Row = std::array<QString, mostColumns>;

    template<typename Entry>
    void fill(const records::remote::TUDPData &reply, Column first, const QStringList &titles,
              QStringList (*textsOf)(Entry));

    int m_rows = 4, m_columns = 10;
    Row m_titles{"Chan"};
    std::map<int, Row> m_cells;
};

} // namespace nettest
