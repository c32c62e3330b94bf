/*
 * Builds the strip of three group boxes at the foot of the window and feeds them with legends,
 * link rates and system status. The constructor creates the widgets once, and the show methods
 * later change only their contents, so callers may repeat them freely. The message field does
 * double duty: it holds the status text, and its ground is what showWaiting flashes and endWaiting
 * turns grey, without touching the text.
 */
#include "frontend/status/window/infopanel.h"

#include "controls/progressbar.h"
#include "frontend/startup/state/channelcells.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QGridLayout>
#include <QGroupBox>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QStackedWidget>

namespace frontend {
namespace {

using namespace widgets;

struct RateRow {
    const char *caption;
    int fullBar;
};
// Index ties these rows to m_rates and to the order in which showRates lists its values, so the
// three change together. fullBar is the rate that fills a bar: 750 fills half of the first one.
constexpr RateRow rateRows[] = {{"Status", 1500}, {"Data points", 1000}, {"Test steps", 50}};
// QColor ignores the alpha bits of a QRgb, so these come out opaque although their top byte is
// zero.
constexpr QRgb green = 0x00FF00, lightGrey = 0xC0C0C0;

// The style sheet of the box around it keeps the viewport from following the field.
void setGround(QPlainTextEdit &message, const QColor &ground)
{
    setColors(message, Qt::black, ground);
    // Has to follow setColors, because it copies the palette that was just changed.
    message.viewport()->setPalette(message.palette());
}

QWidget *box(const QString &name, const QString &caption, QWidget *content)
{
    QWidget *frame = group(caption, content);
    frame->setObjectName(name);
    // Worked out once from the palette at construction, so a later change of palette doesn't reach
    // the title.
    frame->setStyleSheet(QString("QGroupBox::title { color: %1; }")
                             .arg(readableOn(frame->palette().color(QPalette::Window), Qt::blue).name()));
    return frame;
}

QWidget *legends()
{
    using enum records::Mode;
    // The grounds come from modeColor and stateLook, so a colour changed there changes in the
    // legend, too.
    const auto onMode = [](const char *text, records::Mode mode) {
        return StateLook{text, 0, modeColor(mode)};
    };
    const auto ofState = [](const char *text, ChannelState state) {
        return StateLook{text, stateLook(state).textColor, stateLook(state).backColor};
    };
    const StateLook items[] = {onMode("Charge", Charge),
                               onMode("Discharge", Discharge),
                               onMode("Rest", Rest),
                               onMode("ECC - ELC", ExternalCharge),
                               onMode("EnvChamber", WaitingForChamber),
                               {"FRA", 0, stateLook(ChannelState::EDA).backColor},
                               ofState("Complete", ChannelState::Completed),
                               ofState("Problem", ChannelState::Problem)};
    constexpr int rows = 3;
    auto *all = new QWidget;
    auto *grid = new QGridLayout(all);
    grid->setContentsMargins({});
    grid->setSpacing(2);
    for (int index = 0; const StateLook &item : items) {
        QLabel *legend = label(QString("LegendItem%1").arg(index), item.name);
        legend->setFrameShape(QFrame::StyledPanel);
        legend->setAlignment(Qt::AlignCenter);
        legend->setMargin(2);
        setColors(*legend, storedColor(item.textColor), storedColor(item.backColor));
        // Fills column by column: index 4 goes to row 1 of column 1. Eight items take three
        // columns and leave the last cell of the third empty.
        grid->addWidget(legend, index % rows, index / rows);
        ++index;
    }
    return all;
}

// As high as the legends leave room for.
template<typename View>
View *lowView(const QString &name, const QString &accessibleName)
{
    auto *view = new View;
    view->setObjectName(name);
    view->setAccessibleName(accessibleName);
    // Ignored makes the layout disregard the view's own size hint, which for a text field or a
    // list is several lines high and would make the whole panel higher.
    view->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
    return view;
}

} // namespace

InfoPanel::InfoPanel(bool showsSteps) : m_legends(new QStackedWidget), m_colorNote(label("ColorNote"))
{
    setObjectName("InfoPanel");
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    // The order of these two pages counts: showColorNote picks them by index, 0 for the legends
    // and 1 for the note.
    m_legends->addWidget(legends());
    m_legends->addWidget(m_colorNote);
    m_colorNote->setWordWrap(true);
    m_colorNote->setAlignment(Qt::AlignCenter);
    m_colorNote->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored); // the box keeps its size
    layout->addWidget(box("Frame2", "Legends", m_legends));
    layout->addWidget(box("Frame1", "Communication status", communicationStatus(showsSteps)));
    // The only box with a stretch, so it takes the width that the other two leave over.
    layout->addWidget(box("Frame3", "System status", systemStatus()), 1);
}

QWidget *InfoPanel::communicationStatus(bool showsSteps)
{
    auto *form = new Form;
    for (std::size_t index = 0; index < m_rates.size(); ++index) {
        auto *bar = new controls::ProgressBarX(QString("ComProgEdit%1").arg(index));
        bar->setRange(0, rateRows[index].fullBar);
        bar->setTextVisible(true);
        bar->setFormat("xx");
        QPalette colors = bar->palette();
        colors.setColor(QPalette::Base, Qt::white);
        colors.setColor(QPalette::Highlight, green);
        colors.setColor(QPalette::Text, Qt::black);
        // Same as Text, so that the number keeps its colour where the filled part reaches under
        // it.
        colors.setColor(QPalette::HighlightedText, Qt::black);
        bar->setPalette(colors);
        m_rates[index] = form->add(rateRows[index].caption, bar);
    }
    // The steps row is hidden, not left out, so showRates can write to all three bars without a
    // check.
    form->setRowVisible(m_rates.back(), showsSteps);
    return form;
}

// Sets the pointers that the show methods use unchecked, so it has to run within the constructor.
QWidget *InfoPanel::systemStatus()
{
    m_message = lowView<QPlainTextEdit>("dn", "System status");
    m_message->setReadOnly(true);
    m_message->setFocusPolicy(Qt::NoFocus);
    m_message->setPlainText(noMessage);
    m_waiting = new controls::ProgressBarX("G1");

    m_boardList = lowView<QListWidget>("brdstatlist", "Failed boards");
    setColors(*m_boardList, Qt::blue, Qt::white);
    QLabel *failure = label("brdstatlbl", "Controller failure");
    setColors(*failure, Qt::red);
    failure->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    m_boardFailure = column({failure, m_boardList});
    // A quarter wider than the caption: a hint of 100 pixels gives 125. Being fixed, it can't take
    // more width from the message.
    m_boardFailure->setFixedWidth(failure->sizeHint().width() * 5 / 4);

    QWidget *all = row({column({m_message, m_waiting}), m_boardFailure});
    // Widgets hidden explicitly stay hidden when their window is shown. Without this, both would
    // appear with the panel.
    m_waiting->hide();
    m_boardFailure->hide();
    return all;
}

void InfoPanel::showColorNote(const QString &note)
{
    m_colorNote->setText(note);
    m_legends->setCurrentIndex(note.isEmpty() ? 0 : 1);
}

void InfoPanel::showMessage(const QString &text)
{
    // Setting the text again would rebuild the document and lose the scroll position, so a
    // repeated message is left alone.
    if (text != message())
        m_message->setPlainText(text);
}

QString InfoPanel::message() const
{
    return m_message->toPlainText();
}

void InfoPanel::showRates(const LinkRates &rates)
{
    for (auto bar = m_rates.begin(); const qint64 rate : {rates.status, rates.dataPoints, rates.steps}) {
        (*bar)->SetPosition(rate);
        (*bar++)->setFormat(QString(" %1").arg(rate));
    }
}

void InfoPanel::showFailedBoards(const std::vector<int> &boards)
{
    // The order counts as well: the same boards listed differently rebuild the list. At first both
    // are empty, which fits the hidden box.
    if (boards == m_failedBoards)
        return;
    m_failedBoards = boards;
    m_boardList->clear();
    for (const int board : boards)
        m_boardList->addItem(QString("Board #  %1").arg(board + 1));
    m_boardFailure->setVisible(!boards.empty());
}

void InfoPanel::showWaiting(int pass, int passes)
{
    constexpr int passesPerFlash = 25; // any faster is a flicker that nobody can read
    // Integer division makes the steps: passes 0 to 24 are red, 25 to 49 yellow, and 50 is red
    // again.
    setGround(*m_message, pass / passesPerFlash % 2 ? Qt::yellow : Qt::red);
    // Passes count from 0, so the last one fills the bar: of 100 passes, number 99.
    m_waiting->setRange(0, passes - 1);
    m_waiting->SetPosition(pass);
    m_waiting->show();
}

void InfoPanel::endWaiting()
{
    setGround(*m_message, lightGrey);
    m_waiting->hide();
}

} // namespace frontend
