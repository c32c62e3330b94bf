/*
 * Finds a paper's code and size in one fixed table, and the paper that belongs to a code. The
 * lookups search the rows by field and never by position.
 */
#include "printing/printer/papers.h"

#include <algorithm>

namespace printing {
namespace {

// Name and code each occur once in the table, which makes the lookup work in both directions.
struct Paper {
    PaperSizes name;
    int code;
    double width; // inches
    double height;
};

// The codes can't be worked out from the names' values: PAPER_A3 has the value 7 and the code 8,
// and PAPER_ENV_C5 comes after PAPER_ENV_C4 but has the lower code.
constexpr Paper papers[] = {
    {PAPER_LETTER, 1, 8.5, 11.0},
    {PAPER_LETTERSMALL, 2, 8.5, 11.0},
    {PAPER_TABLOID, 3, 11.0, 17.0},
    {PAPER_LEDGER, 4, 17.0, 11.0},
    {PAPER_LEGAL, 5, 8.5, 14.0},
    {PAPER_STATEMENT, 6, 5.5, 8.5},
    {PAPER_EXECUTIVE, 7, 7.5, 10.5},
    {PAPER_A3, 8, 11.7, 16.5},
    {PAPER_A4, 9, 8.3, 11.7},
    {TBA1, 10, 0, 0},
    {PAPER_A5, 11, 5.9, 8.3},
    {PAPER_B4, 12, 9.9, 14.0},
    {PAPER_B5, 13, 7.2, 10.1},
    {PAPER_FOLIO, 14, 8.5, 13.0},
    {PAPER_QUARTO, 15, 8.5, 10.8},
    {PAPER_10X14, 16, 10.0, 14.0},
    {PAPER_11X17, 17, 11.0, 17.0},
    {PAPER_NOTE, 18, 8.5, 11.0},
    {PAPER_ENV_9, 19, 3.875, 8.9},
    {PAPER_ENV_10, 20, 4.1, 9.5},
    {PAPER_ENV_11, 21, 4.5, 10.4},
    {PAPER_ENV_12, 22, 4.1, 9.5},
    {PAPER_ENV_14, 23, 5.0, 11.5},
    {TBA2, 24, 8.5, 3.484},
    {TBA3, 25, 0, 0},
    {TBA4, 26, 0, 0},
    {PAPER_ENV_DL, 27, 4.3, 8.7},
    {PAPER_ENV_C3, 29, 12.8, 18.0},
    {PAPER_ENV_C4, 30, 9.0, 12.0},
    {PAPER_ENV_C5, 28, 6.4, 9.0},
    {PAPER_ENV_C6, 31, 4.5, 6.4},
    {PAPER_ENV_C65, 32, 4.5, 9.0},
    {PAPER_ENV_B4, 33, 9.8, 14.0},
    {PAPER_ENV_B5, 34, 7.0, 9.8},
    {PAPER_ENV_B6, 35, 7.0, 5.0},
    {PAPER_ENV_ITALY, 36, 4.3, 9.1},
    {PAPER_ENV_MONARCH, 37, 3.9, 7.5},
    {PAPER_ENV_PERSONAL, 38, 3.6, 6.5},
    {PAPER_LETTER_LANDSCAPE, 39, 11.0, 8.5},
};

const Paper &rowOf(PaperSizes paper)
{
    const auto *found = std::ranges::find(papers, paper, &Paper::name);
    // A value without a row counts as PAPER_LETTER, with code 1 and 8.5 by 11 inches.
    return found != std::end(papers) ? *found : papers[0];
}

} // namespace

int paperCode(PaperSizes paper)
{
    return rowOf(paper).code;
}

std::optional<PaperSizes> paperOfCode(int code)
{
    const auto *found = std::ranges::find(papers, code, &Paper::code);
    // Unlike rowOf, this has no fallback: a code outside the table, such as 40, gives nothing.
    return found != std::end(papers) ? std::optional(found->name) : std::nullopt;
}

QSizeF paperInches(PaperSizes paper)
{
    return {rowOf(paper).width, rowOf(paper).height};
}

} // namespace printing
