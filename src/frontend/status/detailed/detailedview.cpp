/*
 * Shows one channel in detail: its limits, its test, the steps and the readings. The number in the
 * channel field decides which; it is passed on to the ChannelModel, and showCurrentChannel brings
 * the model's channel back into the field. UpdateDetailed has to be called again and again to keep
 * the view current. It refreshes the readings each time, but the test's fields and steps only when
 * the test is another one. A number that is no channel empties the view.
 */
#include "frontend/status/detailed/detailedview.h"

#include "controls/groupbox.h"
#include "controls/spinedit.h"
#include "frontend/maintenance/menu/viewsafetyform.h"
#include "frontend/status/channels/channelmodel.h"
#include "frontend/status/channels/selection.h"
#include "frontend/status/detailed/readings.h"
#include "frontend/status/detailed/stepgrid.h"
#include "platform/texts/text.h"
#include "platform/time/localdates.h"
#include "records/position.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QGridLayout>

namespace frontend {
namespace {

using controls::GroupBoxX;
using platform::trimmedText;
using records::DetailedText;
using namespace widgets;

// A long text shows its beginning, and one that is being copied keeps its selection.
void put(QLineEdit &field, const QString &text)
{
    if (field.text() == text)
        return;
    field.setText(text);
    field.setCursorPosition(0);
}

} // namespace

DetailedView::DetailedView(ChannelModel &channels)
    : m_channels(channels),
      m_channelEdit(new controls::SpinEditX("ChannelEdit")),
      m_steps(new StepGrid),
      m_readings(new Readings)
{
    setObjectName("DetailedView");
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus);
    setWidgetResizable(true);
    // Focus given to the view lands in the channel field. The setFocus calls further down count on
    // this.
    setFocusProxy(m_channelEdit);
    m_channelEdit->isName = true;
    // The limits are numbers as the operator sees them, not indexes; channel() translates back.
    m_channelEdit->MinValue = shownNumber(0);
    m_channelEdit->MaxValue = shownNumber(channels.count() - 1);

    auto *frame = new QWidget;
    frame->setObjectName("DetailFrame");
    auto *grid = new QGridLayout(frame);
    grid->addWidget(new GroupBoxX("ChannelInfo", "Channel info", makeChannelInfo()), 0, 0, 2, 1);
    grid->addWidget(new GroupBoxX("TestInfo", "Test info", makeTestInfo()), 0, 1);
    grid->addWidget(new GroupBoxX("ActualReadings", "Actual readings", m_readings), 1, 1);
    grid->setColumnStretch(1, 1);
    grid->setRowStretch(0, 1);
    setWidget(frame);

    // The number is set before the signal is connected, so ChannelEdit_OnChange doesn't run while
    // the view is being built.
    showCurrentChannel();
    connect(m_channelEdit, &controls::SpinEditX::OnChange, this, &DetailedView::ChannelEdit_OnChange);
}

// Makes a field and notes which text belongs in it. showTexts goes through these pairs, so a field
// made here needs no further code to be kept current.
QLineEdit *DetailedView::textField(const QString &name, DetailedText text, Qt::Alignment alignment)
{
    QLineEdit *field = readOnlyField(name);
    field->setAlignment(alignment);
    return m_textFields.emplace_back(field, text).first;
}

QWidget *DetailedView::makeChannelInfo()
{
    auto *form = new Form;
    form->add("Channel", m_channelEdit);
    m_state = form->add("State", textField("StatusEdit", DetailedText::State));
    m_state->setToolTip("Click here to toggle Select");
    m_state->setCursor(Qt::PointingHandCursor);
    // A line edit has no signal for a click, so eventFilter watches for it.
    m_state->installEventFilter(this);
    form->add("Max voltage", textField("MaxVoltEdit", DetailedText::MaxVoltage));
    form->add("Min voltage", textField("MinVoltEdit", DetailedText::MinVoltage));
    form->add("Max current", textField("MaxCurrentEdit", DetailedText::MaxCurrent));
    form->add("Current range", textField("RangeEdit", DetailedText::CurrentRange));
    form->add("Board speed", textField("BoardSpeedEdit", DetailedText::BoardSpeed));
    m_deviceLabel = label("Label13", "Special device");
    return column({form, m_deviceLabel, textField("SpecialDeviceEdit", DetailedText::Device, Qt::AlignLeft),
                   button("ShowSafetyBtn", "Safety", [this] { showSafetyData(); }), stretch});
}

QWidget *DetailedView::makeTestInfo()
{
    // The order of these calls counts: showTest fills the fields by index, as name, comment,
    // procedure, its comment and start date.
    const auto testField = [this](const QString &name) {
        return m_testFields.emplace_back(readOnlyField(name));
    };
    const std::pair<const char *, QLineEdit *> fields[] = {
        {"Test name", testField("TestNameEdit")},       {"Comment", testField("TestCommentEdit")},
        {"Test procedure", testField("ProcedureEdit")}, {"Comment", testField("ProcedureCommentEdit")},
        {"Start date", testField("StartTimeEdit")},
    };
    auto *all = new QWidget;
    auto *grid = new QGridLayout(all);
    grid->setContentsMargins({});
    for (int index = 0; const auto &[caption, field] : fields) {
        field->setAccessibleName(caption);
        // Two fields to a row, each after its caption: index 3 goes to row 1, columns 2 and 3. The
        // fifth leaves the right half of row 2 free for the C rate.
        grid->addWidget(new QLabel(caption), index / 2, index % 2 * 2);
        grid->addWidget(field, index / 2, index % 2 * 2 + 1);
        ++index;
    }
    grid->addWidget(new QLabel("C rate"), 2, 2);
    grid->addWidget(row({textField("CRateEdit", DetailedText::CRate), new QLabel("A"), new QLabel("Mass"),
                         textField("SpecCapEdit", DetailedText::Mass), new QLabel("g")}),
                    2, 3);
    grid->addWidget(m_steps, 3, 0, 1, -1);
    grid->setColumnStretch(1, 2);
    grid->setColumnStretch(3, 3);
    return all;
}

// Nothing when the field holds no valid number, or one that belongs to no channel.
std::optional<int> DetailedView::channel() const
{
    const std::optional<int> number = m_channelEdit->validValue();
    return number ? channelOfShownNumber(*number) : std::nullopt;
}

void DetailedView::showCurrentChannel()
{
    m_channelEdit->SetValue(shownNumber(m_channels.current()));
}

void DetailedView::ChannelEdit_OnChange()
{
    const std::optional<int> typed = channel();
    if (!typed)
        return showNothing();
    // After showCurrentChannel the model already has this channel and needn't be told.
    if (*typed != m_channels.current())
        m_channels.setCurrent(*typed);
    // Compared with what the view shows, not with the model: when the number came from the model,
    // those two agree while the old channel's values are still on view.
    if (*typed != m_shownTest.channel) {
        hideSafetyData();
        if (isVisible()) // or the new number would stand beside the old channel's values for a second
            UpdateDetailed();
    }
}

void DetailedView::UpdateDetailed()
{
    const std::optional<int> shown = channel();
    // The view then stays empty, as showNothing left it.
    if (!shown)
        return;
    Q_EMIT stateShown(stateOf(*shown));
    showTexts(DetailedTexts::of(*shown));
    showTest(*shown);
}

// The readings of the channel before would stand still.
void DetailedView::showNothing()
{
    hideSafetyData();
    showTexts({.backColor = 0xFFFFFF});
    for (QLineEdit *field : m_testFields)
        field->clear();
    m_steps->clear();
    // Forgotten, because the same number typed again would otherwise pass for an unchanged test,
    // and the cleared fields would stay empty.
    m_shownTest = {};
}

void DetailedView::showTexts(const DetailedTexts &texts)
{
    for (const auto &[field, text] : m_textFields)
        put(*field, texts.at(text));
    setColors(*m_state, storedColor(texts.textColor), storedColor(texts.backColor));
    // The caption depends on the channel's device and replaces the one given when the label was
    // made.
    m_deviceLabel->setText(texts.at(DetailedText::DeviceLabel));
    m_readings->showTexts(texts);
}

// The steps of a new test are read once more a second later, when the engine has surely written them.
void DetailedView::showTest(int channel)
{
    const records::VBPositionData &position = state().positions[channel];
    // These four together tell one test from another. A new test on the same channel differs in
    // its file name or its header, even with the same procedure.
    const Test test{channel, trimmedText(position.DataFileName), trimmedText(position.ProcName),
                    position.HdrPtr};
    const int step = state().status[channel].Step + 1;
    const bool isNew = std::exchange(m_shownTest, test) != test;
    if (isNew) {
        // In the order in which makeTestInfo made the fields.
        const QString texts[] = {test.name, trimmedText(position.TestComment), test.procedure,
                                 trimmedText(position.ProcComment),
                                 platform::startDateText(trimmedText(position.datestart))};
        for (std::size_t index = 0; index < m_testFields.size(); ++index)
            put(*m_testFields[index], texts[index]);
    }
    // The exchange stands first so that it always runs. On a new test it gives false and stores
    // true, and isNew causes the load; the next call gets that true and loads again; the one after
    // gets false and leaves the grid alone.
    const bool reloads = std::exchange(m_readsStepsAgain, isNew) || isNew;
    if (reloads)
        m_steps->LoadStepGrid(channel);
    // A reloaded grid needs its highlight again even when the step is the same. Here too the
    // exchange comes first, or a reload would leave m_shownStep behind.
    if (std::exchange(m_shownStep, step) != step || reloads)
        m_steps->HighlightStep(step);
}

bool DetailedView::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == m_state && event->type() == QEvent::ContextMenu) {
        Q_EMIT menuRequested();
        // True keeps the field from opening its own menu as well.
        return true;
    }
    if (watched == m_state && event->type() == QEvent::MouseButtonRelease
        && static_cast<QMouseEvent *>(event)->button() == Qt::LeftButton) {
        if (const std::optional<int> clicked = channel()) {
            // The click changes the selection, and the update right after it shows the result
            // without waiting for the next round.
            clickChannel(m_channels, *clicked);
            UpdateDetailed();
        }
        setFocus(); // the next number that is typed is that of a channel
    }
    return QScrollArea::eventFilter(watched, event);
}

void DetailedView::showSafetyData()
{
    setFocus(); // for when that window closes
    if (!channel())
        return;
    // Made at the first use and kept for later ones. The main window is its parent and outlives
    // this view's calls to hide it.
    if (!m_safety)
        m_safety = new ViewSafetyForm(window());
    m_safety->ShowSafetyData(*channel());
    m_safety->show();
    m_safety->raise();
}

void DetailedView::hideSafetyData()
{
    if (m_safety)
        m_safety->hide();
}

} // namespace frontend
