#pragma once

#include "formats/datafile/readdatafile.h"
#include "viewer/core/columns/gridcolumns.h"

namespace viewer {

// The values of the header panel, which the text file repeats.
struct HeaderTexts {
    QString name, channel, tester, started, comment, procedure, description;
    QString mass, area, volume, cRate;
    QString maxV, minV, maxI, minI;
};
CellSize sizeOf(const formats::THeaderData &header);
HeaderTexts headerTextsOf(const formats::THeaderData &header, const CellSize &size);

// Which programs wrote the file; empty for what is no data file.
QString detailsOf(const formats::TReadDataFile &reader);

// A line for each header section, for the user to pick a procedure from.
QStringList sectionLines(formats::TReadDataFile &reader);
void goToSection(formats::TReadDataFile &reader, int HeaderIndex);

} // namespace viewer
