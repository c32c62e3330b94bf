#pragma once

#include "procedure_editor/core/steps/procedure.h"
#include "procedure_editor/files/master.h"

#include <QPageRanges>

class QWidget;

namespace editor {

struct ProcedurePrint {
    QList<int> columnWidths; // of the grid, in pixels
    int pixelsPerInch = 96;
    QPageRanges pages; // the others get their headings only; empty for all
    bool ShowPreview = false;
};

// As the grid shows it; in bands of columns where they don't fit across the page.
void PrintProcedure(QWidget *owner, const Procedure &procedure, const ProcedurePrint &job);

void previewProcedureList(QWidget *owner, const TProcData &files);

} // namespace editor
