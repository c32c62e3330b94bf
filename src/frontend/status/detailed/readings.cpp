/*
 * Fetches the engine's texts for one channel and shows them in three tables: present values, loop
 * counters and auxiliary inputs. DetailedTexts::of fills request records from the operator's unit
 * settings, lets the engine write its strings into them and returns them as Qt texts. Readings
 * builds its tables once, and their cells look into m_shown whenever they are asked for. showTexts
 * therefore replaces that copy first and refreshes the models afterwards. Nothing here polls: new
 * values appear when a caller passes fresh texts to showTexts.
 */
#include "frontend/status/detailed/readings.h"

#include "frontend/startup/engine/dll.h"
#include "frontend/startup/state/state.h"
#include "platform/texts/text.h"
#include "widgets/fields/controls.h"
#include "widgets/views/table.h"

namespace frontend {
namespace {

using namespace widgets;
using records::DetailedText;

struct Line {
    const char *caption;
    DetailedText text;
};

// The tab's tables. A further value is a line here.
constexpr Line readingLines[] = {
    {"Voltage", DetailedText::Voltage},    {"Current", DetailedText::Current},
    {"Power", DetailedText::Power},        {"Resistance", DetailedText::Resistance},
    {"Test time", DetailedText::TestTime}, {"Step time", DetailedText::StepTime},
    {"Step", DetailedText::Step},          {"Cycle", DetailedText::Cycle},
};
constexpr Line counterLines[] = {
    {"Capacity", DetailedText::Capacity},
    {"-> ½ Cycle", DetailedText::HalfCycleCapacity},
    {"-> Last ½ Cycle", DetailedText::LastHalfCycleCapacity},
    {"Energy", DetailedText::Energy},
    {"-> ½ Cycle", DetailedText::HalfCycleEnergy},
    {"-> Last ½ Cycle", DetailedText::LastHalfCycleEnergy},
    {"", DetailedText::RangeType},
    {"", DetailedText::SlowRelay},
};
constexpr Line loopLines[] = {
    {"Loop 1", DetailedText::Loop1},
    {"Loop 2", DetailedText::Loop2},
    {"Loop 3", DetailedText::Loop3},
    {"Loop 4", DetailedText::Loop4},
};
// The two lists stand side by side in one table, so the longer one sets the height. Both have 8
// lines, which gives 8 rows; a ninth line in one would leave blank cells beside it in the other.
constexpr int readingRows = int(std::max(std::size(readingLines), std::size(counterLines)));
constexpr int loopRows = int(std::size(loopLines));
constexpr char widestValue[] = "-0.000000 mOhm";

// Serves both record types, as they share these fields. A unit flag of 0 asks for the milli unit,
// so AmpFlag 0 turns MilliAmps on, whereas ScientificAnnotation has to be exactly 1. Fields not
// named here start out value-initialised.
template<typename Record>
Record requestFor(int channel)
{
    Record record{};
    record.Channel = qint16(channel);
    record.MilliAmps = records::wordBool(settings().AmpFlag == 0);
    record.MilliVolts = records::wordBool(settings().VoltFlag == 0);
    record.MilliWatts = records::wordBool(settings().WattFlag == 0);
    record.Scientific = records::wordBool(settings().ScientificAnnotation == 1);
    return record;
}

// Keeps what stands before the first zero character: "3.7 V", a zero and leftover characters give
// "3.7 V". A text without a zero stays whole.
QString upToZero(const records::ScreenText &field)
{
    return platform::fieldText(field).section(QChar(0), 0, 0);
}

Column captions(std::span<const Line> lines)
{
    // The span is copied, but not the lines behind it, so those must outlive the model, as the
    // constexpr tables above do. Reading the palette for each cell lets a changed theme take
    // effect at the next drawing.
    return {.cell = [lines](int row) {
        const QPalette theme = QApplication::palette();
        const QString caption = row < std::ssize(lines) ? lines[size_t(row)].caption : "";
        return Cell(caption, theme.color(QPalette::ButtonText), theme.color(QPalette::Button));
    }};
}

Column values(const DetailedTexts &shown, std::span<const Line> lines, const QString &widest)
{
    // Captures the texts by reference: the object must outlive the model and be overwritten in
    // place, as showTexts does with m_shown.
    return {.cell =
                [&shown, lines](int row) {
                    return row < std::ssize(lines) ? Cell(shown.at(lines[size_t(row)].text)) : Cell();
                },
            .alignment = Qt::AlignRight,
            .widest = widest};
}

// Without headings, and just as large as its cells.
QTableView *fixedTable(const QString &name, TableModel *model, int rows)
{
    // The rows must be there before the header's length is measured below, or the fixed size would
    // leave no room for them.
    model->refresh(rows);
    QTableView *view = tableView(name, model);
    view->horizontalHeader()->hide();
    view->setSelectionMode(QAbstractItemView::NoSelection);
    view->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    view->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    view->verticalHeader()->setMinimumSectionSize(view->fontMetrics().height());
    // A quarter more than the font's height: 16 pixels give rows of 20.
    view->verticalHeader()->setDefaultSectionSize(view->fontMetrics().height() * 5 / 4);
    view->setFixedSize(QSize(view->horizontalHeader()->length(), view->verticalHeader()->length())
                       + 2 * QSize(view->frameWidth(), view->frameWidth()));
    return view;
}

} // namespace

DetailedTexts DetailedTexts::of(int channel)
{
    auto screen = requestFor<records::DetailedScreenRecord>(channel);
    dll::GetDetailedScreenStrings(&screen);
    DetailedTexts made{.textColor = screen.ForeColor, .backColor = screen.BackColor};
    // Keeps the record's order, because DetailedTexts::at takes the number of a DetailedText as
    // the index into this list.
    for (const records::ScreenText &text : screen.Texts)
        made.texts << upToZero(text);

    auto input = requestFor<records::AuxScreenRecord>(channel);
    // The count comes from the screen record, so that call has to precede this loop. One request
    // record serves every input, with a new index each time.
    for (qint16 index = 0; index < screen.AuxCount; ++index) {
        input.AuxIndex = index;
        dll::GetDetailedScreenAuxString(&input);
        made.auxInputs.push_back({input.AbsAuxPos, upToZero(input.Text)});
    }
    return made;
}

Readings::Readings()
{
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(makeReadingGrid(), 0, Qt::AlignTop);
    layout->addWidget(column({label("Label20", "Loop count remaining"), makeLoopGrid(), stretch}));
    QLabel *auxCaption = label("Label21", "Auxiliary inputs");
    auxCaption->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    QWidget *auxInputs = column({auxCaption, makeAuxGrid()});
    layout->addWidget(auxInputs);
    layout->addStretch();
    // The table is built even if it stays hidden, so showTexts can refresh its model without a
    // check for boards.
    if (settings().Auxiliary_Input_Boards < 1)
        auxInputs->hide();
}

QWidget *Readings::makeReadingGrid()
{
    m_readings = new TableModel({captions(readingLines), values(m_shown, readingLines, widestValue),
                                 captions(counterLines), values(m_shown, counterLines, widestValue)});
    return fixedTable("ReadingGrid", m_readings, readingRows);
}

QWidget *Readings::makeLoopGrid()
{
    m_loops = new TableModel({captions(loopLines), values(m_shown, loopLines, "00000000")});
    return fixedTable("LoopGrid", m_loops, loopRows);
}

QWidget *Readings::makeAuxGrid()
{
    const auto rightAligned = [](const QString &title, const QString &widest, std::function<Cell(int)> cell) {
        return Column{.title = title, .cell = std::move(cell), .alignment = Qt::AlignRight, .widest = widest};
    };
    // The last two columns index auxInputs without a range check, so the model's row count must
    // agree with the list's size.
    m_auxInputs = new TableModel(
        {rightAligned("#", "000", [](int row) { return QString::number(row + 1); }),
         rightAligned("Aux #", "0000",
                      [this](int row) { return QString::number(m_shown.auxInputs[row].AbsAuxPos); }),
         rightAligned("Value", widestValue, [this](int row) { return m_shown.auxInputs[row].text; })});
    QTableView *view = tableView("AuxGrid", m_auxInputs);
    view->setSelectionMode(QAbstractItemView::NoSelection);
    view->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Ignored);
    view->setFixedWidth(view->horizontalHeader()->length() + 2 * view->frameWidth()
                        + view->style()->pixelMetric(QStyle::PM_ScrollBarExtent));
    view->horizontalHeader()->setStretchLastSection(true);
    return view;
}

void Readings::showTexts(const DetailedTexts &texts)
{
    m_shown = texts;
    m_readings->refresh(readingRows);
    m_loops->refresh(loopRows);
    // The number of inputs can differ from one call to the next, unlike the fixed rows of the
    // other two tables.
    m_auxInputs->refresh(int(m_shown.auxInputs.size()));
}

} // namespace frontend
