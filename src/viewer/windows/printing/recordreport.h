#pragma once

#include "viewer/core/grid/grid.h"
#include "viewer/core/store.h"

class QWidget;

namespace viewer {

struct PrintJob {
    GridPtr grid;
    RecordRange range;
    QString fileName; // without its folder
    bool preview = false;
    bool printerWasSetUp = false; // until then the pages lie in landscape, whatever the printer says
};

// The rows as a boxed table, in bands of as many columns as fit the page. Asks first when they are very many.
void PrintData(const PrintJob &job, QWidget *parent);

} // namespace viewer
