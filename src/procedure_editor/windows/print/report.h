#pragma once

#include "printing/printobject.h"

namespace editor {

// What the editor's printouts share: margins of half an inch, boxed cells, "Page n" at the foot.
class Report : public printing::TMWPrintObject
{
public:
    static constexpr double margin = 0.5;

    Report(QWidget *owner, const QString &title, bool preview);

    bool begin();
    int page() const { return m_finishedPages + 1; }
    double rightMargin() const { return GetPageWidth() - margin; }
    double bottomMargin() const { return GetPageHeight() - margin; }

    // Of the columns from `first` on, at that height; the first row follows them.
    void writeHeadings(double y, int first, const QStringList &titles);
    void writeCell(int column, const QString &text, int lineWidth, int alignment,
                   printing::TColor shading = printing::clWhite);

private:
    struct CellText {
        int column;
        double y;
        QString text;
        int alignment;
        printing::TFont font;
    };

    void writeTexts();

    std::vector<CellText> m_texts; // of this page: a box covers the feet of the line above it
    int m_finishedPages = 0;
};

} // namespace editor
