#pragma once

#include "printing/printobject.h"

// Jobs as the programs drive them, each from Start up to Quit.
namespace test {

// Boxed cells "R<row>C<column>" under a header, with "Page <n>" written by the program itself.
void layOutTable(printing::TMWPrintObject &report, int rows, int columns);
// Three pages of labels and values at tabs, numbered with their total.
void layOutTabbedReport(printing::TMWPrintObject &report);
// In millimetres on a paper that is chosen after Start: turned texts, a logo and a curve of so many points.
void layOutChart(printing::TMWPrintObject &report, int points);

} // namespace test
