#pragma once

#include "datastore/storefiller.h"
#include "viewer/core/checks/recordchecks.h"
#include "viewer/core/loading/rowbuilder.h"

namespace viewer {

// Turns a data file into a grid. The grid is always that of a fresh load, but what an earlier load has read
// and still holds is not read again.
class GridLoader
{
public:
    // Asked after every few thousand records. False ends the load with what there is; the next goes on from
    // there.
    using GoOn = std::function<bool()>;

    Result<GridPtr> LoadRecordsIntoGrid(const LoadRequest &request, const GoOn &goOn = {});

    void forget() { m_filler.reset(); }

    // For `goOn` to call.
    GridPtr gridSoFar() const { return std::make_shared<Grid>(snapshot()); }
    int percentDone() const;

private:
    // What the checks have found of the filler's records.
    struct Checks {
        bool ShowLostRec = false;
        ToleranceChoice tolerances;
        RecordChecks records{};
        Findings findings{};

        bool areThoseOf(const LoadRequest &request) const;
        void run(const RecordStore &store, const SectionFacts &section);
    };

    bool mustReadAfresh(const LoadRequest &request) const;
    void prepare(const LoadRequest &request, bool afresh);
    Grid snapshot() const;
    GridPtr finish(const LoadRequest &request) const;

    Checks m_checks;
    std::optional<StoreFiller> m_filler;
    std::optional<RowBuilder> m_rows;
    ColumnChoice m_columns;
    int m_edition = 0;
};

} // namespace viewer
