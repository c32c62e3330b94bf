#pragma once

#include "printing/printer/papers.h"

#include <QPageLayout>

namespace printing {

struct PrinterSettings {
    static constexpr int customPaper = 0;

    int paperCode = 1;
    int paperWidth = 0; // of custom paper, in tenths of a millimetre
    int paperLength = 0;
    bool isPrintersPaper = false; // nobody has chosen any: another printer then brings its own
    TPrinterOrientation orientation = poPortrait;
    int copies = 1;
    PrintQualities quality = pqHIGH;

    void setPaper(PaperSizes paper);
    void setPageSize(const QPageSize &size);
    QPageSize pageSize() const;
    QPageLayout pageLayout() const; // without margins

    bool operator==(const PrinterSettings &) const = default;
};

} // namespace printing
