/*
 * Lets the operator pick a channel, start and stop a calibration and follow its readings. The
 * session holds the current channel, the run's state and its readings; the tab only displays them.
 * The run reports through a listener that the tab installs, upon which showState sets which
 * controls may be used and showRun refreshes the channel, constants and readings. The menu actions
 * at the end work on the session and don't need the tab.
 */
#include "calibration/windows/calibrate/calibratetab.h"

#include "calibration/core/current/fast.h"
#include "calibration/core/results/typea.h"
#include "calibration/core/run/driver.h"
#include "calibration/windows/calibrate/constantspanel.h"
#include "calibration/windows/calibrate/optionspanel.h"
#include "calibration/windows/calibrate/runningsummary.h"
#include "calibration/windows/calibrate/savebuttons.h"
#include "calibration/windows/calibrate/shuntvalueform.h"
#include "calibration/windows/messages.h"
#include "calibration/windows/verification/checkactions.h"
#include "widgets/fields/stepbox.h"
#include "widgets/windows/filedialogs.h"
#include "widgets/windows/windowslot.h"

#include <QAction>
#include <QBoxLayout>
#include <QMenu>
#include <QPointer>

namespace calibration {
namespace {

class CalibrateTab final : public Tab
{
public:
    explicit CalibrateTab(Session &session);
    ~CalibrateTab() override;

    void showSettings() override { m_options->showSettings(); }
    void enter() override;
    bool mayLeave() override { return !m_run.isBusy(); }

private:
    QWidget *makeHead();
    QWidget *makeButtons();
    QTableView *makeReadings();
    void showChannel(int number);
    void btnStartCalClick();
    void FastCalBtnClick();
    std::shared_ptr<void> askShunt(const Take<std::optional<double>> &take);
    void WriteLogClick();
    void showState();
    void showRun();

    CalibrationRun m_run;
    FastCalibration m_fastRun;
    widgets::StepBox *m_channelNo = nullptr;
    QLabel *m_place = nullptr;
    OptionsPanel *m_options;
    ConstantsPanel *m_constants;
    // Must stay declared before m_readingsView. Members are initialized in this order, and
    // makeReadings, which runs for m_readingsView, sets this pointer; the other way round the
    // nullptr here would wipe it out.
    widgets::TableModel *m_readings = nullptr;
    QTableView *m_readingsView;
    QPushButton *m_start = nullptr, *m_stop = nullptr, *m_skip = nullptr, *m_fast = nullptr;
    SaveButtons *m_save = nullptr;
    widgets::WindowSlot m_summary;
    Sequence m_writing; // of the logs
};

CalibrateTab::CalibrateTab(Session &session)
    : Tab("Calibrate", session),
      m_run(session),
      m_fastRun(session, [this](const auto &take) { return askShunt(take); }),
      m_options(new OptionsPanel(session)),
      m_constants(new ConstantsPanel(session)),
      m_readingsView(makeReadings())
{
    auto *content = new QHBoxLayout(this);
    // makeButtons connects to m_options and m_constants, so both are created in the initializer
    // list before it runs.
    content->addWidget(widgets::column({makeHead(), m_options, makeButtons(), widgets::stretch}));
    content->addWidget(widgets::column({m_constants, m_readingsView}), 1);
    // Installed once all widgets exist, since the callbacks use them.
    session.run.listener = {
        .status = [this](int panel, const QString &text) { Q_EMIT statusChanged(panel, text); },
        .changed = [this] { showRun(); },
        .entered =
            [this](Run::State) {
                showState();
                showRun();
            }};
    showState();
}

CalibrateTab::~CalibrateTab()
{
    // The run belongs to the session, and its callbacks hold a pointer to this tab, so they must
    // go before the tab does.
    session().run.listener = {};
}

QWidget *CalibrateTab::makeHead()
{
    const Tester &tester = session().tester;
    // The box works with the numbers shown to the operator. showChannel turns them back into
    // channel indexes.
    m_channelNo = new widgets::StepBox("ChannelNo", tester.shownNumber(0),
                                       tester.shownNumber(tester.channelCount() - 1), tester.shownNumber(0));
    // Stepping up from the last channel leads to the first, and down from the first to the last.
    m_channelNo->setWrapping(true);
    connect(m_channelNo, &QSpinBox::valueChanged, this, &CalibrateTab::showChannel);
    QLabel *caption = widgets::label("ChannelNoLabel", "C&hannel:");
    caption->setBuddy(m_channelNo);
    m_place = widgets::label("BrdNr");
    return widgets::row({caption, m_channelNo, m_place, widgets::stretch});
}

QWidget *CalibrateTab::makeButtons()
{
    m_start = widgets::button("btnStartCal", "&Start", [this] { btnStartCalClick(); });
    m_stop = widgets::button("btnStopCal", "&Stop", [this] { session().run.stop(); });
    m_skip = widgets::button("btnSkipChn", "Skip Chn"); // has no effect on any system
    QPushButton *activity = widgets::button("Button2", "A&ctivity", [this] {
        m_summary.open([this] { return new TCalRunningSummary(session(), this); }, Qt::NonModal);
    });
    QPushButton *log = widgets::button("WriteLog", "WriteLog", [this] { WriteLogClick(); });
    m_fast = widgets::button("FastCalBtn", "Fast Cal", [this] { FastCalBtnClick(); });
    m_fast->setVisible(session().tester.settings.SystemType == 1);
    // The calibration type decides whether "Fast Cal" may be pressed.
    connect(m_options, &OptionsPanel::typeChanged, this, [this] { showState(); });
    m_save = new SaveButtons(session());
    // Saving can change the constants on display, so they are shown again.
    connect(m_save, &SaveButtons::saved, m_constants, &ConstantsPanel::showChannel);
    return widgets::column({widgets::row({m_start, m_stop, m_skip, m_fast}),
                            widgets::row({activity, log, m_save}),
                            widgets::row({makeOutliersButton(session()), makeTestSkipButton(session())})});
}

// Builds a table without a copy of the readings: a cell looks up its row in the session's activity
// when it is drawn. The number of rows changes only with the refresh in showRun.
QTableView *CalibrateTab::makeReadings()
{
    std::vector<widgets::Column> columns;
    for (int index = 0; const char *title : {"Channel", "Mode", "Range", "Command", "Meter", "Tester"}) {
        // The lambda takes index by value, so each column keeps its own: "Range" keeps 2 and shows
        // the third of the texts from cellsOf. By reference they would all share a variable that
        // is gone after the loop.
        columns.push_back({.title = title,
                           .cell =
                               [this, index](int row) {
                                   const ReadingRow &reading =
                                       session().run.activity.readings[std::size_t(row)];
                                   return widgets::Cell(cellsOf(
                                       reading, session().tester.shownNumber(reading.target.channel))[index]);
                               },
                           .widest = "0.00000000"});
        ++index;
    }
    m_readings = new widgets::TableModel(std::move(columns));
    return widgets::tableView("ReadingsGrid", m_readings);
}

void CalibrateTab::enter()
{
    const Tester &tester = session().tester;
    // The channel count may have changed since the tab was built. The limit comes before the
    // value, because a spin box cuts a value down to its current limit.
    m_channelNo->setLast(tester.shownNumber(tester.channelCount() - 1));
    const int number = tester.shownNumber(session().channel);
    m_channelNo->setValue(number);
    // setValue signals only a real change. Without this call, entering with the same number would
    // leave the place, options and constants as they were.
    showChannel(number);
}

// Makes the number in the box the session's channel. It runs for a choice by the operator and also
// when showRun moves the box along with the run.
void CalibrateTab::showChannel(int number)
{
    session().channel = session().tester.channelOfShown(number);
    m_place->setText(session().tester.shownPlace(session().channel));
    // A run in progress keeps the options it has on display, even when the channel changes.
    if (!session().run.isRunning())
        m_options->showPossible();
    m_constants->showChannel();
}

void CalibrateTab::btnStartCalClick()
{
    // The controls depend on m_run.isBusy() as well as on the state that the listener reports, so
    // the start gets a callback that refreshes both.
    const auto started = m_run.start([this] {
        showState();
        showRun();
    });
    if (!started)
        warn(started.error());
}

void CalibrateTab::FastCalBtnClick()
{
    if (const auto started = m_fastRun.start([this] { showRun(); }); !started)
        warn(started.error());
}

// Opens the form without waiting for it and returns a handle that stands for the open window. The
// value arrives through take, and letting go of the handle closes the window.
std::shared_ptr<void> CalibrateTab::askShunt(const Take<std::optional<double>> &take)
{
    auto *form = new TShuntValueForm(session(), this);
    // finished comes for both ways out of the dialog. Cancelling passes on nothing instead of a
    // value.
    connect(form, &QDialog::finished, this, [take, form](int result) {
        take(result == QDialog::Accepted ? std::optional(form->FastShuntValue()) : std::nullopt);
    });
    form->open();
    const QPointer open = form; // the window may have taken it along
    return {form, [open](void *) {
                if (!open)
                    return;
                // hide() doesn't emit finished, so closing the window from here doesn't call take.
                open->hide();
                // Deletion is put off because the handle may be released from within take, while
                // the form is still emitting its signal.
                open->deleteLater();
            }};
}

void CalibrateTab::WriteLogClick()
{
    VerifyLogs &logs = session().verifyLogs;
    logs.write(session().verifyData, VerifyLog::Current);
    logs.write(session().verifyData, VerifyLog::Voltage);
    // The outcome is fetched only once the logs are idle, so that it covers both of them.
    m_writing.until([&logs] { return logs.isIdle(); });
    m_writing.then([&logs] {
        if (const auto written = logs.takeOutcome(); !written)
            complain(written.error());
    });
}

void CalibrateTab::showState()
{
    const Run::State state = session().run.state();
    const bool isBusy = m_run.isBusy();
    // An initializer list needs one common type, hence the casts.
    for (QWidget *control : {static_cast<QWidget *>(m_channelNo), static_cast<QWidget *>(m_options),
                             static_cast<QWidget *>(m_start), static_cast<QWidget *>(m_save)})
        control->setEnabled(!isBusy);
    // A fast calibration needs the Current type besides an idle run.
    m_fast->setEnabled(!isBusy && session().settings.calibrate.type == int(CalType::Current));
    m_stop->setText(state == Run::State::Stopping ? "&Stopping" : "&Stop");
    // Only a running calibration can be stopped. While it is stopping, the button stays disabled
    // and its caption shows that the press was taken.
    for (QPushButton *button : {m_stop, m_skip})
        button->setEnabled(state == Run::State::Running);
}

void CalibrateTab::showRun()
{
    // The run can move on to another channel by itself, and the box follows it.
    m_channelNo->setValue(session().tester.shownNumber(session().channel));
    // Needed even if the channel is the same, because the box then sends no signal although the
    // constants may be new.
    m_constants->showChannel();
    m_readings->refresh(int(session().run.activity.readings.size()));
    // Keeps the newest reading in view. It follows the refresh, since the new rows don't exist
    // before that.
    m_readingsView->scrollToBottom();
    if (auto *summary = m_summary.window<TCalRunningSummary>())
        summary->UpdateStats();
}

} // namespace

Tab *makeCalibrateTab(Session &session)
{
    return new CalibrateTab(session);
}

void addRunActions(QMenu &options, Session &session)
{
    // Ties a menu entry to a flag by reference, so the flag must live as long as the menu. The
    // check mark is set before the connection is made, so setting it up writes nothing back.
    const auto add = [&](const char *name, const char *caption, bool &flag) {
        QAction *action = widgets::action(&options, {.name = name, .caption = caption}, {});
        action->setCheckable(true);
        action->setChecked(flag);
        QObject::connect(action, &QAction::toggled, &options, [&flag](bool isOn) { flag = isOn; });
        options.addAction(action);
    };
    add("SaveActivityScreenMenuItem", "Auto-Save Activity Screen", session.savesActivity);
    add("mnuSkipImmACAL", "Skip Imm ACAL", session.SkipImmACAL);
    QAction *readings = widgets::action(
        &options, {.name = "mnuSaveTypeAUnc", .caption = "Save Type A Unc to file"}, [&session, &options] {
            const auto path =
                widgets::chooseFileToSave(options.parentWidget()->window(), {.filters = {"Text (*.txt)"}});
            if (!path)
                return;
            const auto saved = exportTypeA(session.tester, *path);
            saved ? inform("Save to text completed") : complain(saved.error());
        });
    options.addAction(readings);
    // Looks at the privileges each time the menu opens, since they can change while the program
    // runs.
    QObject::connect(&options, &QMenu::aboutToShow, readings,
                     [&session, readings] { readings->setEnabled(session.AdminPrivileges); });
}

} // namespace calibration
