/*
 * Lets a test open a statistics window in the client on given cells and read its grid as lines of
 * text, and strips the date from chart files so that their contents can be compared.
 */
#pragma once

#include "datamgmt/statistics/frame/statisticswindow.h"
#include "datamgmt/tests/clientfixture.h"

namespace test {

// The client with a statistics window.
class StatisticsClient : public Client
{
protected:
    void openNew(const char *chartType, const QStringList &cells)
    {
        start();
        FileAnswers answers(cells);
        onceOpen("ChartTypeDlg", [chartType](QWidget &dialog) {
            click(dialog, chartType);
            click(dialog, "OKBtn");
        });
        choose("New1");
        // The first cell went to New1, so just the others are added here.
        for (const QString &cell : cells.mid(1))
            must(activeChild()->AddFile(cell));
        settle();
    }
    const datamgmt::StatisticsGrid &grid() const
    {
        // The cast to a reference throws if another kind of window is active.
        return *dynamic_cast<datamgmt::StatisticsWindow &>(*activeChild()).statistics().grid;
    }
    QStringList rows() const
    {
        QStringList rows;
        for (int row = 0; row < grid().rowCount(); ++row)
            rows << rowText(grid(), row).replace(u'\t', u'|');
        return rows;
    }
};

// Of a chart file: all but its date.
inline QByteArray withoutDate(const QString &path)
{
    QByteArray content = contentOf(path);
    // The content must have a "Created:" line; its line break stays.
    const qsizetype date = content.indexOf("Created:");
    return content.remove(date, content.indexOf('\n', date) - date);
}

} // namespace test
