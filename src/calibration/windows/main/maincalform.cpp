/*
 * Runs the main window: it builds menus, status bar and pages, starts the session, downloads to
 * the boards and shuts everything down. The pages work on one shared Session, and m_current names
 * the page that has been entered; a page is left before another is entered or a download begins.
 * start() loads the settings before it shows the pages and opens the link before it talks to
 * hardware. Closing first stops the run, then settles unsaved work, and at last switches off the
 * channels and equipment and closes the link.
 */
#include "calibration/windows/main/maincalform.h"

#include "boards/windows/setnetform.h"
#include "calibration/core/channels/ranges.h"
#include "calibration/core/channels/saving.h"
#include "calibration/core/run/choice.h"
#include "calibration/core/start/leftovers.h"
#include "calibration/core/start/startup.h"
#include "calibration/windows/boards/dlform.h"
#include "calibration/windows/calibrate/calibratetab.h"
#include "calibration/windows/calibrate/leakagenoiseform.h"
#include "calibration/windows/calibrate/savebuttons.h"
#include "calibration/windows/equipment/equipmentmenu.h"
#include "calibration/windows/messages.h"
#include "calibration/windows/verification/checkactions.h"
#include "formats/rootconfig.h"
#include "platform/texts/namedbynumber.h"
#include "records/channel.h"
#include "widgets/fields/controls.h"
#include "widgets/program.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/firstsize.h"
#include "widgets/windows/logout.h"

#include <QApplication>
#include <QCloseEvent>
#include <QEventLoop>
#include <QLabel>
#include <QMenuBar>
#include <QStatusBar>
#include <QTabWidget>
#include <QTimer>

namespace calibration {

using namespace std::chrono_literals;

namespace {

QString systemTypeName(const Tester &tester)
{
    switch (tester.settings.SystemType) {
    case 0:
        return "Lab system";
    case 1:
    case 2:
        return "500 ms SR";
    case 3:
        // Type 3 covers two kinds of system, and the board at position 0 decides between them.
        return tester.boardTypeOf(0).brdType != 0 ? "50 ms MR" : "50 ms SR";
    case 4:
    case 5:
    case 6:
    case 7:
        return "SR950";
    default:
        return "Unknown system";
    }
}

// How an order ends. Keys and mouse wait for that.
Result<void> outcomeOf(const std::function<void(Done)> &order)
{
    std::optional<Result<void>> outcome;
    QEventLoop loop;
    order([&](const Result<void> &told) {
        outcome = told;
        loop.quit();
    });
    // The order may answer before it returns. The loop must not be started then, as quit() has no
    // effect on a loop that isn't running yet and exec() would wait for an answer that has already
    // come.
    if (!outcome)
        loop.exec(QEventLoop::ExcludeUserInputEvents);
    return outcome.value_or(Result<void>());
}

// A run that was stopped leaves those that it has measured.
std::vector<Target> unsavedConstants(const Session &session)
{
    // Declined constants are passed over, so they neither count as unsaved at logout nor are
    // offered again at closing.
    std::vector<Target> targets;
    for (const auto &[target, constants] : session.newConstants) {
        if (!constants.isDeclined)
            targets.push_back(target);
    }
    return targets;
}

} // namespace

TMainCalForm::TMainCalForm(Session &session) : m_session(session), m_pages(new QTabWidget)
{
    setObjectName("TMainCalForm");
    setWindowTitle("Trevik Setup and Calibration");
    m_pages->setObjectName("PageControl1");
    setCentralWidget(m_pages);
    // The status bar must exist before the pages, whose signals write to its panels. The menus can
    // come first, since their actions look at m_tabs only when triggered.
    makeMenus();
    makeStatusBar();
    makeTabs();
    // The first function tells whether a run, changed settings or unsaved constants would be lost;
    // the second stops what the current page runs by hand.
    widgets::closeBeforeLogout(
        *this,
        [this] {
            return m_session.run.isRunning() || m_session.ChangesMade || !unsavedConstants(m_session).empty();
        },
        [this] {
            if (Tab *tab = m_tabs[std::size_t(m_current)])
                tab->stopByHand();
        });
}

TMainCalForm::~TMainCalForm() = default;

void TMainCalForm::makeMenus()
{
    const auto add = [this](QMenu *menu, const char *name, const char *caption, auto triggered,
                            const QKeySequence &keys = {}) {
        menu->addAction(widgets::action(this, {.name = name, .caption = caption, .keys = keys}, triggered));
    };
    // Captures nothing but the window, so copies of it can stay in the menu actions after
    // makeMenus() has returned.
    const auto refreshTabs = [this] {
        for (Tab *tab : m_tabs) {
            if (tab)
                tab->refresh();
        }
    };
    QMenu *file = menuBar()->addMenu("&File");
    add(file, "mnuScanNewEquipment", "Scan new equipment",
        [=, this] { scanEquipment(this, m_session, refreshTabs); });
    add(file, "Exit1", "E&xit", [this] { close(); });
    QMenu *options = menuBar()->addMenu("&Options");
    add(options, "Setnetcard1", "Set &net adapter", [this] {
        m_adapterWindow.open(
            [this] { return new boards::TSetNetForm(m_session.tester.paths().SystemPath, this); });
    });
    addEquipmentActions(*options, m_session, refreshTabs);
    addRunActions(*options, m_session);
    addCheckActions(*options, m_session);
    add(
        options, "NoiseAndLeakage", "Noise and Leakage Test", [this] { openNoiseTest(); },
        Qt::CTRL | Qt::Key_F1);
    add(options, "mnuForceDownload", "Force Download", [this] { forceDownload(); });
    add(options, "CopyConfigFiles", "Copy Config Files",
        [this] { inform(copyConfigFiles(m_session.tester)); });
    QMenu *help = menuBar()->addMenu("&Help");
    add(
        help, "HelpTopics1", "Help Topics",
        [] { widgets::showHelp(formats::helpFile(), "Trevik.chm was not found in the Trevik directory."); },
        Qt::Key_F1);
    add(help, "About1", "About", [] { inform("Trevik Calibration " + QApplication::applicationVersion()); });
}

void TMainCalForm::openNoiseTest()
{
    // The current page stays entered while the noise window opens, so it is asked whether it can
    // be left but isn't told to leave. A page without a Tab has no objection.
    if (Tab *tab = m_tabs[std::size_t(m_current)]; !tab || tab->mayLeave())
        m_noiseWindow.open([this] { return new TLeakageNoiseForm(m_session, this); });
}

void TMainCalForm::makeStatusBar()
{
    // The position of a text is the panel number that pages send with statusChanged. Panel 0 is
    // also written by this window during start and downloads.
    const char *texts[] = {"Status:", "Control Type:", "Mode", "Channel:", "Range", ""};
    for (std::size_t index = 0; index < m_panels.size(); ++index) {
        m_panels[index] = widgets::label(QString("StatusPanel%1").arg(index), texts[index]);
        statusBar()->addWidget(m_panels[index], 1);
    }
    const Tester &tester = m_session.tester;
    statusBar()->addPermanentWidget(widgets::label("SystemIDEdit", tester.paths().SystemID));
    statusBar()->addPermanentWidget(widgets::label("SystemTypeEdit", systemTypeName(tester)));
}

void TMainCalForm::makeTabs()
{
    // m_tabs and m_pages grow together, so one index serves for both. An entry that yields no Tab
    // still gets an empty, disabled page, which keeps the numbers in step.
    for (const TabEntry &entry : tabEntries()) {
        const int index = int(m_tabs.size());
        Tab *tab = entry.make ? entry.make(m_session) : nullptr;
        m_tabs.push_back(tab);
        m_pages->addTab(tab ? tab : new QWidget, entry.title);
        m_pages->setTabEnabled(index, tab);
        if (tab) {
            connect(tab, &Tab::saveWanted, this, &TMainCalForm::saveSettings);
            connect(tab, &Tab::statusChanged, this, [this](int panel, const QString &text) {
                // A panel number outside the array makes at() throw instead of writing to a stray
                // label.
                m_panels.at(std::size_t(panel))->setText(text);
            });
        }
    }
    // Relies on the page for additional input boards being the last of tabEntries(); an entry
    // added behind it would be hidden in its place.
    if (m_session.tester.settings.AddInputBrd == 0)
        m_pages->setTabVisible(int(m_tabs.size()) - 1, false);
    // Connected last, so that adding and disabling pages above doesn't call changeTab() while the
    // window is still being built.
    connect(m_pages, &QTabWidget::currentChanged, this, &TMainCalForm::changeTab);
}

void TMainCalForm::start(const QStringList &faults)
{
    LoadedSettings loaded = loadSettings(m_session.tester.paths().SystemPath);
    m_session.settings = std::move(loaded.settings);
    beginSettings(m_session.tester.settings.SystemType, m_session.settings);
    m_session.ChangesMade = true;
    // The pages take their values from the session, so this has to follow loading and
    // beginSettings().
    for (Tab *tab : m_tabs) {
        if (tab)
            tab->showSettings();
    }
    widgets::giveFirstSize(*this, {1000, 700}); // by now the pages show only what this tester has
    show();
    // Told after show(), so that the messages have a window to belong to. What the caller found
    // comes first, then the notes from loading the settings, then those on the verifications.
    for (const QString &fault : faults + loaded.notes + m_session.loadVerifications())
        warn(fault);
    if (m_session.tester.boardTypeOf(0).SpecialRange == HyperSwitch)
        inform("In Rivevozuvir, Range 1 chg is used for Charge and Range 4 chg is used for Discharge.");
    openLink();
    m_panels[0]->setText("Status: Idle");
    switchOffLeftovers(m_session, [](const QString &text) {
        platform::notify({.text = text, .severity = platform::Severity::Warning});
    });
    // No change of page announces the first one, so it is entered here, after the link was tried
    // and leftovers were dealt with.
    m_tabs[std::size_t(m_current)]->enter();
    // The timer lets start() return before the download opens its modal dialog. Without an open
    // link there is nothing to download to.
    if (m_session.settings.equipment.AutoDownloadEnabled && m_session.link.isOpen())
        QTimer::singleShot(100ms, this, &TMainCalForm::downloadAtStart);
}

void TMainCalForm::openLink()
{
    // A failure doesn't end the program: the window stays usable, and steps such as the download
    // at start test isOpen(). The exact cause goes to the log, a short text to the operator.
    if (const auto opened = m_session.link.open(m_session.tester); !opened) {
        qWarning().noquote() << opened.error();
        warn(m_session.tester.settings.Net_Adapter_Name.isEmpty() ? "Net adapter settings required."
                                                                  : "Cannot Initialize LAN");
    }
}

void TMainCalForm::changeTab(int index)
{
    // Also catches the call that a refused change causes below. From page 2 to 5, a refusal sets
    // the index back to 2, which signals again with 2, equal to m_current.
    if (index == m_current)
        return;
    Tab *left = m_tabs[std::size_t(m_current)];
    // The tab widget has already switched when this runs, so a refusal has to switch back. Entries
    // are asked about only if the page can be left at all.
    if (left && !(left->mayLeave() && left->mayDropEntries())) {
        m_pages->setCurrentIndex(m_current);
        return;
    }
    if (left)
        left->leave();
    m_current = index;
    if (Tab *entered = m_tabs[std::size_t(index)])
        entered->enter();
}

// Nothing else is asked of the boards during a download.
void TMainCalForm::beginDownload()
{
    // Paired with the enter() in endDownload(). A download must end there whether it works or
    // fails, or pages and menus stay disabled.
    if (Tab *tab = m_tabs[std::size_t(m_current)])
        tab->leave();
    m_pages->setEnabled(false);
    menuBar()->setEnabled(false);
}

void TMainCalForm::sendCalibrations()
{
    m_panels[0]->setText("Status: Downloading Cal Constants");
    // If the channels can't be listed, the list is empty. The window is released in the callback,
    // not when this call returns.
    downloadCalConstants(m_session.tester, m_session.commands,
                         channelsIn(m_session.tester, "all").value_or(std::vector<int>()),
                         [this](const Result<void> &sent) { endDownload(sent); });
}

void TMainCalForm::endDownload(const Result<void> &outcome)
{
    m_panels[0]->setText("Status: Idle");
    m_pages->setEnabled(true);
    menuBar()->setEnabled(true);
    // The page is entered again only after pages and menus work, and the fault is told last, when
    // the window is back in its idle state.
    if (Tab *tab = m_tabs[std::size_t(m_current)])
        tab->enter();
    if (!outcome)
        warn(outcome.error());
}

void TMainCalForm::forceDownload()
{
    constexpr int firstBoard = 0;
    if (Tab *tab = m_tabs[std::size_t(m_current)]; tab && !tab->mayLeave())
        return; // a channel runs by hand, or a board is being saved
    // The run is checked before the page is asked to drop its entries, so they aren't given up for
    // a download that a run forbids.
    if (const auto idle = m_session.run.checkIdle(); !idle)
        return warn(idle.error());
    if (Tab *tab = m_tabs[std::size_t(m_current)]; tab && !tab->mayDropEntries())
        return;
    beginDownload();
    m_panels[0]->setText("Status: No Controller");
    // Constants are sent only after the firmware has loaded. A failure skips them and goes
    // straight to endDownload(), which releases the window and tells the fault.
    m_session.commands.reloadFirmware(firstBoard, [this](const Result<void> &loaded) {
        if (loaded)
            sendCalibrations();
        else
            endDownload(loaded);
    });
}

void TMainCalForm::downloadAtStart()
{
    // Pages and menus are already blocked while the dialog is open. The constants follow once it
    // closes, however it was closed.
    beginDownload();
    TDLForm dialog(m_session, this);
    widgets::runModal(dialog);
    sendCalibrations();
}

void TMainCalForm::saveSettings()
{
    // Collects what the pages hold into the session first; otherwise the values written would be
    // those from before the last edits.
    for (Tab *tab : m_tabs) {
        if (tab)
            tab->storeSettings();
    }
    // The namespace is needed, as the bare name would find this member function.
    const auto saved = calibration::saveSettings(m_session.tester.paths().SystemPath, m_session.settings);
    if (!saved)
        return complain(saved.error());
    // Reached only after a successful write. After a failure the flag keeps its value, so closing
    // can still offer to save.
    m_session.ChangesMade = false;
}

// A run ends with everything off and at rest before the window goes on.
bool TMainCalForm::mayStop()
{
    Run &run = m_session.run;
    if (run.isRunning() && !confirm("Do you want to Stop Process?"))
        return false;
    // Called without a run too, so that the loop below is the one place that waits for rest.
    // WaitForMoreEvents sleeps between events instead of spinning, and user input stays shut out.
    run.quit();
    while (run.state() != Run::State::Idle)
        QApplication::processEvents(QEventLoop::ExcludeUserInputEvents | QEventLoop::WaitForMoreEvents);
    return true;
}

void TMainCalForm::offerToSaveConstants()
{
    std::vector<Target> targets = unsavedConstants(m_session);
    if (targets.empty())
        return;
    // A channel can have several targets but is named once, in ascending order: targets of
    // channels 4, 2 and 4 give 2 and 4.
    std::set<int> measured;
    for (const Target &target : targets)
        measured.insert(target.channel);
    std::vector<qint64> numbers;
    for (const int channel : measured)
        numbers.push_back(m_session.tester.shownNumber(channel));
    const QString whose =
        "They are of " + platform::namedByNumber("channel", numbers) + ", whose run did not come to its end.";
    // Any answer but Yes leaves the constants unsaved and lets the closing go on.
    if (platform::ask(savingQuestion(m_session, targets, whose)) != platform::Button::Yes)
        return;
    const ChosenChannels chosen = calibratable(m_session, {measured.begin(), measured.end()});
    if (!chosen.leftOut.isEmpty())
        warn("These channels are left out:\r\n" + chosen.leftOut);
    // Targets of channels that were left out are dropped, so that SaveCalibration() gets only
    // those that can be calibrated.
    std::erase_if(targets, [&](const Target &target) {
        return std::ranges::find(chosen.channels, target.channel) == chosen.channels.end();
    });
    Sequence steps;
    Result<SavedConstants> saved;
    // The wait keeps steps, targets and saved alive until the callback has run. The real result,
    // good or bad, is kept in saved, so done() gets a plain success and the return value is
    // ignored.
    std::ignore = outcomeOf([&](const Done &done) {
        SaveCalibration(m_session, steps, targets, [&](const Result<SavedConstants> &outcome) {
            saved = outcome;
            done({});
        });
    });
    tellOfSaved(m_session.tester, saved);
}

bool TMainCalForm::mayClose()
{
    // Entries that the operator keeps, or a page's refused offer to save, stop the closing here.
    // Declining to save settings or constants doesn't; after those, only the last question can.
    if (Tab *tab = m_tabs[std::size_t(m_current)]; tab && !tab->mayDropEntries())
        return false;
    for (Tab *tab : m_tabs) {
        if (tab && !tab->offerToSave())
            return false;
    }
    if (m_session.ChangesMade && confirm("Save Calibration Settings before Exit?"))
        saveSettings();
    offerToSaveConstants();
    if (m_session.settings.prompts.warnOfDefaults) {
        if (const QString channels = CheckForDefaults(m_session.tester); !channels.isEmpty())
            warn("One or more channels still has default slope of 1.00: \n" + channels);
    }
    return confirm("Are you sure you want to exit?");
}

void TMainCalForm::closeEvent(QCloseEvent *event)
{
    // The run is stopped before the other questions, so it stays stopped even if the operator then
    // decides not to exit.
    if (!mayStop() || !mayClose())
        return event->ignore();
    // Comes before leave() and shutDown(), which may still give orders over the link.
    m_session.link.clear();
    if (Tab *tab = m_tabs[std::size_t(m_current)])
        tab->leave();
    shutDown();
    event->accept();
}

void TMainCalForm::restEquipment()
{
    if (!m_session.link.isOpen())
        return;
    // The steps are a member used again for this order, so what an earlier one left is cleared
    // first.
    m_session.equipmentSteps.clear();
    const auto rested =
        outcomeOf([this](const Done &done) { m_session.equipment.rest(m_session.equipmentSteps, done); });
    if (!rested)
        complain(rested.error());
}

// Whatever was driven by hand is off before the link closes. What can't be reached is tried at the next
// start.
void TMainCalForm::shutDown()
{
    // The session's channel is added when it is missing from the list and passes the check. With 3
    // and 5 driven and 7 selected, all three are stopped; with 5 selected, it isn't stopped twice.
    std::vector<int> channels = m_session.commands.drivenChannels();
    if (std::ranges::find(channels, m_session.channel) == channels.end()
        && m_session.commands.checkChannel(m_session.channel))
        channels.push_back(m_session.channel);
    for (const int channel : channels) {
        // Each stop is awaited before the next. A failure is told and the loop goes on, so one
        // dead channel doesn't keep the others on.
        const auto stopped = outcomeOf([&](const Done &done) { m_session.commands.stop(channel, done); });
        if (!stopped)
            complain(stopped.error());
    }
    restEquipment();
    // Waits for orders still under way before closing. The test of isOpen() ends the wait if the
    // link goes down meanwhile.
    while (m_session.link.isOpen() && !m_session.link.isIdle())
        QApplication::processEvents(QEventLoop::ExcludeUserInputEvents | QEventLoop::WaitForMoreEvents);
    m_session.meter.close();
    m_session.link.close();
}

} // namespace calibration
