/*
 * A print job runs from Start() to Quit() here. Start() chooses between drawing on an image,
 * printing directly and recording, then opens the first page. NewPage() completes a page and
 * begins the next. Quit() completes the last page, lets finishJob() end the printer's document or
 * replay the recording, and returns to Idle through clearJob(). m_printingOk is the switch they
 * share: a cancelled job clears it, and drawing and page changes then stop.
 */
#include "printing/layout/failures.h"
#include "printing/printer/printer.h"
#include "printing/printobject.h"
#include "printing/windows/preview.h"
#include "widgets/windows/dialog.h"

#include <QScopedValueRollback>

namespace printing {

TMWPrintObject::TMWPrintObject(QWidget *owner)
{
    DisplayParent = owner;
}

TMWPrintObject::~TMWPrintObject()
{
    // An exception must not leave a destructor, so the handler's are caught and told. It runs
    // before clearJob() and still finds the job's data.
    if (OnDestroy)
        tellingOfExceptions(nullptr, OnDestroy);
    clearJob();
}

void TMWPrintObject::Loaded()
{
    if (OnCreate)
        tellingOfExceptions(nullptr, OnCreate);
}

bool TMWPrintObject::Start()
{
    if (m_isQuitting)
        return false;
    if (m_mode != Mode::Idle) { // its report gave up without Quit; the controls are already the new job's
        const QScopedValueRollback bar(ProgressBar);
        const QScopedValueRollback caption(ProgressCaption);
        clearJob();
    }
    if (!openCanvas())
        return false;

    m_printingOk = m_pageIsPrinting = true;
    m_hasOutput = m_firstPageDone = m_lastPageDone = false;
    m_inDetailPrinting = DetailAreaPrintingOnly;
    m_scale = 1;
    // The style is reset before beginPage(), which copies font, pen and brush as the page's
    // starting point.
    m_canvas->resetStyle();
    m_canvas->setScale(1);
    m_pages = std::make_unique<TMWPages>();
    m_pages->FromPage = m_pages->ToPage = 1;
    beginPage();
    takeChosenPaper();
    beginProgress(m_mode != Mode::Image);

    SetPageMargins(GetGutterLeft(), GetGutterTop(), GetGutterRight(), GetGutterBottom());
    SetDetailTopBottom(GetGutterTop(), GetPageHeight() - GetGutterBottom());
    // SetDetailTopBottom() has just moved the position to a line above the area; a job starts at
    // zero instead.
    m_state.last = {};
    // Assigns the value it already has, for the sake of the command that enters the recording.
    SetAutoPaging(m_autoPaging);
    return true;
}

bool TMWPrintObject::openCanvas()
{
    if (m_imageCanvas) {
        m_mode = Mode::Image;
        // The image canvas serves one job; after the exchange the next Start() goes to the printer
        // or a recording.
        m_canvas = std::exchange(m_imageCanvas, nullptr);
        return true;
    }
    Printer().Refresh();
    const Result<PrinterSettings> own = Printer().settings();
    if (!own) {
        tell(own.error());
        return false;
    }
    if (PrintDirect) {
        Printer().Title = Title.isEmpty() ? "***" : Title;
        const Result<bool> begun = Printer().BeginDoc();
        if (!begun)
            tellFailure(begun.error());
        // BeginDoc() can fail with an error or merely return false. Both end the start, but just
        // the error is told.
        if (!begun.value_or(false))
            return false;
        m_canvas = &Printer().Canvas();
    }
    // Set after everything that can fail, so an unsuccessful start leaves the mode at Idle.
    m_mode = PrintDirect ? Mode::Direct : Mode::Recording;
    m_printersOwnSettings = *own;
    return true;
}

PageStart TMWPrintObject::pageStart()
{
    // The page start already holds this font, so recordFont() has to record just what differs from
    // it.
    m_recordedFont = m_canvas->Font;
    return {m_canvas->Font, m_canvas->Pen, m_canvas->Brush, m_state};
}

void TMWPrintObject::beginPage()
{
    m_pages->NewPage(pageStart());
    ++m_pages->TotalPages;
}

void TMWPrintObject::completePage()
{
    WriteHeader();
    WriteFooter();
    WritePageNumber();
    DoNewPage();
}

void TMWPrintObject::NewPage()
{
    if (m_mode == Mode::Image || !beginDrawing())
        return;
    m_inDetailPrinting = false;
    // Kept for direct printing without automatic paging, where the text goes on at the same height
    // after the page change. The header and the handlers may move the position meanwhile.
    const double line = m_state.last.y();
    // Header, footer and both page events may change the font. It is restored after AfterNewPage,
    // so the report goes on with its own.
    SaveCurrentFont();
    completePage();
    if (isRecording() || AutoPageFeed)
        PageFeed();
    if (isRecording() || m_autoPaging)
        SetTopOfPage();
    else
        m_state.last = {PixelsToInchesHorizontal(margins().left), line};
    DoAfterNewPage();
    RestoreCurrentFont();
    m_inDetailPrinting = DetailAreaPrintingOnly;
}

void TMWPrintObject::PageFeed()
{
    if (!beginDrawing())
        return;
    // A recording gets a new page in memory, direct printing a new sheet; in other modes nothing
    // happens.
    if (isRecording())
        beginPage();
    else if (m_mode == Mode::Direct)
        Printer().NewPage();
}

void TMWPrintObject::ClearPageInfo()
{
    if (m_pages)
        m_pages->ClearPage(pageStart());
}

int TMWPrintObject::CurrentPageNumber() const
{
    if (isRecording())
        return m_pages->Count();
    return m_mode == Mode::Direct || m_canvas == &Printer().Canvas() ? Printer().PageNumber() : 1;
}

void TMWPrintObject::SetAutoPaging(bool on)
{
    record(on ? commAutoPageTrue : commAutoPageFalse);
    m_autoPaging = on;
}

void TMWPrintObject::DoNewPage()
{
    if (m_printingOk)
        fireWithoutPaging(OnNewPage);
}

void TMWPrintObject::DoAfterNewPage()
{
    fireWithoutPaging(AfterNewPage);
}

void TMWPrintObject::fireWithoutPaging(const Event &event)
{
    if (!event)
        return;
    // A handler that writes past the end of the page must not start another page change inside
    // this one. The rollback also holds if the handler throws.
    const QScopedValueRollback paging(m_autoPaging, false);
    event();
}

void TMWPrintObject::fireOnce(const Event &event, bool &fired)
{
    // The flag is set before the event runs. Its handler usually writes, which leads through
    // beginWrite() back to here and would otherwise fire it again without end.
    if (event && m_mode != Mode::Image && !std::exchange(fired, true))
        fireWithoutPaging(event);
}

bool TMWPrintObject::beginWrite()
{
    if (m_printingOk)
        fireOnce(OnFirstPage, m_firstPageDone);
    return beginDrawing();
}

bool TMWPrintObject::beginDrawing()
{
    m_hasOutput = true;
    return m_printingOk;
}

void TMWPrintObject::Quit()
{
    if (m_isQuitting) // a cancel button was served while the pages were printed
        return;
    // Read now, since clearJob() sets the mode to Idle before the last test needs it.
    const bool drewImage = m_mode == Mode::Image;
    {
        const QScopedValueRollback quitting(m_isQuitting, true);
        completeProgress();
        if (m_printingOk && !drewImage) {
            m_inDetailPrinting = false;
            // Caught apart from finishJob(), so an error on the last page does not keep the
            // finished pages from being shown or printed.
            tellingOfExceptions("Error in completing last page.", [this] {
                completePage();
                fireOnce(OnLastPage, m_lastPageDone);
            });
        }
        hideProgress();
        tellingOfExceptions("Error showing/printing final report.", [this] { finishJob(); });
        clearJob();
    }
    // Called after m_isQuitting is back to false, so the handler can start the next job.
    if (PrintDone && !drewImage)
        PrintDone();
}

void TMWPrintObject::finishJob()
{
    if (m_mode == Mode::Direct) {
        if (const Result<void> printed = Printer().EndDoc(); !printed)
            tellFailure(printed.error());
    }
    // A cancelled recording is neither shown nor printed.
    if (!isRecording() || !m_printingOk)
        return;
    // The mode changes before anything is played, so that the replay is not taken for a recording.
    m_mode = Mode::Replaying;
    m_pages->FromPage = 1;
    m_pages->ToPage = m_pages->Count();
    const QScopedValueRollback paging(m_autoPaging, false);
    // Recorded positions are in inches, so the measure has to be inches while they are played. The
    // other rollbacks undo what the played commands change in settings that outlast the job.
    const QScopedValueRollback measure(m_measure, mtInches);
    const QScopedValueRollback transparent(m_state.transparent);
    const QScopedValueRollback indent(m_state.indent);
    if (!Preview)
        return PrintFromPreview();
    TPreviewForm preview(*this);
    preview.setWindowState(Qt::WindowMaximized);
    widgets::runModal(preview);
}

void TMWPrintObject::CancelPrintJob()
{
    using platform::Button;
    if (!m_printingOk)
        return;
    const platform::Message question{.text = "Abort printing?",
                                     .severity = platform::Severity::Question,
                                     .buttons = {Button::Yes, Button::No}};
    if (PromptOnCancel && platform::ask(question) != Button::Yes)
        return;
    // Cleared before OnCancel runs, so the handler already finds the job stopped.
    m_printingOk = false;
    if (OnCancel)
        OnCancel();
}

void TMWPrintObject::Abort()
{
    CancelPrintJob();
    // If the user answers No, the job goes on and Quit() is not called.
    if (!m_printingOk)
        Quit();
}

void TMWPrintObject::clearJob()
{
    // Has to come before the mode is reset, which is what tells that a printer document may be
    // open.
    if (m_mode == Mode::Direct)
        Printer().Abort();
    m_mode = Mode::Idle;
    m_printingOk = m_pageIsPrinting = false;
    // Between jobs the canvas pointer stays valid.
    m_canvas = &m_measuringCanvas;
    m_pixelsPerInch = screenResolution;
    m_pages.reset();
    // Indent and transparency can be set between jobs and are kept; the rest of the state returns
    // to its defaults.
    m_state = {.indent = m_state.indent, .transparent = m_state.transparent};
    m_savedLines.clear();
    m_savedFonts.clear();
    m_header = m_footer = {};
    m_pageNumber = {};
    m_snakeColumns.clear();
    dropProgress();
    restorePrinterSettings();
}

} // namespace printing
