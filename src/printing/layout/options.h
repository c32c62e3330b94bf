#pragma once

#include "printing/printer/papers.h"

#include <QString>

#include <functional>

namespace printing {

class Canvas;

enum Percentages : quint8 { P2_Sixty, P3_Seventy, P4_Eighty, P5_Ninety, P6_Full, P7_120, P8_140 };

// For X and Y of a write.
inline constexpr double afterLastText = -1, atLeftMargin = -2;
inline constexpr double onNextLine = -1, onThisLine = -2;
// For the place and the size of a picture.
inline constexpr double centred = -1, ownSize = -1;

// Headers, page numbers and wrapped texts know the first three, columns the first five.
enum TextAlignment {
    AlignLeft,
    AlignCenter,
    AlignRight,
    AlignDecimal,
    AlignIndent,
    AlignCenterToX,
    AlignRightToX
};

enum GradientDirection { TopToBottom, BottomToTop, LeftToRight, RightToLeft };

// What a program sets on its print object. It holds from job to job.
struct PrintOptions {
    QString Title;
    bool PrintDirect = false; // straight to the printer, without recording
    bool Preview = false;     // a recorded job ends in the preview, and is printed only from there
    Percentages StartPercent = P6_Full;
    bool ShowPrintDialog = true;
    bool PromptOnCancel = false;

    int Copies = 1;
    PrintQualities PrintQuality = pqHIGH;
    bool UseQualitySetting = true;
    bool AutoPageFeed = true; // off: all pages are drawn on one sheet

    bool UseMarginOffset = true; // coordinates count from the left and top margin
    bool DetailAreaPrintingOnly = false;
    bool ClipColumns = false;
    bool PrintPageNumbers = false;
    bool ShowTotalPages = true;
};

struct PrintEvents {
    using Event = std::function<void()>;

    Event OnCreate;
    Event OnDestroy;
    Event OnFirstPage;  // before the job's first text
    Event OnNewPage;    // for each finished page, after its header, footer and number
    Event AfterNewPage; // on the page that follows
    Event OnLastPage;
    Event BeforePrint; // around the printing of a recording
    Event AfterPrint;
    std::function<void(Canvas &, int page)> OnPrintPage; // before a page is played, in the preview too
    Event OnCancel;
    Event PrintDone;
};

} // namespace printing
