/*
 * Turns the calls of a report into pages that are drawn at once or kept as commands to be shown or
 * printed later. The methods share a mode, a layout state and one canvas pointer. While the mode
 * is Recording, record() adds the commands it is given to m_pages and reachesCanvas() is false;
 * the replay methods turn such commands back into settings, positions, text and drawings. Getters
 * for fonts and text sizes ask whatever canvas m_canvas points to. It starts at a member of the
 * object, so they have one to ask before the first job.
 */
#pragma once

#include "printing/canvas/imagecanvas.h"
#include "printing/layout/options.h"
#include "printing/layout/pageunits.h"
#include "printing/layout/progress.h"
#include "printing/printer/settings.h"
#include "printing/store/pages.h"

namespace printing {

// Lays out a report: Start, writes and drawings with NewPage between the pages, Quit. Coordinates are in the
// current measure, line widths in printer pixels. Outside a job, and once it is cancelled, whatever would
// change or draw on a page does nothing. Each group below has its file in layout/.
class TMWPrintObject : public PrintOptions, public PrintEvents, public PageUnits, public ReportProgress
{
public:
    static constexpr char Version[] = "Version 4.2";

    explicit TMWPrintObject(QWidget *owner = nullptr);
    ~TMWPrintObject() override;
    void Loaded(); // for the owner to call once it has set the object up

    // job.cpp
    bool Start();
    void NewPage();
    void PageFeed(); // without header, footer, page number and events
    void ClearPageInfo();
    void Quit();
    void CancelPrintJob();
    void Abort();
    // Tells the job's flag and not the mode: m_mode says where output goes, m_printingOk whether
    // the job counts as running.
    bool PrintingStatus() const override { return m_printingOk; }
    int CurrentPageNumber() const;
    void SetAutoPaging(bool on);
    bool AutomaticPaging() const { return m_autoPaging; }
    // Only the pointer is kept, so the caller still owns the canvas and must let it live as long
    // as a job may draw on it.
    void SetPrinterCanvas(ImageCanvas *canvas) { m_imageCanvas = canvas; } // the next job draws there
    Canvas &PrinterCanvas() { return *m_canvas; }
    // The object keeps ownership. Don't hold the pointer beyond the job.
    TMWPages *Pages() const { return m_pages.get(); } // null outside a job

    // paper.cpp. Paper and orientation hold for the running job as long as it has put nothing on a page.
    void SetPaperSize(PaperSizes size);
    void SetOrientation(TPrinterOrientation orientation);
    // This and Orientation() tell what was chosen last, which may differ from the running job's
    // paper when the choice came after its first output.
    PaperSizes PaperSize() const { return m_chosenPaper.size; }
    TPrinterOrientation Orientation() const { return m_chosenPaper.orientation; }
    QString GetPaperSizeArea() const;
    void GetPrinterSpecs(); // takes the printer's paper and orientation
    void SetPrinterSpecs(); // gives it ours, with copies and quality
    void SetMeasure(MeasureType measure);
    void SetScale(double factor);

    // geometry.cpp
    void SetMargins(double top, double bottom, double left, double right);     // from the top left corner
    // Mind the order of the arguments, which is not that of SetMargins, and the meaning of the far
    // edges. On paper 8.5 inches wide, a right margin of one inch is 1 here but 7.5 there.
    void SetPageMargins(double left, double top, double right, double bottom); // each from its own edge
    void SetDetailTopBottom(double top, double bottom);
    double GetYPosition() const; // less the top margin under UseMarginOffset
    // Under UseMarginOffset this is no counterpart of GetYPosition. With a top margin of 1 and the
    // line at 3, the getter returns 2, and passing that 2 back would move the line up to 2. Use
    // SaveCurrentY and RestoreCurrentY to return to a line.
    void SetYPosition(double y); // always from the paper's edge
    void SetTopOfPage();
    void NextLine();
    void NewLines(quint16 number);
    // Taken from the canvas at each call and not cached, so the line heights below and the line
    // counts built on them follow a change of font or canvas.
    int GetLineHeightPixels() const { return m_canvas->TextHeight(); }
    double GetLineHeight() const { return PixelsToMeasurementV(GetLineHeightPixels()); }
    double GetLineHeightInches() const { return PixelsToInchesVertical(GetLineHeightPixels()); }
    double GetLineHeightMM() const { return PixelsToMMVertical(GetLineHeightPixels()); }
    int GetLinesLeft() const; // to the nearest line
    int GetLinesInDetailArea() const;
    // Whole lines only, as the integer division drops the rest: 3320 pixels with lines of 50 give
    // 66, and 20 pixels stay over.
    int GetLinesPerPage() const { return GetPixelsPerPage().height() / GetLineHeightPixels(); }
    int LinesToPixels(int line) const { return GetLineHeightPixels() * std::max(line - 1, 0); }
    void SaveCurrentY();
    void RestoreCurrentY();
    void SetTab(double tab);
    // Converted when read, so the value comes back in the measure of the moment, even if SetTab
    // was called under another one. The indent and the columns work the same way.
    double GetTab() const { return inMeasure(m_state.tab); }
    void SetIndent(double indent);
    double GetIndent() const { return inMeasure(m_state.indent); }
    void CreateColumn(int number, double x, double length);
    double GetColumnLeft(int number) const { return inMeasure(column(number).XPosition); }
    // Columns store a start and a length, so the right edge is derived: a column at 1 inch that is
    // 2.5 inches long ends at 3.5.
    double GetColumnRight(int number) const
    {
        return inMeasure(column(number).XPosition + column(number).Length);
    }
    double GetColumnWidth(int number) const { return inMeasure(column(number).Length); }
    int GetColumnsPerLine() const;

    // fonts.cpp
    void SetFontInfo(const TFont &font);
    void SetFontName(const QString &name);
    void SetFontSize(int points);
    void SetFontStyle(TFontStyles style);
    void SetFontColor(TColor color);
    void SetFontAngle(int degrees); // counter-clockwise
    void SetTransparent(bool transparent);
    void SaveCurrentFont();
    void RestoreCurrentFont();
    // The reference belongs to the canvas in use at the time of the call. Fetch it anew instead of
    // keeping it, because m_canvas can come to point to another canvas.
    TFont &GetFont() { return m_canvas->Font; } // a change made here is recorded too
    QString GetFontName() const { return m_canvas->Font.Name; }
    int GetFontSize() const { return m_canvas->Font.Size; }
    TFontStyles GetFontStyle() const { return m_canvas->Font.Style; }
    TColor GetFontColor() const { return m_canvas->Font.Color; }
    // The angle and the transparency live in the layout state, whereas the other getters of this
    // group read the canvas's font.
    int GetFontAngle() const { return m_state.angle; }
    bool Transparent() const { return m_state.transparent; }
    int GetTextWidth(const QString &text) const { return m_canvas->TextWidth(text); } // pixels
    // The text matters only in being empty or not. Any other text counts as one line, so a text to
    // be wrapped into three lines still gets the height of one.
    int GetTextHeigth(const QString &text) const { return text.isEmpty() ? 0 : GetLineHeightPixels(); }
    // Widths are converted with the horizontal functions and heights with the vertical ones, since
    // a printer's resolution may differ between the two directions. Don't mix them.
    double GetTextWidthInches(const QString &text) const
    {
        return PixelsToInchesHorizontal(GetTextWidth(text));
    }
    double GetTextWidthMM(const QString &text) const { return PixelsToMMHorizontal(GetTextWidth(text)); }
    double GetTextHeigthMM(const QString &text) const { return PixelsToMMVertical(GetTextHeigth(text)); }
    double GetWidthOfText(const QString &text) const { return PixelsToMeasurementH(GetTextWidth(text)); }

    // text.cpp. X and Y may be the sentinels of options.h; an alignment is a TextAlignment.
    void WriteLine(double x, double y, const QString &text);
    void WriteLineAlign(double y, const QString &text, int alignment, double x);
    void WriteLineCenter(double y, const QString &text);
    void WriteLineRight(double y, const QString &text);
    void WriteLineDecimal(double x, double y, const QString &text);
    void WriteLineCenterToX(double x, double y, const QString &text);
    void WriteLineRightToX(double x, double y, const QString &text);

    // columns.cpp
    void WriteLineColumn(int number, double y, const QString &text);
    void WriteLineColumnCenter(int number, double y, const QString &text);
    void WriteLineColumnRight(int number, double y, const QString &text);
    void WriteLineColumnDecimal(int number, double x, double y, const QString &text);
    void WriteLineColumnAlign(int number, double y, const QString &text, int alignment, double x);
    QString ClipText(int number, QString text) const;
    void TextColumnBox(double left, double top, double right, double bottom, int lineWidth, TColor shading,
                       const QString &text, int number, int alignment);
    void TextColumnBox(int lineWidth, TColor shading, const QString &text, int number, int alignment);
    void TextColumnBoxBugFixed(double left, double top, double right, double bottom, int lineWidth,
                               TColor shading, const QString &text, int number, int alignment);

    // wrapping.cpp. `keepY` returns to the current line afterwards; `samePage` keeps the lines together.
    void WrapText(const QString &text, QStringList &lines, double left, double right) const;
    void WriteLineWrap(double left, double right, double y, const QString &text, bool keepY, bool samePage);
    void WriteLineColWrapJust(int number, double y, const QString &text, bool keepY, bool samePage,
                              int alignment);
    void WriteLineColumnWrap(int number, double y, const QString &text, bool keepY, bool samePage,
                             int alignment);
    int WriteLineColumnArray(double y, const QList<int> &numbers, const QList<int> &alignments,
                             const QStringList &texts, bool keepY, bool samePage);
    bool WriteLineColumnArrayTest(double y, const QList<int> &numbers, const QList<int> &alignments,
                                  const QStringList &texts, bool keepY, bool samePage) const;
    void SnakeColumnsOn(const QList<int> &numbers, int first);
    void SnakeColumnsOff();
    // The index selects from the list given to SnakeColumnsOn: with the columns 2, 3 and 5, index
    // 1 means column 3. With the list empty, value() returns 0 instead of failing.
    int SnakeCurrentColumn() const { return m_snakeColumns.value(m_snakeIndex); }
    void WriteSnakeColumn(double y, const QString &text);

    // bands.cpp: header, footer and page number
    void SetHeaderDim(double left, double top, double right, double bottom, bool boxed, int lineWidth,
                      TColor shading);
    void SetFooterDim(double left, double top, double right, double bottom, bool boxed, int lineWidth,
                      TColor shading);
    void SetHeaderInfo(int line, double y, const QString &text, int alignment, const TFont &font);
    void SetFooterInfo(int line, double y, const QString &text, int alignment, const TFont &font);
    void SetPageNumberInfo(double y, const QString &format, int alignment, bool includeTotal,
                           const TFont &font);
    void WriteHeader();
    void WriteFooter();
    void WritePageNumber();

    // pens.cpp
    void SetPenColor(TColor color);
    void SetPenStyle(TPenStyle style);
    void SetPenMode(TPenMode mode);
    void SetLineWidth(int width);
    void SetPenWidth(int width) { SetLineWidth(width); }
    void SetBrushColor(TColor color); // makes a clear brush solid
    void SetBrushStyle(TBrushStyle style);
    TColor GetPenColor() const { return m_canvas->Pen.Color; }
    TPenStyle GetPenStyle() const { return m_canvas->Pen.Style; }
    TPenMode GetPenMode() const { return m_canvas->Pen.Mode; }
    int GetLineWidth() const { return m_canvas->Pen.Width; }
    int GetPenWidth() const { return GetLineWidth(); }
    TColor GetBrushColor() const { return m_canvas->Brush.Color; }
    TBrushStyle GetBrushStyle() const { return m_canvas->Brush.Style; }

    // shapes.cpp
    void DrawLine(double x1, double y1, double x2, double y2, int lineWidth);
    void MoveTo(double x, double y);
    void LineTo(double x, double y);
    void PolyLine(const Values &points);
    // Works on its own copy of the points, so closing the outline leaves the caller's list as it
    // was.
    void Polygon(Values points); // closed, not filled
    void DrawBox(double left, double top, double right, double bottom, int lineWidth);
    void DrawBoxShade(double left, double top, double right, double bottom, int lineWidth, TColor shading);
    void FrameRect(double x1, double y1, double x2, double y2) { DrawBox(x1, y1, x2, y2, 1); }
    void FillRect(double x1, double y1, double x2, double y2);
    void ClearCanvas(TColor color);
    void ClearCanvasArea(double left, double top, double right, double bottom, TColor color);
    void RoundRect(double x1, double y1, double x2, double y2, double cornerWidth, double cornerHeight);
    void Ellipse(double x1, double y1, double x2, double y2);
    void Arc(double x1, double y1, double x2, double y2, double x3, double y3, double x4, double y4);
    void Pie(double x1, double y1, double x2, double y2, double x3, double y3, double x4, double y4);
    void FloodFill(double x, double y, TColor color, TFillStyle style);
    void GradientFill(double x1, double y1, double x2, double y2, TColor first, TColor last, int direction);

    // pictures.cpp
    void PrintGraphic(double x, double y, double width, double height, const QImage &picture);
    void PrintJPEG(double x, double y, double width, double height, const QImage &picture);
    void SetGraphicStoreMode(bool old);

    // replay.cpp, playback.cpp: for the time in which Quit shows or prints the recording
    void PrintPage(const TMWPageList &page, int number, bool actualPrint);
    void PrintFromPreview();
    QSizeF recordedPaperInches() const; // as it lies in the preview
    QImage pictureOfPage(int number, QSize size);

protected:
    virtual void DoAfterNewPage();
    virtual void DoNewPage();

private:
    // Recording is the mode that record() and offsetsText() ask for and that reachesCanvas()
    // excludes. A new mode therefore counts as one that draws and keeps no commands, unless those
    // tests are changed as well.
    enum class Mode { Idle, Recording, Replaying, Direct, Image };

    struct Paper {
        PaperSizes size = PAPER_LETTER;
        TPrinterOrientation orientation = poPortrait;
    };

    // Header and footer have the same shape and share the methods that set them. The page number
    // is a single line and is kept apart, in m_pageNumber.
    struct Band {
        BandBox box; // in the measure in which they were given, as are the lines
        std::array<BandLine, 10> lines;
    };

    // All four are positions, so right and bottom are not widths of margins. On a page 2550 pixels
    // wide with a right margin of 150, right is 2400.
    struct Edges {
        int left, top, right, bottom; // pixels from the paper's top left corner
    };

    class ScopedCanvas;

    bool openCanvas();
    void beginPage();
    void completePage();
    void finishJob();
    void clearJob();
    void fireOnce(const Event &event, bool &fired);
    void fireWithoutPaging(const Event &event);
    bool beginWrite();   // whether the job runs, after OnFirstPage
    bool beginDrawing(); // whether the job runs
    bool isRecording() const { return m_mode == Mode::Recording; }
    // Both conditions are needed: a page may be in hand while its content goes only into the
    // recording, and outside a page there is nothing to draw on.
    bool reachesCanvas() const { return m_pageIsPrinting && !isRecording(); }
    // Callers needn't ask for the mode first, as this does nothing unless a recording runs. That
    // also keeps a replay from adding commands to the pages it is reading. Commands without data
    // leave out the fields and store a monostate.
    template<typename Fields = std::monostate>
    void record(CommandSet code, Fields fields = {})
    {
        if (isRecording())
            m_pages->Add(code, std::move(fields));
    }
    void recordFont();
    PageStart pageStart();

    void writePrinterSettings(Paper paper);
    void restorePrinterSettings();
    void takeChosenPaper();
    void followChosenPaper();
    void ReadPageMetrics();

    Edges margins() const;
    void setMarginInches(Corners given);
    const TMWColumn &column(int number) const;

    // True only while recording. A replay or direct drawing gets no margin offset through this
    // test, so a recorded text isn't shifted for a second time by it.
    bool offsetsText() const { return UseMarginOffset && isRecording(); }
    int textLeft(double inches) const;
    int textTop(double inches);
    void putText(QPoint place, const QString &text);
    void writeAtPixel(int x, double y, const QString &text);
    void writeWithoutTab(int x, double y, const QString &text);
    // With ClipColumns off the text passes unchanged and the column number isn't looked at, so a
    // long text may run beyond its column.
    QString clipped(int number, const QString &text) const
    {
        return ClipColumns ? ClipText(number, text) : text;
    }

    QStringList wrapped(const QString &text, double left, double right) const;
    void beginLines(double y, qsizetype count, bool keepY, bool samePage);
    void breakPage(bool keepY);
    void advanceSnake();

    // One method serves header and footer: the band says what to change, and the code tells the
    // recording which of the two it was.
    void setBandBox(Band &band, CommandSet code, BandBox box);
    void setBandLine(Band &band, CommandSet code, BandLine line);
    void drawBandBox(const BandBox &box);

    QPointF offset(double x, double y) const;
    QPoint onCanvas(QPointF point) const;
    Corners inchesOfArea(QPointF corner, QPointF opposite) const;
    void drawOutline(const Corners &box, int lineWidth);
    void drawSector(CommandSet code, const Values &points);
    void drawPicture(const TMWGraphic &graphic);

    // Each of the first three returns whether the command was one of its kind.
    bool replaySetting(const TMWPrintCommand &command);
    bool replayPosition(const TMWPrintCommand &command);
    bool replayText(const TMWPrintCommand &command);
    // Returns nothing, unlike the three before it, because it is meant for the commands that none
    // of them has claimed.
    void replayDrawing(const TMWPrintCommand &command);
    void replayWrite(const TMWText &recorded, const QString &text);
    int replayPageNumber(const TMWPageList &page, int at, int number);
    Result<void> printRecording(const QPageRanges &ranges);

    Mode m_mode = Mode::Idle;
    bool m_printingOk = false;
    bool m_pageIsPrinting = false;
    bool m_hasOutput = false;
    bool m_isQuitting = false;
    bool m_autoPaging = false;
    bool m_inDetailPrinting = false;
    bool m_firstPageDone = false;
    bool m_lastPageDone = false;

    // Kept apart from m_jobPaper so that a choice made too late for the running job can wait for
    // the next one without disturbing the pages already begun.
    Paper m_chosenPaper;
    Paper m_jobPaper;
    TPrinterOrientation m_recordedOrientation = poPortrait;
    // Holds the complete settings, copies and quality included, so that restoring them undoes more
    // than a change of paper. Empty means that none are held.
    std::optional<PrinterSettings> m_printersOwnSettings;

    Canvas m_measuringCanvas{screenResolution};
    // Never owns its canvas. At first it points into this very object, so a copy made member by
    // member would draw on the canvas of another; the unique_ptr in m_pages already rules out
    // copying.
    Canvas *m_canvas = &m_measuringCanvas;
    ImageCanvas *m_imageCanvas = nullptr;
    std::unique_ptr<TMWPages> m_pages;

    LayoutState m_state;
    TFont m_recordedFont;
    std::vector<double> m_savedLines;
    std::vector<TFont> m_savedFonts;
    Band m_header;
    Band m_footer;
    BandLine m_pageNumber;
    QList<int> m_snakeColumns; // empty: off
    qsizetype m_snakeIndex = 0;

    static constexpr size_t stackDepth = 10; // a save beyond it only counts
    // Being in pixels, it shrinks on paper as the resolution grows: 0.04 inch at 100 pixels per
    // inch, less than 0.01 inch at 600.
    static constexpr int columnPadding = 4;  // pixels
};

} // namespace printing
