#pragma once

#include "frontend/start/rules/checks.h"

namespace frontend::start {

inline constexpr qsizetype maxGeneralNameLength = 250;

// What the data file is to be called; empty for blanks, which ask for a random name.
QString dataFileIdentifier(const StartEntries &entries, const QString &procedure);

// Passes where the page offers none.
Verdict checkChamberIsChosen(const PageEntries &page);

// Of a test that goes on: whether it is still the one that the window was opened for.
Verdict checkIsAsItWas(const StartEntries &entries);

// The checks that depend on the page, above all those of the data file's name.
Verdict checkPage(const StartEntries &entries, const QString &procedure, const ArchiveSearch &search);

} // namespace frontend::start
