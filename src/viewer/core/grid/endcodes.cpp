/*
 * Composes the hint for an end code from its number, whether it ended the step or only caused a
 * report, and a description that is looked up first among the viewer's own words and then in the
 * shared table.
 */
#include "viewer/core/grid/endcodes.h"

#include "formats/datafile/modecodes.h"
#include "records/procedures/endtexts.h"

namespace viewer {
namespace {

constexpr int onlyInNGFiles = 248;

// Where the viewer's words are not the tester's.
constexpr std::pair<int, const char *> ownDescriptions[] = {
    {8, "Amp Hour"},
    {163, "SMB or CAN end condition"},
    {164, "Function end condition"},
    {200, "Environmental chamber Step Time"},
    {201, "FRA Step Time"},
    {253, "P (V safety absolute)"},
};

QString describe(int EndCode, int FileType)
{
    // This meaning holds for NG files only; in others the code goes on to the usual lookup.
    if (EndCode == onlyInNGFiles && FileType == formats::NGFile)
        return "P (SW forced problem)";
    const auto *own = std::ranges::find(ownDescriptions, EndCode, &std::pair<int, const char *>::first);
    return own != std::end(ownDescriptions) ? own->second : records::endText(unsigned(EndCode));
}

} // namespace

QString endCodeHint(int EndCode, int FileType)
{
    // The last two texts go in by one call, so that a percent sign with a digit in the description
    // is not taken for a placeholder.
    return QString("ES=%1: %2 by %3")
        .arg(EndCode)
        .arg(EndCode < formats::endcode::firstStepEnd ? "Report caused" : "Step terminated",
             describe(EndCode, FileType));
}

} // namespace viewer
