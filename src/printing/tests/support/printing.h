#pragma once

#include "platform/files/paths.h"
#include "printing/printer/printer.h"
#include "printing/printobject.h"
#include "printing/tests/support/pdf.h"
#include "printing/tests/support/reports.h"
#include "testing/windows/windows.h"

namespace test {

inline constexpr char outputPath[] = "C:\\out.pdf";

inline void printToFile()
{
    printing::Printer().offerFile(true);
    printing::Printer().setOutputFile(outputPath);
}

class Printing : public testing::Test
{
protected:
    Printing()
    {
        printToFile();
        report.ShowPrintDialog = false;
    }

    Pdf printed()
    {
        report.Quit();
        EXPECT_EQ(person.seen(), QStringList());
        return Pdf(outputPath);
    }

    Operator person;
    printing::TMWPrintObject report;
};

// A place on paper is right to about one pixel of the recording.
inline auto Near(double inches)
{
    return testing::DoubleNear(inches, 0.015);
}

} // namespace test
