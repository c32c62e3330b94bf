/*
 * Keeps a text log with two lines for each input of a fitted panel, and beside it the board
 * records that led to the logged values. A line names its panel and position but not its board, so
 * a board's lines are found by counting those of the boards before it, from the panels that are
 * fitted now. Logging a verification replaces lines in that stretch, then stores the constants.
 * AuxVerifiedConstants reads them back and compares them with those in force.
 */
#include "calibration/core/auxiliary/auxverifylog.h"

#include "calibration/core/auxiliary/auxinputs.h"
#include "formats/config/recordfile.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"

namespace calibration {
namespace {

// One line for an input as found and one as left.
constexpr int linesPerPanel = 2 * records::auxInputsPerPanel;

QString pathOf(const Tester &tester)
{
    return tester.paths().inSystem("Auxiliary Verify Log.txt");
}

// A panel whose Kind is 0 has no lines in the log. Fitting or removing one therefore shifts the
// lines of all boards after it, and the log has to be made anew.
qsizetype lineCountOf(const records::AiBoardParam &board)
{
    const auto panels = std::span(board.Panel).first(records::auxPanelsPerBoard);
    return linesPerPanel * std::ranges::count_if(panels, [](const records::AiPanelParam &panel) {
               return panel.Kind != 0;
           });
}

// The lines of the boards before this one, and the titles.
qsizetype linesBefore(const Tester &tester, int board)
{
    // Starts at 1 for the titles. With two fitted panels on board 0, board 1 begins at index 1 + 2
    // * linesPerPanel. With the number of boards as argument the result is the length of the whole
    // log.
    qsizetype lines = 1;
    for (int each = 0; each < board; ++each)
        lines += lineCountOf(tester.AiBoardParams[each]);
    return lines;
}

// Without what doesn't change a value.
bool haveSameEquation(const records::AiPanelParam &one, const records::AiPanelParam &other)
{
    // The constants are compared byte by byte, not as numbers, so a NaN equals itself, and 0
    // differs from -0.
    const auto equationOf = [](const records::AiPanelParam &panel) {
        return std::tuple(+panel.Kind, +panel.SubType, +panel.Linearisation,
                          platform::bytesOf(panel)
                              .sliced(offsetof(records::AiPanelParam, Constants), sizeof panel.Constants)
                              .toByteArray());
    };
    return equationOf(one) == equationOf(other);
}

// Compares the input's own numbers by value, where haveSameEquation looks at what the whole panel
// shares. Both have to agree for a verification to hold.
bool haveSameConstants(const records::AiParam &one, const records::AiParam &other)
{
    const auto constantsOf = [](const records::AiParam &input) {
        return std::array<double, 6>{input.RGE.high,   input.RGE.low,        input.Cal.slope,
                                     input.Cal.offset, double(input.ConstB), double(input.ConstC)};
    };
    return constantsOf(one) == constantsOf(other);
}

// Each board as it was at its last verification of any kind. Other programs know this file.
QString boardsPath(const Tester &tester)
{
    return tester.paths().inSystem("VerifyAux.cfg");
}

// Each input as it was when it was last verified as left.
QString asLeftPath(const Tester &tester)
{
    return tester.paths().inSystem("Verified Inputs.cfg");
}

// Records the constants of the inputs just verified as left. It has to run before the file of
// boards is overwritten, as its first step may take that file as it was.
Result<void> keepAsLeft(const Tester &tester, const AuxVerification &verification)
{
    const QString path = asLeftPath(tester);
    // Earlier versions have kept the boards alone.
    const auto begun = platform::isMissing(path) && !platform::isMissing(boardsPath(tester))
                           ? platform::copyFile(boardsPath(tester), path)
                           : Result<void>();
    // A verification as found ends here. It says nothing about the state in which the input is
    // left, so it only makes sure that the file has been begun.
    if (!begun || verification.type == VerifyType::PreCal)
        return begun;
    const AuxPanel place = verification.place;
    const records::AiPanelParam &present = tester.AiBoardParams[place.board].Panel[place.panel];
    return formats::updateRecords<records::AiBoardParam>(
        path, {place.board, 1}, [&](int, records::AiBoardParam &stored) {
            // Only this panel of the stored board is touched, and in it only the inputs that were
            // verified. The others keep the constants of their own last verification.
            records::AiPanelParam &verified = stored.Panel[place.panel];
            if (!haveSameEquation(verified, present)) {
                verified = present; // the other inputs were verified with another one
                // Emptied inputs won't match their present constants unless those are empty too,
                // so they count as changed until they are verified with the new equation.
                std::ranges::fill(verified.Input, records::AiParam{});
            }
            for (const AuxVerification::Input &input : verification.inputs)
                verified.Input[input.number] = present.Input[input.number];
        });
}

// The start by which a line is found, and with which it is written again. The third input of the
// first panel as left gives Post-Cal, 1 and 3. The tab after the last number keeps position 1 from
// matching position 10.
QString beginningOf(const AuxVerification &verification, int input)
{
    return QString("%1\t%2\t%3\t")
        .arg(verification.type == VerifyType::PreCal ? "_Pre-Cal" : "Post-Cal")
        .arg(verification.place.panel + 1)
        .arg(input + 1);
}

// The order of the fields follows the titles: three pairs of value and reference, the unit, the
// date, and with ISO the three uncertainties. Unit and date are those of the moment of logging.
QString lineOf(const Tester &tester, const AuxVerification &verification, const AuxVerification::Input &input)
{
    const bool isISO = verification.isISO;
    QStringList fields;
    for (std::size_t point = 0; point < input.values.size(); ++point)
        fields << platform::shownNumber(isISO ? u"0.000" : u"0.00#", input.values[point])
               << platform::shownNumber(isISO ? u"0.000" : u"0.0#", verification.references[point]);
    const AuxPanel place = verification.place;
    const QString unit = unitOf(tester.AiBoardParams[place.board].Panel[place.panel].Input[input.number]);
    // An empty unit becomes a dash, as in the lines of a new log, so the field is never blank.
    fields << (unit.isEmpty() ? QString("-") : unit)
           << QLocale::c().toString(QDate::currentDate(), "d MMM yyyy");
    for (const double uncertainty : input.uncertainties) {
        if (isISO)
            fields << platform::shownNumber(u"0.00E+00", uncertainty);
    }
    return beginningOf(verification, input.number) + fields.join(u'\t');
}

} // namespace

// An existing log keeps its lines. Without uncertainties it isn't even read, and with them only
// its first line is replaced.
Result<void> CreateAuxiliaryLog(const Tester &tester, bool withUncertainties)
{
    const QString path = pathOf(tester);
    QString titles = "Cal_Type\tPanel\tPos\tAux1\tSet1\tAux2\tSet2\tAux3\tSet3\tUnit\tCal Date";
    if (withUncertainties)
        titles += "\tUnc1\tUnc2\tUnc3";
    if (!platform::isMissing(path)) {
        if (!withUncertainties)
            return {};
        return platform::readLines(path).and_then([&](QStringList lines) {
            // An empty file has no first line to replace, so it gets one.
            if (lines.isEmpty())
                lines << titles;
            lines.front() = titles;
            return platform::replaceLines(path, lines);
        });
    }
    constexpr std::size_t panelsOfLog = 8;
    QStringList lines{titles};
    for (const records::AiBoardParam &board : tester.AiBoardParams.all()) {
        // The number goes up for panels that aren't fitted too, so it stays the panel's place on
        // the board. If only the first and third are fitted, the lines name 1 and 3.
        for (int panel = 1; const records::AiPanelParam &each : std::span(board.Panel).first(panelsOfLog)) {
            // Within a panel all lines as found come before those as left.
            for (const char *type : {"_Pre-Cal", "Post-Cal"}) {
                for (int position = 1; each.Kind != 0 && position <= records::auxInputsPerPanel; ++position)
                    lines << QString("%1\t%2\t%3\t0\t0\t0\t0\t0\t0\t-\t30 Dec 1899")
                                 .arg(type)
                                 .arg(panel)
                                 .arg(position);
            }
            ++panel;
        }
    }
    return platform::replaceLines(path, lines);
}

// Compares the number of lines alone. Extra lines at the end do no harm, and a line with the wrong
// beginning is noticed only when a verification looks for it.
Result<bool> AuxLogLayoutValid(const Tester &tester)
{
    if (platform::isMissing(pathOf(tester)))
        return true;
    return platform::readLines(pathOf(tester)).map([&](const QStringList &lines) {
        return lines.size() >= linesBefore(tester, tester.AiBoardParams.count());
    });
}

// Each step runs only if the one before it succeeded, so the log isn't removed without a copy. It
// has to be removed, as CreateAuxiliaryLog leaves an existing file as it is.
Result<void> renewAuxiliaryLog(const Tester &tester)
{
    // Underscores separate the time, since a file name can't hold colons on Windows.
    const QString time = QLocale::c().toString(QDateTime::currentDateTime(), "d MMM yyyy HH_mm_ss");
    return platform::copyFile(pathOf(tester),
                              tester.paths().SystemPath + "\\Auxiliary Verify Log Backup " + time + ".txt")
        .and_then([&] { return platform::removeFile(pathOf(tester)); })
        .and_then([&] { return CreateAuxiliaryLog(tester, false); });
}

Result<void> logAuxVerification(const Tester &tester, const AuxVerification &verification)
{
    auto lines = platform::readLines(pathOf(tester));
    if (!lines)
        return failure(lines.error());
    const int board = verification.place.board;
    // The search keeps to the lines of this board, because other boards have lines with the same
    // beginning. In a log that is too short both ends are cut to its length, and the search then
    // finds nothing instead of running past the end.
    const auto first = lines->begin() + std::min(linesBefore(tester, board), lines->size());
    const auto last = lines->begin() + std::min(linesBefore(tester, board + 1), lines->size());
    for (const AuxVerification::Input &input : verification.inputs) {
        const QString beginning = beginningOf(verification, input.number);
        const auto line = std::find_if(first, last, [&](const QString &each) {
            return each.startsWith(beginning, Qt::CaseInsensitive);
        });
        // The lines have changed only in memory so far, so if one input has no line, nothing of
        // the verification is written.
        if (line == last)
            return failure(
                QString("\"Auxiliary Verify Log.txt\" has no line for position %1 of panel %2. Rename "
                        "the file, and verify again.")
                    .arg(input.number + 1)
                    .arg(verification.place.panel + 1));
        *line = lineOf(tester, verification, input);
    }
    // The log comes first, then the inputs as left, then the board. keepAsLeft may still need the
    // file of boards from before this verification.
    return platform::replaceLines(pathOf(tester), *lines)
        .and_then([&] { return keepAsLeft(tester, verification); })
        .and_then([&] {
            // The whole board is stored, with inputs that weren't verified, and after a
            // verification as found as well.
            return formats::updateRecords<records::AiBoardParam>(
                boardsPath(tester), {board, 1},
                [&](int, records::AiBoardParam &stored) { stored = tester.AiBoardParams[board]; });
        });
}

// Falls back on the file of boards until there is one of inputs as left. An error in reading isn't
// reported: the boards that weren't read are treated as unknown by areInForce. The tester has to
// outlive this object.
AuxVerifiedConstants::AuxVerifiedConstants(const Tester &tester) : m_tester(tester)
{
    std::ignore = formats::readRecords<records::AiBoardParam>(
        platform::isMissing(asLeftPath(tester)) ? boardsPath(tester) : asLeftPath(tester),
        tester.AiBoardParams.count(),
        [this](int, const records::AiBoardParam &board) { m_boards.push_back(board); });
}

// The line counts from 0 with the titles. If board 0 has one fitted panel, the line with index
// linesPerPanel is its last, and the next one belongs to board 1. Lines beyond the end count to
// the last board.
bool AuxVerifiedConstants::areInForce(qsizetype line, int panel, int input) const
{
    int board = 0;
    while (board + 1 < m_tester.AiBoardParams.count() && line >= linesBefore(m_tester, board + 1))
        ++board;
    // Without a stored board, or with a panel or input out of range, there is nothing to compare,
    // and the constants count as unchanged.
    if (board >= int(m_boards.size()) || panel < 0 || panel >= records::auxPanelsPerBoard || input < 0
        || input >= records::auxInputsPerPanel)
        return true; // nobody knows
    const records::AiPanelParam &verified = m_boards[std::size_t(board)].Panel[panel],
                                &present = m_tester.AiBoardParams[board].Panel[panel];
    return haveSameEquation(verified, present)
           && haveSameConstants(verified.Input[input], present.Input[input]);
}

} // namespace calibration
