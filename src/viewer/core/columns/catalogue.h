#pragma once

#include "viewer/core/columns/columnkinds.h"

namespace viewer {

struct TOptionalDataSettings {
    QString Name;
    quint8 Data = 0; // its place in the catalogue
    QString Heading;
    qint8 Units = -1; // among those of its kind
    QString Format;
    int Width = 0; // pixels
    bool Visible = false;
    int ColOrder = -1;
};

using Catalogue = std::array<TOptionalDataSettings, entry::Count>;
using Entries = std::vector<int>;

Catalogue firstStartCatalogue();
// What the Default button does: headings, units, formats and widths, and the first entries visible.
void restoreDefaults(Catalogue &catalogue);

// Whether somebody has made the column wider or narrower than the catalogue does.
bool hasChosenWidth(const TOptionalDataSettings &column);

// What heading and format become when the user picks that unit; -1 is none.
struct Look {
    QString heading, format;
};
Look withUnit(Look look, int entry, int unit);

// All visible entries by their ColOrder; those without one come last.
Entries shownEntries(const Catalogue &catalogue);
// An empty list changes nothing.
void MarkDisplayedColumns(Catalogue &catalogue, const Entries &displayed);

// Whether the options dialog offers the entry for a file of this type.
bool isOffered(int entry, int FileType);
// Indexed files lack two of the entries that they are offered.
bool isCarried(int entry, int FileType);
void HideColumnsForFileType(Catalogue &catalogue, int FileType);

} // namespace viewer
