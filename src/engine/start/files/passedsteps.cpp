/*
 * Collects the chamber steps that a channel has passed by going backwards from a given step.
 * `WayBack::pass` walks rows in reverse and descends into a called procedure where its call
 * stands. `passCallers` then climbs from the current section of the data file to its callers and
 * passes the rows before each call. One `WayBack` serves the whole walk, so the order and the set
 * of subroutines already seen hold across all levels.
 */
#include "engine/start/files/passedsteps.h"

#include "engine/base/stores/procstore.h"
#include "engine/start/files/calledfiles.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/datafile.h"
#include "formats/procedure/reader.h"
#include "platform/texts/text.h"

#include <ranges>
#include <set>
#include <span>

namespace engine::start {
namespace {

using formats::StepParamStr;

bool isOfType(const StepParamStr &row, QStringView type)
{
    return platform::trim(row.SType) == type;
}

bool isChamberStep(const StepParamStr &row)
{
    return isOfType(row, u"EnvChmbr");
}

class WayBack
{
public:
    explicit WayBack(int channel) : m_channel(channel) {}

    // Row 0 is the procedure's header.
    void pass(std::span<const StepParamStr> rows)
    {
        // Leaves out the header row; an empty span is cut at 0, as it has no element to skip.
        for (const StepParamStr &row : std::views::reverse(rows.subspan(!rows.empty()))) {
            if (isChamberStep(row))
                chamberSteps.push_back(row);
            else if (isOfType(row, u"SubRout"))
                passSubroutine(platform::trim(row.Value) + procedureExtension);
        }
    }

    std::vector<StepParamStr> chamberSteps;

private:
    // What its last call has set, no earlier one can change.
    void passSubroutine(const QString &name)
    {
        // The name is entered before the file is read, so procedures that call each other can't
        // recurse forever.
        if (!m_passed.insert(name.toLower()).second)
            return;
        const auto content = calledFile(m_channel, name).value_or(std::nullopt);
        if (!content)
            return;
        if (const auto file = formats::TReadProcFile::fromBytes(*content, formats::ProcedureVariant::Engine))
            pass(std::span(file->ProcArrayStr).first(size_t(file->stepCount()) + 1));
    }

    int m_channel;
    std::set<QString> m_passed;
};

std::span<const StepParamStr> rowsBefore(const base::ProcRows &rows, int step)
{
    // Step 2 stands in row 3, so the first three rows hold the header and steps 0 and 1, without
    // step 2 itself.
    return std::span(rows.text.begin(), rows.text.end()).first(size_t(std::min(step + 1, rows.text.count())));
}

void passCallers(int channel, WayBack &way)
{
    const Result<DataFile> file = DataFile::ofChannel(channel);
    Result<FileSection> section = file.and_then(&DataFile::currentSection);
    while (section && section->header.SubLvl > 0 && section->header.LastHdr < section->place) {
        // Must be read while `section` is still the called one; the next line moves on to the
        // caller.
        const auto call = file->statusAtCall(*section);
        section = file->sectionAt(section->header.LastHdr);
        const auto rows = section.and_then(
            [&](const FileSection &caller) { return base::readProcRows(file->file(), caller.header); });
        if (!call || !rows)
            return;
        way.pass(rowsBefore(*rows, call->Step));
    }
}

} // namespace

std::vector<StepParamStr> passedChamberSteps(int channel, int step)
{
    const base::ProcRows &rows = base::procRows(channel);
    if (!rows.text.has(step + 1) || isChamberStep(rows.text[step + 1]))
        return {};
    WayBack way(channel);
    way.pass(rowsBefore(rows, step));
    passCallers(channel, way);
    return way.chamberSteps;
}

} // namespace engine::start
