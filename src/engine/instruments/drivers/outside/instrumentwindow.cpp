/*
 * Builds the window of one unit type from its WindowLook and fills it from a DisplayState. The
 * constructor makes every field and calls present() last, since that needs the unit list, the
 * label and the point's fields to exist. Later changes come through present() too, which finds
 * boxes and captions by their object names. What the user selects and whether a unit is active go
 * through the two callbacks, so the window knows nothing of the scheduler.
 */
#include "engine/instruments/drivers/outside/instrumentwindow.h"

#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QFontDatabase>

namespace engine::instruments {
namespace {

using namespace std::chrono_literals;
using namespace widgets;
using devices::fra::addReading, platform::formatMask;

Form *formOf(const std::vector<WindowLook::Box> &boxes)
{
    constexpr int characters = 26;
    auto *form = new Form;
    for (const auto &[name, caption] : boxes) {
        const bool isTyped = QString(name) == u"DCBiasEDit";
        QLineEdit *box = isTyped ? form->add(caption, textField(name)) : addReading(*form, name, caption);
        box->setMinimumWidth(characters * box->fontMetrics().averageCharWidth());
        if (!isTyped)
            continue;
        // The form makes the caption's label itself, so it is found by its text. Its name lets
        // present() change the caption through a text for BiasLbl.
        for (QLabel *each : form->findChildren<QLabel *>()) {
            if (each->text() == caption)
                each->setObjectName("BiasLbl");
        }
    }
    return form;
}

// Small currents read better in mA: 0.0049 A shows as 4.9000 mA, while 0.005 A already shows as
// 0.0050 A. The sign doesn't matter to the choice.
QString currentText(double amperes)
{
    constexpr double leastInAmperes = 0.005;
    return std::abs(amperes) < leastInAmperes ? formatMask(u"0.0000", amperes * 1000) + " mA"
                                              : ampereText(amperes);
}

} // namespace

InstrumentWindow::InstrumentWindow(const WindowLook &look, const DisplayState &state,
                                   std::function<void(int)> selected, std::function<bool(int)> isActive)
    : Dialog(look.name, look.title), m_look(look)
{
    setAttribute(Qt::WA_ShowWithoutActivating); // it comes up with every measurement
    add(unitRow(state.units));
    add(look.setup.empty() ? pointGroup() : row({setupGroup(), pointGroup()}));
    if (!look.noteName.isEmpty())
        addNote();
    QPushButton *closeButton = addButton(
        "CloseBtn", "Close", [this] { close(); }, QDialogButtonBox::RejectRole);
    closeButton->setFocus();
    // Keeps the window as large as its contents, so it follows when the advanced options appear or
    // go.
    layout()->setSizeConstraint(QLayout::SetFixedSize);

    // The activated signal comes only from the user's choice, so setCurrentIndex() in present()
    // doesn't call back into the display.
    connect(FRANumCombo, &QComboBox::activated, this,
            [=, this] { selected(FRANumCombo->currentData().toInt()); });
    FlashTimer.callOnTimeout([=, this] {
        // Each tick turns the label over while the selected unit is active; otherwise it stays
        // hidden.
        ActiveLabel->setVisible(ActiveLabel->isHidden() && isActive(FRANumCombo->currentData().toInt()));
    });
    FlashTimer.setInterval(500ms);
    present(state);
}

QWidget *InstrumentWindow::unitRow(const QList<int> &units)
{
    constexpr int characters = 10;
    auto *form = new Form;
    FRANumCombo = form->add("FRA number", choice("FRANumCombo", {}));
    // Units are shown from 1 but kept from 0 as the item's data, which is what the callbacks and
    // findData() use.
    for (const int FRANum : units)
        FRANumCombo->addItem(QString::number(FRANum + 1), FRANum);
    FRANumCombo->setEnabled(units.size() > 1);
    for (QLineEdit *box :
         {addReading(*form, "MuxChanEdit", "MUX channel"), addReading(*form, "TestChanEdit", "Test channel")})
        box->setFixedWidth(characters * fontMetrics().averageCharWidth());
    form->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);

    ActiveLabel = label("ActiveLabel");
    setEmphasis(*ActiveLabel, font().pointSize() + 2);
    setColors(*ActiveLabel, Qt::red);
    QSizePolicy keepsItsPlace = ActiveLabel->sizePolicy();
    // Without this the row would change its size with every flash.
    keepsItsPlace.setRetainSizeWhenHidden(true);
    ActiveLabel->setSizePolicy(keepsItsPlace);
    QWidget *whole = row({form, stretch, ActiveLabel});
    ActiveLabel->hide();
    return whole;
}

QWidget *InstrumentWindow::setupGroup()
{
    Form *form = formOf(m_look.setup);
    // AdvOptionPanel stays null for a look without advanced options, and present() tests for that.
    if (m_look.advanced.empty())
        return group("Test setup", column({form, stretch}));
    AdvOptionPanel = formOf(m_look.advanced);
    AdvOptionPanel->setObjectName("AdvOptionPanel");
    Form::alignFields({form, AdvOptionPanel});
    return group("Test setup", column({form, AdvOptionPanel, stretch}));
}

QWidget *InstrumentWindow::pointGroup()
{
    auto *form = new Form;
    StepTimeEdit = addReading(*form, "StepTimeEdit", "Step time");
    OCPEdit = addReading(*form, "OCPEdit", "Device voltage");
    CurrentEdit = addReading(*form, "CurrentEdit", "Current");
    IRangeEdit = addReading(*form, "IRangeEdit", "Current range");
    m_point.emplace(*form, m_look.captionsHaveUnits);
    return group("Data point", column({form, stretch}));
}

void InstrumentWindow::addNote()
{
    m_note = add(label(m_look.noteName, m_look.note));
    if (m_look.isNoteFixedPitch)
        m_note->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
}

// Labels are searched before boxes, and a name that neither has is passed over. A box whose text
// is already right is left alone, which keeps the user's cursor and selection; a new text is shown
// from its start.
void InstrumentWindow::present(const DisplayState &state)
{
    FRANumCombo->setCurrentIndex(FRANumCombo->findData(state.FRANum));
    for (const auto &[name, text] : state.texts.asKeyValueRange()) {
        if (auto *caption = findChild<QLabel *>(name)) {
            caption->setText(text);
        } else if (auto *box = findChild<QLineEdit *>(name); box && box->text() != text) {
            box->setText(text);
            box->setCursorPosition(0);
        }
    }
    presentPoint(state.point);
    if (AdvOptionPanel)
        AdvOptionPanel->setVisible(state.showsAdvanced);
    if (m_note) {
        // Without a colour of its own the note takes the palette's, so it can return to normal
        // after a warning.
        const QColor usual = m_look.noteColor.isValid() ? m_look.noteColor : palette().windowText().color();
        setColors(*m_note, state.isNoteWarning ? Qt::red : usual);
    }

    ActiveLabel->setText(state.isOverloaded ? "Overload" : m_look.activeCaption);
    if (state.isOverloaded) {
        // The timer has to stop, or its next tick would hide the label again.
        FlashTimer.stop();
        ActiveLabel->show();
    } else if (!FlashTimer.isActive()) {
        // Started only when idle: a restart at each present() would begin the interval anew, and
        // frequent changes would keep the label from flashing.
        FlashTimer.start();
    }
}

void InstrumentWindow::presentPoint(const std::optional<InstrumentPoint> &point)
{
    if (!point) {
        for (QLineEdit *box : {StepTimeEdit, OCPEdit, CurrentEdit, IRangeEdit})
            box->clear();
        return m_point->clear();
    }
    StepTimeEdit->setText(devices::fra::clockText(point->stepSeconds));
    OCPEdit->setText(formatMask(u"0.0000", point->volts) + " V");
    CurrentEdit->setText(currentText(point->amperes));
    IRangeEdit->setText(point->range);
    m_point->show(point->stored);
}

} // namespace engine::instruments
