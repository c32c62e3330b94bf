/*
 * Edits the relay cycle timing of a board: three delays as text in milliseconds, and the lost
 * heartbeat in seconds. The panel's fields hold the values; timing() and setTiming() translate
 * them from and to UserTiming, and no board record is touched here. A click on the panel opens a
 * diagram that works on copies of the delays and writes them back on OK. The checks installed by
 * checkDelays warn but don't correct what was typed.
 */
#include "boards/windows/timingpanel.h"

#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/windows/dialog.h"

#include <QMouseEvent>
#include <QVBoxLayout>

namespace boards {
namespace {

using namespace widgets;

// Takes out the first "ms" in upper or lower case, so "12.5 MS" gives "12.5". A space replaces it
// so that digits on both sides, as in "1ms2", don't join to 12.
QString withoutUnit(const QLineEdit &field)
{
    QString text = field.text();
    if (const qsizetype unit = text.indexOf(u"ms", 0, Qt::CaseInsensitive); unit >= 0)
        text.replace(unit, 2, u' ');
    return text.trimmed();
}

// The relay cycle from top to bottom, with the three delays between its stages.
class TimingDiagram : public Dialog
{
public:
    // The fields must come in the order of the cycle: CHG/DIS, ISO Close, DAC ON. The edits start
    // with their present text, and closing the window without OK leaves them as they are.
    TimingDiagram(bool hBrick, const std::array<QLineEdit *, 3> &fields, QWidget *parent)
        : Dialog(hBrick ? "THBoardTimingForm" : "TBoardTimingForm",
                 hBrick ? "H Board Timing Diagram" : "Board Timing Diagram", parent)
    {
        // Element n holds the stages that follow delay n. With an H-brick, three stages follow the
        // second delay; the number of delays is the same for both kinds.
        const std::array<QStringList, 3> stages =
            hBrick
                ? std::array<QStringList, 3>{{{"Send CHG/DIS signal"},
                                              {"Send I/O Relay close signal",
                                               "\"Soft\" close of Isolation Relay", "Switch Chg/Dis Relay"},
                                              {"Turn DAC power on"}}}
                : std::array<QStringList, 3>{
                    {{"Change CHG/DIS Relay"}, {"Close Isolation Relay"}, {"Turn DAC power on"}}};
        addStage("Start with power off and isolation relay open.");
        std::array<QLineEdit *, 3> edits{};
        for (std::size_t delay = 0; delay < edits.size(); ++delay) {
            const QString name = QString("Edit%1").arg(delay + 1);
            edits[delay] = textField(name, withoutUnit(*fields[delay]));
            add(row({label(name + "Arrow", "↓"), edits[delay], label(name + "Unit", "delay in ms")}));
            for (const QString &stage : stages[delay])
                addStage(stage);
        }
        // The panel's fields are captured as pointers and have to outlive the diagram.
        // QLineEdit::setText clears the modified mark and finishes no editing, so these values
        // don't pass through the check in checkDelays.
        addOkCancel([fields, edits] {
            for (std::size_t delay = 0; delay < edits.size(); ++delay)
                fields[delay]->setText(edits[delay]->text() + " ms");
            return true;
        });
    }

private:
    void addStage(const QString &text)
    {
        QLabel *stage = add(label("StageLabel", text));
        stage->setFrameShape(QFrame::StyledPanel);
        stage->setMargin(fontMetrics().height() / 3);
    }
};

} // namespace

// The function is kept and called at each opening of the diagram, so the drawing follows the type
// chosen at that moment.
TimingPanel::TimingPanel(std::function<int()> boardType)
    : QGroupBox("Relay cycle timing"), m_boardType(std::move(boardType))
{
    constexpr int longestHeartbeatSeconds = 600;
    setObjectName("BrdTimPanel");
    setToolTip("Click for the timing diagram.");
    auto *form = new Form;
    ChgDisDelayEdit = form->add("CHG/DIS delay", textField("ChgDisDelayEdit"));
    IsoCloseDelayEdit = form->add("ISO Close delay", textField("IsoCloseDelayEdit"));
    DacOnDelayEdit = form->add("DAC ON delay", textField("DacOnDelayEdit"));
    lost_heartbeat_SE =
        form->add("Lost heartbeat", spinBox("lost_heartbeat_SE", 0, longestHeartbeatSeconds, 0), "s");
    (new QVBoxLayout(this))->addWidget(form);
}

UserTiming TimingPanel::timing() const
{
    // Text that is no number counts as 0 here without a message.
    const auto delay = [](const QLineEdit *field) { return typedNumber(withoutUnit(*field)).value_or(0); };
    return {{delay(ChgDisDelayEdit), delay(IsoCloseDelayEdit), delay(DacOnDelayEdit)},
            lost_heartbeat_SE->value()};
}

void TimingPanel::setTiming(const UserTiming &timing)
{
    // One decimal is kept: a delay of 12.34 is shown as "12.3 ms" and read back as 12.3.
    const auto text = [](double ms) { return platform::formatMask(u"0.0", ms) + " ms"; };
    ChgDisDelayEdit->setText(text(timing.delays.chgDis));
    IsoCloseDelayEdit->setText(text(timing.delays.isoClose));
    DacOnDelayEdit->setText(text(timing.delays.dacOn));
    lost_heartbeat_SE->setValue(timing.lostHeartbeatSeconds);
}

// Leaves the lost heartbeat as it is. The delays appear without a unit, which timing() reads just
// as well.
void TimingPanel::setDefaults(int brdType)
{
    const RelayDelays delays = defaultDelays(brdType);
    ChgDisDelayEdit->setText(QString::number(delays.chgDis));
    IsoCloseDelayEdit->setText(QString::number(delays.isoClose));
    DacOnDelayEdit->setText(QString::number(delays.dacOn));
}

void TimingPanel::focusOn(DelayField field)
{
    // DelayField::None ends up at the DAC ON field too, so a caller that wants no focus change has
    // to test for it first.
    QLineEdit *edit = field == DelayField::ChgDis     ? ChgDisDelayEdit
                      : field == DelayField::IsoClose ? IsoCloseDelayEdit
                                                      : DacOnDelayEdit;
    edit->setFocus();
    edit->selectAll();
}

// Meant to be called once for a panel, as each call adds another check and another message. The
// limit is a function because the board speed can change between two entries.
void TimingPanel::checkDelays(const std::function<double()> &shortestMs)
{
    for (QLineEdit *field : {ChgDisDelayEdit, IsoCloseDelayEdit, DacOnDelayEdit}) {
        connect(field, &QLineEdit::editingFinished, this, [field, shortestMs] {
            // True after typing, not after setText, so values set by the program aren't
            // questioned.
            if (!field->isModified())
                return;
            field->setModified(false); // the message takes the focus, which finishes the editing again
            const auto delay = typedNumber(withoutUnit(*field));
            // The limit itself is allowed: with 10 ms, 10 passes and 9.9 is refused. A refused
            // text stays in the field, and leaving it again without typing brings no second
            // message.
            if (delay && *delay >= shortestMs())
                return;
            platform::notify({.text = delay ? "Value cannot be less than Board Speed. Try again"
                                            : "Invalid Value, try again",
                              .severity = platform::Severity::Error});
            field->setFocus();
            field->selectAll();
        });
    }
}

// Reached by clicks that no child has taken, such as those on the frame. A disabled panel gets no
// mouse events, so the diagram can't be opened then.
void TimingPanel::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        showDiagram();
    else
        QGroupBox::mousePressEvent(event);
}

void TimingPanel::showDiagram()
{
    auto *diagram = new TimingDiagram(isHBrick(m_boardType()),
                                      {ChgDisDelayEdit, IsoCloseDelayEdit, DacOnDelayEdit}, window());
    // open() returns at once, so the diagram has to live on the heap and delete itself when it is
    // closed.
    diagram->setAttribute(Qt::WA_DeleteOnClose);
    diagram->open();
}

} // namespace boards
