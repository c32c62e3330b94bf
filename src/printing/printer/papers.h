#pragma once

#include <QSizeF>

#include <optional>

namespace printing {

enum PaperSizes : quint8 {
    PAPER_LETTER,
    PAPER_LETTERSMALL,
    PAPER_TABLOID,
    PAPER_LEDGER,
    PAPER_LEGAL,
    PAPER_STATEMENT,
    PAPER_EXECUTIVE,
    PAPER_A3,
    PAPER_A4,
    TBA1,
    PAPER_A5,
    PAPER_B4,
    PAPER_B5,
    PAPER_FOLIO,
    PAPER_QUARTO,
    PAPER_10X14,
    PAPER_11X17,
    PAPER_NOTE,
    PAPER_ENV_9,
    PAPER_ENV_10,
    PAPER_ENV_11,
    PAPER_ENV_12,
    PAPER_ENV_14,
    TBA2,
    TBA3,
    TBA4,
    PAPER_ENV_DL,
    PAPER_ENV_C3,
    PAPER_ENV_C4,
    PAPER_ENV_C5,
    PAPER_ENV_C6,
    PAPER_ENV_C65,
    PAPER_ENV_B4,
    PAPER_ENV_B5,
    PAPER_ENV_B6,
    PAPER_ENV_ITALY,
    PAPER_ENV_MONARCH,
    PAPER_ENV_PERSONAL,
    PAPER_LETTER_LANDSCAPE,
};

enum TPrinterOrientation : quint8 { poPortrait, poLandscape };
enum PrintQualities : quint8 { pqHIGH, pqMEDIUM, pqLOW, pqDRAFT };

// Printers know papers by a code, which is not their place in the list above.
int paperCode(PaperSizes paper);
std::optional<PaperSizes> paperOfCode(int code);

// In portrait, mostly rounded to a tenth; 0 by 0 for TBA1, TBA3 and TBA4.
QSizeF paperInches(PaperSizes paper);

inline QSizeF oriented(QSizeF portrait, TPrinterOrientation orientation)
{
    return orientation == poLandscape ? portrait.transposed() : portrait;
}

} // namespace printing
