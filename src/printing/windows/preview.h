/*
 * Declares the preview window, which keeps the report by reference together with the current page
 * and the controls that follow it. Paging, zoom and printing are private and start from the
 * window's own controls and keys.
 */
#pragma once

#include "widgets/windows/dialog.h"

class QComboBox;
class QLineEdit;

namespace printing {

class PagePane;
class TMWPrintObject;

// Shows the pages that a print object has recorded, and prints them on request.
class TPreviewForm : public widgets::Dialog
{
public:
    explicit TPreviewForm(TMWPrintObject &report);

    void reject() override;

private:
    QWidget *toolBar();
    QAbstractButton *glowButton(const QString &name, const QString &caption, const QString &icon,
                                const QString &hint, std::function<void()> clicked);
    // Renders a page for the pane; on an error it returns an empty image instead of throwing.
    QImage pictureOf(int page, QSize size);
    void applyZoom();
    void goTo(int page);
    void step(int pages);
    void leavePageBox();
    void showPageNumber(int page);
    void print();
    bool takeKey(const QKeyEvent &event);
    bool eventFilter(QObject *watched, QEvent *event) override;

    // Must outlive the window, as pages are rendered from it while scrolling.
    TMWPrintObject &m_report;
    int m_pageCount;
    // From 1 to m_pageCount, also while several pages are in sight.
    int m_page = 1;
    // While set, reject does nothing.
    bool m_isPrinting = false;
    PagePane *m_pane;
    QComboBox *m_zoom;
    QLineEdit *m_pageBox;
    QAbstractButton *m_first;
    QAbstractButton *m_previous;
    QAbstractButton *m_next;
    QAbstractButton *m_last;
    QWidget *m_toolBar;
};

} // namespace printing
