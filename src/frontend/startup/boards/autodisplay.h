#pragma once

// The displays and buttons of the test fixtures, on a tester with the R340 option. On any other the library
// TvkAutoTestLIB is never opened.
namespace frontend {

void handArraysToAutoTestLibrary();

// After each reply of an auxiliary board: passes its display data to the library, and the library's messages
// to the board.
void HandleAutomatedTest(int auxBoard);

} // namespace frontend
