/*
 * Starts the tester program and runs it until its main loop ends; a failed start returns
 * EXIT_FAILURE without running it.
 */
#include "frontend/program/testerprogram.h"
#include "widgets/program.h"

TREVIK_PROGRAM_VERSION(3, 3, 0, 211);

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"TvkTest32", ownVersion, "battery"}, [] {
        frontend::TesterProgram program(ownVersion);
        if (!program.startUp())
            return EXIT_FAILURE;
        program.run();
        return EXIT_SUCCESS;
    });
}
