/*
 * Translates between the stored choice of paper, which is a code or a custom size in tenths of a
 * millimetre, and Qt's page size and layout. The two setters write what pageSize() reads back, and
 * pageLayout() adds the orientation.
 */
#include "printing/printer/settings.h"

namespace printing {
namespace {

constexpr double tenths = 10;
constexpr QSize formTba2(2160, 890);

} // namespace

void PrinterSettings::setPaper(PaperSizes paper)
{
    isPrintersPaper = false;
    paperCode = printing::paperCode(paper);
    if (paper == TBA2) {
        paperCode = customPaper;
        paperWidth = formTba2.width();
        paperLength = formTba2.height();
    }
}

void PrinterSettings::setPageSize(const QPageSize &size)
{
    // An invalid size changes nothing, not even isPrintersPaper.
    if (!size.isValid())
        return;
    isPrintersPaper = false;
    if (size.isEquivalentTo(pageSize())) // several codes stand for one size
        return;
    const int code = QPageSize::windowsId(size.id());
    // A code counts only if it leads back to the same id; otherwise the size alone describes the
    // paper. A4 becomes code 9 with 2100 by 2970.
    const bool hasCode = size.id() != QPageSize::Custom && code > 0 && QPageSize::id(code) == size.id();
    paperCode = hasCode ? code : customPaper;
    const QSize inTenths = (size.size(QPageSize::Millimeter) * tenths).toSize();
    paperWidth = inTenths.width();
    paperLength = inTenths.height();
}

QPageSize PrinterSettings::pageSize() const
{
    // 2160 by 890 gives 216 by 89 mm. ExactMatch keeps Qt from taking a standard size that is
    // merely close.
    if (paperCode == customPaper)
        return QPageSize(QSizeF(paperWidth, paperLength) / tenths, QPageSize::Millimeter, {},
                         QPageSize::ExactMatch);
    const std::optional<PaperSizes> paper = paperOfCode(paperCode);
    const QPageSize::PageSizeId id = QPageSize::id(paperCode);
    // Elsewhere the code of PAPER_LETTER_LANDSCAPE means fanfold paper.
    if (paper && (id == QPageSize::Custom || paper == PAPER_LETTER_LANDSCAPE))
        return QPageSize(paperInches(*paper), QPageSize::Inch, {}, QPageSize::ExactMatch);
    return QPageSize(id);
}

QPageLayout PrinterSettings::pageLayout() const
{
    return {pageSize(), orientation == poLandscape ? QPageLayout::Landscape : QPageLayout::Portrait, {}};
}

} // namespace printing
