#pragma once

#include "printing/canvas/style.h"

namespace printing {

enum TBevelCut : quint8 { bvNone, bvLowered, bvRaised };

// The look of the display panel: all that its editor can change.
struct PanelStyle {
    QString DisplayMessage = QStringLiteral("Default Message Here");
    TFont LetterFont{QStringLiteral("Arial"), 18, fsBold, clYellow};
    TColor PanelColor = clNavy;
    TColor ProgressColor = clWhite; // behind the bar
    TColor ProgressStartColor = clGray;
    TColor ProgressStopColor = clGray;
    int MinPanelWidth = 300;
    int MinPanelHeight = 100;
    TBevelCut BevelInner = bvLowered;
    TBevelCut BevelOuter = bvRaised;
    int BevelWidth = 3;
    bool ShowProgress = false;
    bool ShowProgressPercent = false;

    bool operator==(const PanelStyle &) const = default;
};

} // namespace printing
