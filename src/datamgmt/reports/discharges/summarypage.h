#pragma once

#include "datamgmt/reports/graph/graph.h"
#include "platform/result.h"

namespace datamgmt {

// The one page of a report on up to fifteen cells: a header, a table with a row for each cell and the
// statistics below it, and a chart. In inches.
struct SummaryPage {
    struct Layout {
        std::optional<double> width = 8.29; // nothing: as wide as the paper
        double channelAt = 1.95, valuesAt = 2.25;
        int valueColumns = 9;
        std::vector<double> ruledColumns;          // a line stands before these, counted from 0
        double rowsEnd = 4.35, statisticsAt = 4.4; // the last row's lower edge, and the first statistic's top
        double tableEnd = 4.75;
        bool labelsReachValues = false; // those of the statistics
        bool hasTallLogo = false;       // the second one takes the header's last column
    };
    struct Field {
        QString value, label;
    };
    struct Heading {
        int line;      // 0 or 1
        double column; // of the values, counted from 0
        QString text;
    };
    struct Row {
        QString name;
        std::optional<int> channel;
        std::vector<std::optional<double>> values; // nothing for what wasn't measured
    };

    Layout layout;
    std::array<QString, 2> logos;
    std::array<std::array<Field, 5>, 2> header;
    Field comment, procedure;
    bool hasEndVoltages = true;
    std::vector<Heading> headings;
    int decimals = 1;
    std::vector<Row> rows, statistics;

    GraphAxis x;
    std::vector<GraphAxis> y;
    std::vector<GraphCurve> curves;
};

// "Mean ", "Std. dev. ", "Median ", "Min " and "Max ", or the first `count` of them.
std::vector<SummaryPage::Row> statisticsOf(const std::vector<SummaryPage::Row> &rows, size_t count);

Result<void> printSummaryPage(const SummaryPage &page, printing::TMWPrintObject &Prn);

} // namespace datamgmt
