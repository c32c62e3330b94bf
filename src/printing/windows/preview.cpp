/*
 * Shows the recorded pages of a report in a scrolling pane and turns buttons, keys, zoom and the
 * page box into moves of that pane. showPageNumber sets the current page, along with the page box
 * and the paging buttons. It is called when the scroll bar moves, with a page worked out from the
 * position, and again by goTo, with the page that was asked for. Key presses go through
 * eventFilter before the control with the focus sees them. While printing runs, the tool bar is
 * disabled and reject does nothing.
 */
#include "printing/windows/preview.h"

#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "printing/printobject.h"
#include "printing/windows/glowbutton.h"
#include "printing/windows/pagepane.h"
#include "widgets/fields/controls.h"
#include "widgets/program.h"

#include <QApplication>
#include <QBoxLayout>
#include <QKeyEvent>
#include <QScrollBar>
#include <QTimer>

namespace printing {

TPreviewForm::TPreviewForm(TMWPrintObject &report)
    : Dialog("PreviewForm", "Print Preview", QApplication::activeWindow()),
      m_report(report),
      m_pageCount(report.Pages()->TotalPages)
{
    const QString pages = QString::number(m_pageCount) + (m_pageCount == 1 ? " page" : " pages");
    setWindowTitle(report.Title + " [" + pages + "]");
    // No dialog to the window manager, which wouldn't maximise one.
    setWindowFlags(Qt::Window);
    layout()->setContentsMargins({});
    content()->setSpacing(0);

    // The tool bar comes first, as moves of the pane's scroll bar are shown in its page box and
    // buttons.
    m_toolBar = add(toolBar());
    m_pane =
        add(new PagePane(m_pageCount, [this](int page, QSize size) { return pictureOf(page, size); }), 1);
    m_pane->setObjectName("PreviewPane");
    m_pane->setMinimumWidth(480);
    m_pane->setFocus();
    connect(m_pane->verticalScrollBar(), &QScrollBar::valueChanged, this,
            [this] { showPageNumber(m_pane->currentPage()); });
    // The keys + and - change the index as well, so the zoom hangs on the index. `activated` comes
    // just when the user picks an entry, and then the pane gets the focus back.
    connect(m_zoom, &QComboBox::currentIndexChanged, this, &TPreviewForm::applyZoom);
    connect(m_zoom, &QComboBox::activated, m_pane, qOverload<>(&QWidget::setFocus));

    for (QWidget *control : m_toolBar->findChildren<QWidget *>(Qt::FindDirectChildrenOnly))
        control->installEventFilter(this);
    m_pane->installEventFilter(this);
    installEventFilter(this);
    // Gives the pane its first real page size; until now it was 1 by 1.
    applyZoom();
}

QWidget *TPreviewForm::toolBar()
{
    using namespace widgets;
    auto *printButton =
        glowButton("btnPrint", "&Print", "document-print", "print document", [this] { print(); });
    // applyZoom uses the index of the entry to look up ScaleAmount, so the two lists must keep the
    // same order and length.
    m_zoom = choice("ZoomFactor", {"60 %", "70 %", "80 %", "90 %", "100 %", "120 %", "140 %"},
                    m_report.StartPercent);
    m_first = glowButton("btnFirst", {}, "go-first", "first page", [this] { goTo(1); });
    m_previous = glowButton("btnPrevious", {}, "go-previous", "previous page", [this] { step(-1); });
    m_pageBox = textField("PgNumb");
    m_pageBox->setAlignment(Qt::AlignCenter);
    m_pageBox->setFixedWidth(fontMetrics().horizontalAdvance("0000000"));
    m_next = glowButton("btnNext", {}, "go-next", "next page", [this] { step(1); });
    m_last = glowButton("btnLast", {}, "go-last", QString("last page (%1)").arg(m_pageCount),
                        [this] { goTo(m_pageCount); });
    auto *closeButton =
        glowButton("btnClose", "&Close", "window-close", "close preview", [this] { reject(); });

    QWidget *bar = row({printButton, label("ZoomLabel", "ZOOM"), m_zoom, m_first, m_previous, m_pageBox,
                        m_next, m_last, stretch, closeButton});
    bar->layout()->setContentsMargins(4, 2, 18, 2);
    return bar;
}

QAbstractButton *TPreviewForm::glowButton(const QString &name, const QString &caption, const QString &icon,
                                          const QString &hint, std::function<void()> clicked)
{
    auto *button = new TTMWGlowButton(caption);
    button->setObjectName(name);
    button->setToolTip(hint);
    button->SetGlyph(widgets::icon(icon).pixmap(16));
    connect(button, &QAbstractButton::clicked, this, std::move(clicked));
    return button;
}

QImage TPreviewForm::pictureOf(int page, QSize size)
{
    try {
        return m_report.pictureOfPage(page, size);
    } catch (const std::exception &) {
        // No box may open while the pane paints.
        QTimer::singleShot(0, this, [] { platform::notify({"There was an error displaying the page."}); });
        // The pane keeps this empty picture like any other, so the message doesn't return at each
        // repaint.
        return {};
    }
}

void TPreviewForm::applyZoom()
{
    // Saved first, because the new page size changes the scroll range. That can move the bar,
    // whose signal overwrites m_page.
    const int page = m_page;
    const double scale = TMWPages::ScaleAmount.at(m_zoom->currentIndex()) / 100.0;
    // At 80 % a side of 10 inches becomes 8 * screenResolution pixels.
    m_pane->setPageSize((m_report.recordedPaperInches() * screenResolution * scale).toSize());
    goTo(page);
}

void TPreviewForm::goTo(int page)
{
    // The order matters: scrolling may signal a different page. With ten pages, three of them in
    // sight, going to page 9 reaches the end of the range and reports 10; the second call puts 9
    // back.
    m_pane->showPage(page);
    showPageNumber(page);
}

void TPreviewForm::step(int pages)
{
    // The target is worked out before scrolling, which can change m_page. stepPages keeps the
    // place within the page, so from the middle of page 1 the reader lands in the middle of page
    // 2. goTo steps in when the scrolling ended on another page.
    const int page = std::clamp(m_page + pages, 1, m_pageCount);
    m_pane->stepPages(pages);
    // Where several pages fit into the window, the position alone can't tell them apart.
    if (m_page != page)
        goTo(page);
}

// An empty box means page 1, and numbers out of range go to the nearest page: of 12 pages, 0 gives
// 1 and 99 gives 12. Text that can't be read as a number is reported, and the current page returns
// to the box.
void TPreviewForm::leavePageBox()
{
    const std::optional<qint32> typed =
        m_pageBox->text().isEmpty() ? 1 : platform::parseInt(m_pageBox->text());
    if (typed)
        return goTo(std::clamp(*typed, 1, m_pageCount));
    platform::notify({"Error in page number.\n'" + m_pageBox->text() + "' is not a valid integer value"});
    showPageNumber(m_page);
}

void TPreviewForm::showPageNumber(int page)
{
    m_page = page;
    // setText also clears the modified flag, by which eventFilter tells typed text from a number
    // put there by the program.
    m_pageBox->setText(QString::number(page));
    // The new text has lost its selection; selecting it again lets the next digit replace it.
    if (m_pageBox->hasFocus())
        m_pageBox->selectAll();
    m_first->setEnabled(page > 1);
    m_previous->setEnabled(page > 1);
    m_next->setEnabled(page < m_pageCount);
    m_last->setEnabled(page < m_pageCount);
}

void TPreviewForm::print()
{
    // Printing processes events: meanwhile nothing may print again or close the window.
    const auto setPrinting = [this](bool printing) {
        m_isPrinting = printing;
        // The pane takes the focus before the tool bar is disabled, since a disabled control can't
        // keep it.
        m_pane->setFocus();
        m_toolBar->setEnabled(!printing);
        setCursor(printing ? Qt::WaitCursor : Qt::ArrowCursor);
    };
    setPrinting(true);
    m_report.PrintFromPreview();
    // Must come before the call of reject below, which would otherwise be ignored.
    setPrinting(false);
    if (!m_report.PrintingStatus()) // cancelled: there is nothing left to show
        reject();
}

// Escape, the close button and a cancelled print all end here, so this one test keeps the window
// open while printing.
void TPreviewForm::reject()
{
    if (!m_isPrinting)
        Dialog::reject();
}

// The keys that work wherever the focus is.
bool TPreviewForm::takeKey(const QKeyEvent &event)
{
    // True means the key is used up. The keys handled here are therefore lost to the focused
    // control: arrows scroll even from the zoom box, and Home in the page box goes to page 1. At
    // either end of the zoom list, + or - leaves the index unchanged, and no signal follows.
    const int key = event.key();
    if (key == Qt::Key_Escape)
        reject();
    else if (key == Qt::Key_PageUp || key == Qt::Key_PageDown)
        step(key == Qt::Key_PageUp ? -1 : 1);
    else if (key == Qt::Key_Home || key == Qt::Key_End)
        goTo(key == Qt::Key_Home ? 1 : m_pageCount);
    else if (key == Qt::Key_Up)
        m_pane->verticalScrollBar()->triggerAction(QScrollBar::SliderSingleStepSub);
    else if (key == Qt::Key_Down)
        m_pane->verticalScrollBar()->triggerAction(QScrollBar::SliderSingleStepAdd);
    else if (key == Qt::Key_Plus || key == Qt::Key_Minus)
        m_zoom->setCurrentIndex(
            std::clamp(m_zoom->currentIndex() + (key == Qt::Key_Plus ? 1 : -1), 0, m_zoom->count() - 1));
    else
        return false;
    return true;
}

// The page box takes only digits, so whoever enters it types over what stands there.
bool TPreviewForm::eventFilter(QObject *watched, QEvent *event)
{
    const bool inPageBox = watched == m_pageBox;
    // Selecting waits for the event loop, because a mouse click that brings the focus would clear
    // the selection again. Text already typed by then is left alone.
    if (inPageBox && event->type() == QEvent::FocusIn)
        QTimer::singleShot(0, m_pageBox, [this] {
            if (!m_pageBox->isModified())
                m_pageBox->selectAll();
        });
    // Leaving the box by mouse or Tab takes the typed number just as Enter does.
    if (inPageBox && event->type() == QEvent::FocusOut && m_pageBox->isModified())
        leavePageBox();
    if (event->type() != QEvent::KeyPress)
        return false;

    const auto &press = *static_cast<QKeyEvent *>(event);
    if (takeKey(press))
        return true;
    if (!inPageBox || press.key() == Qt::Key_Tab || press.key() == Qt::Key_Backtab)
        return false;
    if (press.key() == Qt::Key_Return || press.key() == Qt::Key_Enter) {
        // Taking the number first clears the modified flag, so the loss of focus that follows
        // doesn't take it a second time.
        leavePageBox();
        m_pane->setFocus();
    }
    // True swallows the key. Digits alone reach the box from here; letters, Backspace and Delete
    // don't.
    return press.key() < Qt::Key_0 || press.key() > Qt::Key_9;
}

} // namespace printing
