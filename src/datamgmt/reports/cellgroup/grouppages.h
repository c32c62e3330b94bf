#pragma once

#include "datamgmt/reports/cellgroup/groupdata.h"
#include "datamgmt/reports/cellgroup/groupsettings.h"
#include "printing/canvas/style.h"

namespace printing {
class TMWPrintObject;
}

namespace datamgmt {

struct GroupReport {
    struct Cell {
        int Chan = 0, Serial = 0;
        // Nothing where the operator typed none.
        struct Measure {
            std::optional<double> Pre, Post;
        };
        Measure Height, Width, Thick, Weight; // mm, and g
        std::optional<double> Resistor;
        double PAMass = 1; // g
        printing::TColor Color = 0;
        std::optional<MeasuredCell> measured; // nothing when the file can't be read
    };

    GroupSettings settings;
    std::vector<double> VCOs;
    std::vector<Cell> cells; // in the order of the list
    QImage logo;

    // The measured cells by what they delivered down to a cut-off voltage, the best first, and behind them
    // the others.
    std::vector<const Cell *> sortedAt(size_t VCO) const;
    const Cell *medianAt(size_t VCO) const; // null without a measured one
};

void printGroupReport(const GroupReport &report, printing::TMWPrintObject &Prn);

} // namespace datamgmt
