#pragma once

#include "testing/support.h"
#include "viewer/core/grid/celltexts.h"
#include "viewer/core/loading/gridloader.h"

namespace test {

// Each row with its cells between bars.
inline QStringList rowsOf(const viewer::GridPtr &grid)
{
    viewer::CellTexts cells(grid);
    QStringList rows;
    for (qsizetype row = 0; row < grid->rows.size(); ++row) {
        QStringList texts;
        for (int column = 0; column < std::ssize(grid->columns); ++column)
            texts << cells.at(row, column);
        rows << texts.join(u'|');
    }
    return rows;
}

inline viewer::LoadRequest showing(const QString &path, const viewer::Entries &entries = {})
{
    viewer::LoadRequest request{path};
    viewer::MarkDisplayedColumns(request.columns.catalogue, entries);
    return request;
}

inline viewer::GridPtr freshGrid(const viewer::LoadRequest &request)
{
    return must(viewer::GridLoader().LoadRecordsIntoGrid(request));
}

} // namespace test
