/*
 * Reads a data file in batches and builds a grid from it, keeping its state so that a later
 * request can go on from there. prepare comes first, since it fills the optionals that the other
 * steps use. Each batch then runs from the filler through the checks, by a callback, and into the
 * rows by catchUp. snapshot gathers the state into a grid at any point of the load, and finish
 * adds what is known only at the end.
 */
#include "viewer/core/loading/gridloader.h"

#include "viewer/core/store.h"

namespace viewer {
namespace {

constexpr int batchSize = 4096;
constexpr int mostRestarts = 3; // then the next load must see to it
constexpr quint64 usualRecordSize = 264;

ReadPlan planOf(const LoadRequest &request)
{
    const Catalogue &catalogue = request.columns.catalogue;
    ReadPlan plan{.FileName = request.FileName, .scopeTraces = request.scopeTraces};
    for (const TOptionalDataSettings &each : catalogue) {
        // Only series of visible columns are planned. Showing another one changes the plan, and
        // mustReadAfresh then starts the file again.
        if (each.Visible && kindOf(each.Data).isSeries())
            plan.series.push_back(seriesOf(each.Data, ReadPlan::everyPart));
    }
    plan.countsDown = catalogue[entry::Loop].Visible && catalogue[entry::Loop].Units == CountDown;
    return plan;
}

} // namespace

// Findings gather while the records are read, so other choices cannot be applied to what was read
// before.
bool GridLoader::Checks::areThoseOf(const LoadRequest &request) const
{
    return ShowLostRec == request.ShowLostRec && tolerances == request.tolerances;
}

void GridLoader::Checks::run(const RecordStore &store, const SectionFacts &section)
{
    if (ShowLostRec)
        records.RunRecordChecks(store, section, findings);
    runToleranceChecks(store, section, tolerances, findings);
}

Result<GridPtr> GridLoader::LoadRecordsIntoGrid(const LoadRequest &request, const GoOn &goOn)
{
    prepare(request, mustReadAfresh(request));
    for (int restarts = 0;;) {
        const Result<bool> more = m_filler->readOn(batchSize);
        if (!more) {
            // After an error the filler is dropped, which makes the next load start afresh.
            m_filler.reset();
            return failure(more.error());
        }
        // The rows must follow before any exit below, so that a grid handed out includes this
        // batch.
        m_rows->catchUp(m_filler->store());
        // Restarts count only when the data has ended and the filler is outdated. After three of
        // them a fourth such ending is accepted, and mustReadAfresh finds the filler outdated at
        // the next load.
        if (!*more && m_filler->isOutdated() && restarts++ < mostRestarts)
            prepare(request, true);
        else if (!*more)
            return finish(request);
        else if (goOn && !goOn())
            return gridSoFar();
    }
}

bool GridLoader::mustReadAfresh(const LoadRequest &request) const
{
    // Without a record, the header may not have been complete either.
    return !m_filler || m_filler->plan() != planOf(request) || !m_checks.areThoseOf(request)
           || m_filler->store().records.isEmpty() || m_filler->isOutdated();
}

void GridLoader::prepare(const LoadRequest &request, bool afresh)
{
    if (afresh) {
        m_checks = {request.ShowLostRec, request.tolerances};
        // The callback holds this loader's address, so the loader must stay in place as long as
        // the filler lives. The checks are reset beforehand, so that old findings do not mix with
        // new ones.
        m_filler.emplace(planOf(request), [this](const RecordStore &store, const SectionFacts &section) {
            m_checks.run(store, section);
        });
    }
    m_columns = request.columns;
    const FileFacts &file = m_filler->store().file;
    RowBuilder rows(request, layOutColumns(m_columns, file), file);
    // The new builder replaces the old one only if it would make other rows; otherwise the old
    // rows stay and merely grow, as an edition promises. At the first load m_rows is empty, so
    // afresh must be tested first.
    if (afresh || !m_rows->buildsLike(rows)) {
        m_rows = std::move(rows);
        ++m_edition;
    }
}

int GridLoader::percentDone() const
{
    const RecordStore &store = m_filler->store();
    // The number of records is estimated from the file size, and the added 1 prevents a division
    // by zero. A size of 264,000 gives 1001, so 500 records are 49 percent. Smaller records can
    // exceed the estimate, hence the limit of 100.
    const quint64 expected = store.file.header.Size / usualRecordSize + 1;
    return int(std::min<quint64>(quint64(store.records.size()) * 100 / expected, 100));
}

Grid GridLoader::snapshot() const
{
    return {.store = m_filler->store(),
            .columns = layOutColumns(m_columns, m_filler->store().file),
            .rows = m_rows->rows,
            .edition = m_edition,
            .missingTotal = m_rows->missingTotal,
            .traceRefusals = m_rows->traceRefusals,
            .findings = m_checks.findings};
}

GridPtr GridLoader::finish(const LoadRequest &request) const
{
    const auto grid = std::make_shared<Grid>(snapshot());
    grid->complete = true;
    if (request.ShowLostRec && !isInActiveFolder(request.FileName))
        grid->abnormalEnd = checkEndOfData(grid->store);
    // The loop takes in the abnormal end as well, so it must run after that has been set.
    for (qsizetype line = 0; line < grid->findingCount(); ++line) {
        grid->anyFlagged |= request.ShowLostRec && grid->finding(line).flagsRow();
        grid->checkCompleted |= grid->finding(line).kind == Finding::CheckComplete;
    }
    return grid;
}

} // namespace viewer
