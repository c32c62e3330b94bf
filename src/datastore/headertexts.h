#pragma once

#include "formats/datafile/readdatafile.h"

#include <QStringList>

#include <array>

namespace datastore {

// Of the tested cell, in this order: grams, square centimetres, cubic centimetres.
using CellSize = std::array<float, 3>;
CellSize sizeOf(const formats::THeaderData &header);
// What the user entered, or else the header's value, or else 0.
CellSize sizeInUse(CellSize entered, CellSize ofHeader);

// What a header says, as its reader sees it.
struct HeaderTexts {
    QString name, channel, tester, started, comment, procedure, description;
    QString mass, area, volume, cRate;
    QString maxV, minV, maxI, minI;
};
HeaderTexts headerTextsOf(const formats::THeaderData &header, const CellSize &size);

// Which programs wrote the file; empty for what is no data file.
QString detailsOf(const formats::TReadDataFile &reader);

// A line for each header section, for the user to pick a procedure from.
using SectionLine = QString (*)(const formats::THeaderData &);
QString sectionLine(const formats::THeaderData &header);
QStringList sectionLines(formats::TReadDataFile &reader, SectionLine lineOf = sectionLine);
void goToSection(formats::TReadDataFile &reader, int HeaderIndex);

} // namespace datastore
