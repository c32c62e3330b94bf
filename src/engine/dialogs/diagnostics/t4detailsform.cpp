/*
 * Shows one channel's auxiliary block, voltages and start sequence, and lets the user abort a
 * start while the capacitor charges. The window has no timer: it hangs a callback on the shared
 * `T4Details`, and each tick there leads to `showReadings`, which redraws the grids, gauges and
 * warning. A change in the channel box is written to the same shared state first, because the step
 * list and the log follow that channel. Download values come from outside through
 * `showDownloadStatus`.
 */
#include "engine/dialogs/diagnostics/t4detailsform.h"

#include "engine/api/dialogs.h"
#include "engine/api/link.h"
#include "engine/base/state/availability.h"
#include "engine/dialogs/channelbox.h"
#include "engine/dialogs/diagnostics/t4details.h"
#include "engine/dialogs/places.h"
#include "engine/dialogs/windowunit.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"
#include "records/channelstate.h"
#include "records/devices/auxiliary.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/coloredlog.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"

#include <QPointer>
#include <QProgressBar>

namespace engine::dialogs {
namespace {

using namespace widgets;
using base::shared;
using records::ChannelState;

// The abort button shows at exactly this value, and the warning is switched on from here upwards.
constexpr quint8 capacitorCharging = 0x30; // of STFLAG

constinit WindowUnit slot;

QProgressBar *bar(const QString &name, int end = 1)
{
    auto *made = new QProgressBar;
    made->setObjectName(name);
    made->setRange(0, end);
    made->setTextVisible(false);
    return made;
}

// Names that stay, and values that change.
class FieldGrid
{
public:
    // The model's cell function holds `this`, so a grid must stay at its address for as long as
    // its view lives.
    FieldGrid(const QString &name, const QString &title, const QStringList &fields)
        : m_model(new TableModel({{title, [fields](int row) { return fields[row]; }},
                                  {.title = "Value",
                                   .cell = [this](int row) { return m_values.value(row); },
                                   .widest = "0x0000"}}))
    {
        m_model->refresh(int(fields.size()));
        view = tableView(name, m_model);
        showAllColumns(*view, int(fields.size()));
    }

    // The row count stays that of the names. `value(row)` gives an empty text past the end of the
    // list, so an empty list blanks the column and leaves the names.
    void show(const QStringList &values)
    {
        m_values = values;
        m_model->refresh(m_model->rowCount());
    }

    QTableView *view;

private:
    QStringList m_values;
    TableModel *m_model;
};

QStringList type5Values()
{
    const records::TSystemRecord &system = base::settings();
    QStringList values;
    for (const int value :
         {system.RTG_DAC_hold_ticks, system.RTG_cntrl_tick_rate, system.RTG_single_read_duration,
          system.RTG_current_Avg_shifts, system.RTG_voltage_Avg_shifts})
        values << QString::number(value);
    return values;
}

class TT4DetailsForm : public Dialog
{
public:
    TT4DetailsForm();

    void reject() override;

    // Starts from the shared channel, which `ShowT4Details` sets before it opens the window.
    ChannelBox *ChanSE = new ChannelBox("ChanSE", t4Details().channel);
    FieldGrid DownloadStatusGrid{"DownloadStatusGrid",
                                 "Download status",
                                 {"Word 1", "Word 2", "Word 3", "Byte 6", "Byte 7", "Byte 8", "Byte 9",
                                  "Byte 10", "Byte 11", "Byte 12", "Byte 13"}};

private:
    void ChanSEChange();
    void showReadings();
    void showVoltages(int channel);
    void showStart(int channel);
    void showStartSteps();

    QLabel *VoltLabel = label("VoltLabel"), *CapVoltLabel = label("CapVoltLabel");
    QLabel *WarnLabel = label("WarnLabel", "Channel starting. Please wait!");
    QProgressBar *ChanVoltProgressBar = bar("ChanVoltProgressBar");
    QProgressBar *CapVoltProgressBar = bar("CapVoltProgressBar");
    QProgressBar *StartProgressBar = bar("StartProgressBar", startProgressEnd);
    // Acts on the channel in the box at the moment of the click.
    QPushButton *AbortBtn = button("AbortBtn", "Abort start", [this] {
        link::stopChannel(ChanSE->channel(), link::Until::NextStart);
        link::keepStanding(ChanSE->channel());
    });
    FieldGrid ReadingsGrid{"ReadingsGrid", "Field", auxBlockFields()};
    FieldGrid T5Grid{"T5Grid",
                     "Field",
                     {"DAC hold ticks", "cntrl tick rate", "single read duration", "current Avg shifts",
                      "voltage Avg shifts"}};
    ColoredLog *StartMemo = new ColoredLog("StartMemo");
    bool m_warnsInRed = false;
};

TT4DetailsForm::TT4DetailsForm() : Dialog("TT4DetailsForm", {})
{
    ChanSE->setEnabled(base::channelCount() > 1);
    setEmphasis(*WarnLabel, font().pointSize() + 2);
    QWidget *top = add(row({label("ChanLabel", "Channel"), ChanSE, stretch, WarnLabel, AbortBtn}));
    // Holds the row at the button's height while the button is hidden, so that the window doesn't
    // jump when it appears.
    top->setMinimumHeight(AbortBtn->sizeHint().height());
    add(row({column({VoltLabel, ChanVoltProgressBar}), column({CapVoltLabel, CapVoltProgressBar}),
             column({label("StartLabel", "Start test progress"), StartProgressBar})}));
    add(row({ReadingsGrid.view, DownloadStatusGrid.view, T5Grid.view}));
    const QFontMetrics metrics = StartMemo->fontMetrics();
    add(StartMemo, 1)->setMinimumSize(metrics.averageCharWidth() * 82, metrics.height() * 9);
    setEscapeButton(addButton(
        "CloseBtn", "Close", [this] { reject(); }, QDialogButtonBox::RejectRole));

    // Filled once, since these values come from the system settings and not from the ticks.
    T5Grid.show(type5Values());
    T5Grid.view->setVisible(base::settings().SystemType == 5);
    WarnLabel->hide();
    AbortBtn->hide();
    showStartSteps();
    connect(ChanSE, &QSpinBox::valueChanged, this, &TT4DetailsForm::ChanSEChange);
    // The callback stays in the shared state after the window has gone. The `QPointer` is then
    // null and the tick does nothing. A hidden window isn't redrawn either.
    t4Details().ticked = [self = QPointer(this)] {
        if (self && self->isVisible())
            self->showReadings();
    };
    // Connecting doesn't report the value the box already has, so the first display is asked for
    // here.
    ChanSEChange();
}

// The flag of a board that is down stays as it last was.
void TT4DetailsForm::reject()
{
    // The Close button ends here too. While the start flag is nonzero and the board's link is up,
    // the request is ignored and the window stays open.
    const int channel = ChanSE->channel();
    if (T5STFLAG(channel) == 0 || link::BoardLinkState(link::boardNumberOf(channel)) == 0)
        Dialog::reject();
}

void TT4DetailsForm::ChanSEChange()
{
    // Must come before `showReadings`, whose call of `noteStartStep` reads the channel from the
    // shared state and not from the box.
    t4Details().channel = ChanSE->channel();
    setWindowTitle(
        QString("Type %1 details for channel %2").arg(base::settings().SystemType).arg(ChanSE->value()));
    // The old values belong to the previous channel. The grid stays blank until
    // `showDownloadStatus` brings some for the new one.
    DownloadStatusGrid.show({});
    if (link::isHighPowerSystem())
        showReadings();
}

void TT4DetailsForm::showReadings()
{
    const int channel = ChanSE->channel();
    ReadingsGrid.show(auxBlockValues(channel));
    showVoltages(channel);
    showStart(channel);
    // The step list is rebuilt only when a step was added, not on each tick.
    if (noteStartStep())
        showStartSteps();
}

void TT4DetailsForm::showVoltages(int channel)
{
    const auto whole = [](double volts) { return platform::roundTo<int>(volts).value_or(0); };
    const auto show = [&](QLabel &caption, QProgressBar &gauge, const QString &what,
                          std::optional<double> volts) {
        caption.setText(what + " voltage = " + (volts ? platform::formatMask(u"0", *volts) + " V" : "N/A"));
        // At least 1, because a `QProgressBar` with the range 0 to 0 turns into a moving busy
        // indicator. An unknown voltage also gets the maximum 1, with the value 0.
        gauge.setMaximum(volts ? std::max(whole(shared().chParms[channel].maxV), 1) : 1);
        // `QProgressBar` ignores a value outside its range, so it is clamped: with a maximum of
        // 60, a reading of 75 V fills the bar while the caption still says 75.
        gauge.setValue(std::clamp(whole(volts.value_or(0)), 0, gauge.maximum()));
    };
    const ChannelState state = base::stateOf(channel);
    // In other states the channel voltage reads "N/A" and its bar is empty. The capacitor voltage
    // is shown in every state.
    const bool isConnected = state == ChannelState::Active || state == ChannelState::Suspended;
    show(*VoltLabel, *ChanVoltProgressBar, "Channel",
         isConnected ? std::optional(link::ChannelVoltage(channel, shared().status[channel])) : std::nullopt);
    show(*CapVoltLabel, *CapVoltProgressBar, "Capacitor", capacitorVoltage(channel));
}

void TT4DetailsForm::showStart(int channel)
{
    const quint8 flag = auxBlockOf(channel).STFLAG;
    // The counter may be one tick behind the flag, so a flag of 0 empties the bar without looking
    // at it.
    StartProgressBar->setValue(flag == 0 ? 0 : t4Details().ProgressValues.at(std::size_t(channel)));
    // A flag of 0 hides the warning and one from 0x30 upwards shows it. Those between, such as
    // 0x28, leave it as it was.
    if (flag == 0 || flag >= capacitorCharging)
        WarnLabel->setVisible(flag != 0);
    // Changes over on each call, so the warning blinks between red and green with the half-second
    // ticks.
    m_warnsInRed = !m_warnsInRed;
    setColors(*WarnLabel, m_warnsInRed ? Qt::red : Qt::green);
    AbortBtn->setVisible(flag == capacitorCharging);
}

void TT4DetailsForm::showStartSteps()
{
    // Written anew as a whole, because `noteStartStep` may have dropped the oldest line as well as
    // added one.
    StartMemo->clear();
    for (const QString &step : std::as_const(t4Details().startSteps))
        StartMemo->addLine({{step}});
}

} // namespace

Unit &t4DetailsWindowUnit()
{
    return slot;
}

void showDownloadStatus(int channel, const QStringList &values)
{
    // Values for a channel the window doesn't show are dropped, not kept for later.
    if (auto *window = slot->window<TT4DetailsForm>(); window && window->ChanSE->channel() == channel)
        window->DownloadStatusGrid.show(values);
}

extern "C" void ShowT4Details(qint32 channel)
{
    const bool chosen = base::guarded(Place::ShowT4Details, [&] {
        chooseT4Channel(channel);
        // A window that already exists read the shared channel when it was built, so its box has
        // to be moved as well.
        if (auto *window = slot->window<TT4DetailsForm>())
            window->ChanSE->setChannel(channel);
    });
    // The window opens only if the choice of the channel went through.
    if (chosen)
        showWindow<TT4DetailsForm>(slot, Place::ShowT4Details);
}

} // namespace engine::dialogs
