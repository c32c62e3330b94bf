/*
 * Builds the start dialog from the procedure list, a page of fields, the archive controls and the
 * advanced panel, and prepares it afresh at each opening. openFor() loads the names and resets the
 * parts, fits them to the selected channels, for a jump locks the list on the running procedure,
 * and only then shows the window. A change of the chosen procedure passes through
 * procedureChanged() to the page, the archive controls and the panel. Scanned codes come in
 * through BarcodeEntry, which calls back into the dialog.
 */
#include "frontend/start/dialog/startdialog.h"

#include "frontend/maintenance/users/session.h"
#include "frontend/start/advanced/advancedpanel.h"
#include "frontend/start/archive/archivecontrols.h"
#include "frontend/start/dialog/barcodeentry.h"
#include "frontend/start/dialog/procedurelist.h"
#include "frontend/start/pages/generalpage.h"
#include "frontend/start/rules/fieldtexts.h"
#include "frontend/start/rules/folders.h"
#include "frontend/start/rules/offers.h"
#include "frontend/start/rules/startrights.h"
#include "frontend/startup/engine/channelcommands.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/files/procedurechecks.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/longwork.h"

#include <QApplication>
#include <QBoxLayout>
#include <QScreen>

namespace frontend::start {
namespace {

enum AdvancedScreen { Offered = 1, Shown = 2 }; // Advanced_Start_Screen

constexpr int listCharacters = 95, panelCharacters = 150, lines = 40;
constexpr QMargins roomForFrame(8, 30, 8, 8);
constexpr std::chrono::milliseconds titleInterval(300);

QString captionOf(int screen)
{
    return screen < Screen2 ? "Start test setup" : "Start test setup (type" + signedText(screen) + ")";
}

// A regime for which no answer can be had counts as one without a chamber.
bool usesChamber(const QString &name)
{
    return isRegime(name) ? RegimeUsesEnvChamber(name).value_or(false)
                          : ProcUsesEnvChamber(withoutExtension(name));
}

} // namespace

// Members are initialised in the order of their declaration in the class: the pages need m_checks,
// m_page may be m_general, and the archive controls, the panel and Frame1 take what was made
// before them. Reordering the declarations would pass on pointers not yet set.
Initialize2::Initialize2(QWidget &mainWindow)
    : Dialog("Initialize2", captionOf(settings().Initialization_Screen), &mainWindow),
      m_screen(settings().Initialization_Screen),
      m_checks(*this, [](const QString &sentence) { postAlert(sentence); }),
      m_procedures(new ProcedureList),
      m_general(new GeneralPage(m_checks)),
      m_page(isGeneralScreen(m_screen) ? m_general : makeDataPage(m_screen, m_checks)),
      m_archive(new ArchiveControls(*m_procedures, *m_general)),
      m_panel(new AdvancedPanel(m_archive)),
      Frame1(widgets::column({m_procedures, m_page})),
      Dot(new QWidget(this))
{
    m_archive->setPanel(m_panel);
    // The general page is needed behind a data page as well, for its AdvStartCheck, opSMR and the
    // archive controls. No layout takes it in then, so it gets its parent here and stays hidden.
    if (m_page != m_general) {
        m_general->setParent(this);
        m_general->hide();
    }
    setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
    Frame1->setObjectName("Frame1");
    m_procedures->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    m_page->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    auto *sides = new QHBoxLayout;
    content()->addLayout(sides, 1);
    sides->addWidget(Frame1, 1);
    sides->addWidget(m_panel, 2);
    Dot->setObjectName("Dot");
    // Tab doesn't stop here, but Dot still has a place in the tab order from which Tab goes on.
    Dot->setFocusPolicy(Qt::ClickFocus);
    Dot->setFixedSize(1, 1);

    // With the accepting role they would look as if Enter pressed them.
    StartBtn = addButton(
        "StartBtn", "&Start", [this] { start(); }, QDialogButtonBox::YesRole);
    // Calls the same start() as StartBtn; SetJumpStart() shows just one of the two.
    JumpBtn = addButton(
        "JumpBtn", "&Jump", [this] { start(); }, QDialogButtonBox::YesRole);
    CancelBtn = addButton(
        "CancelBtn", "&Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole);
    setEscapeButton(CancelBtn);
    m_checks.exempt(CancelBtn);
    connectParts();
}

void Initialize2::connectParts()
{
    m_titleTimer.callOnTimeout(this, &Initialize2::nameChannels);
    connect(m_procedures, &ProcedureList::chosenChanged, this, &Initialize2::procedureChanged);
    connect(m_procedures, &ProcedureList::rowChosen, m_page, &Page::procedureChosen);
    connect(m_general->AdvStartCheck, &QCheckBox::toggled, this, &Initialize2::showAdvancedPanel);
    connect(m_panel, &AdvancedPanel::pauseStepClicked, this, [this] {
        alert("You cannot jump to a Pause step");
        reject();
    });
    new BarcodeEntry(*this, *m_procedures,
                     {.start = [this] { start(); },
                      .cancel = [this] { reject(); },
                      .takeFileName = [this](const QString &name) { return takeFileName(name); },
                      .passes = [this] { return m_checks.passes(); },
                      .page = m_page,
                      .numbersBeginEmpty = m_page != m_general});
}

// True when the dialog stands open. After a failure it stays hidden, since LoadProcs() hides it
// first.
bool Initialize2::openFor(const StartOpening &opening)
{
    // The start that is under way still needs the page and the step table.
    if (m_phase != Phase::Entering) {
        raise();
        return isVisible();
    }
    m_jump = opening.jump;
    m_aim = opening.aim;
    m_admitted = opening.admitted;
    m_admittedUser = loggedInUser();
    if (!LoadProcs())
        return false;
    // This resets the panel, so it has to come before SetJumpStart(), which reads the present
    // point from the panel.
    chooseChannels();
    if (!SetJumpStart())
        return false;
    pollMeanwhile();
    Center();
    pollMeanwhile();
    setTabOrder(CancelBtn, Dot); // from where Tab leads to the top
    // The scanner's next code must land in no field.
    (m_aim.from == Aim::From::Label || m_jump ? Dot : m_procedures)->setFocus();
    // Called while the dialog is still hidden, this stops the title timer, so the timer has to be
    // started after it.
    nameChannels();
    m_titleTimer.start(titleInterval);
    show();
    raise();
    activateWindow();
    return true;
}

bool Initialize2::LoadProcs()
{
    hide();
    m_checks.abandonField();
    pollMeanwhile();
    std::optional<QStringList> names;
    // With regimes switched off no folder is handed over for them.
    const auto regimes = settings().UseRegime ? std::optional(inRegimeFolder()) : std::nullopt;
    widgets::runInBackground(
        parentWidget(), "Reading the procedure folder",
        [&, folder = inProcedureFolder()](auto &) { names = listProcedures(folder, regimes); });
    // Still without a value if no list came back from the folder.
    if (!names) {
        alert("There are no TREVIK tests available.");
        return false;
    }
    ClearAdvancedStartData();
    // If a procedure was chosen before, this clears it and so runs procedureChanged() with an
    // empty name, ahead of the resets below.
    m_procedures->setNames(*names);
    m_archive->reset(m_jump);
    m_general->reset();
    if (m_page != m_general)
        m_page->reset();
    m_page->alignFieldsWith(m_procedures->form());
    return true;
}

void Initialize2::chooseChannels()
{
    const bool isSingle = !m_jump && CountSelected() == 1;
    // The setting counts only for a single channel on the general page. With Shown and one channel
    // the box is visible and ticked; with two channels the option becomes 0, and the box is hidden
    // and unticked. A jump hides the box too but ticks it, so the panel shows.
    const int option = isSingle && m_page == m_general ? settings().Advanced_Start_Screen : 0;
    const bool offersAdvanced = option == Offered || option == Shown;
    m_general->nameSuspendedChannel(m_aim.channel);
    m_panel->reset(isSingle ? SelectedChan() : m_aim.channel, m_jump);
    m_general->AdvStartCheck->setVisible(offersAdvanced);
    m_general->AdvStartCheck->setChecked(m_jump || option == Shown);
    // Set here as well because toggled comes only with a change: an unchanged tick wouldn't reach
    // showAdvancedPanel().
    m_panel->setVisible(m_general->AdvStartCheck->isChecked());
}

bool Initialize2::SetJumpStart()
{
    StartBtn->setVisible(!m_jump);
    JumpBtn->setVisible(m_jump);
    m_general->setVisible(m_page == m_general && !m_jump);
    m_procedures->setLocked(m_jump);
    if (!m_jump)
        return true;
    // The extension record only holds the first 25 letters of the name.
    m_aim.procedure = platform::trimmedText(state().positions[m_aim.channel].ProcName);
    // Works although the list was locked above. The new choice loads the panel's grid through
    // procedureChanged() before the present point is asked for.
    m_procedures->choose(m_aim.procedure + procedureExtension);
    const Result<int> shown = m_panel->showPresentPoint();
    if (!shown) {
        alert(shown.error());
        return false;
    }
    // The aim holds one less than the step shown: 5 becomes 4.
    m_aim.step = *shown - 1;
    return true;
}

// It is entered and left, so that it is checked like a typed one.
bool Initialize2::takeFileName(const QString &name)
{
    m_page->setFileName(name);
    if (!m_checks.leaveField())
        return false;
    // The field gets the focus only so that the next call can take it away again, which is what
    // sets off the check.
    if (auto *field = m_page->findChild<QWidget *>(m_page->entries().name.field); field && field->isVisible())
        field->setFocus();
    leaveField();
    // If the focus is anywhere but on Dot by now, the name counts as refused.
    return focusWidget() == Dot;
}

// The scanner's next code must land in no field, but Tab goes on from here.
void Initialize2::leaveField()
{
    // Puts Dot right behind the field being left. After setFocus() it would be too late, as
    // focusWidget() would then be Dot itself.
    setTabOrder(focusWidget(), Dot);
    Dot->setFocus();
}

void Initialize2::showAdvancedPanel(bool shown)
{
    // An archived test can't stay switched on behind a hidden panel.
    if (!shown)
        m_archive->switchOff();
    m_panel->setVisible(shown);
    if (isVisible())
        Center();
}

// The title names what Start or Jump acts on: more channels can be selected behind the dialog.
void Initialize2::nameChannels()
{
    // Only the entries set here are filled in; they are read afresh at each tick, as ticks and
    // selection may have changed.
    const std::set<int> channels =
        channelsStartedBy({.aim = m_aim,
                           .options = {.suspendedChannel = m_general->opSMR->isChecked()},
                           .advanced = {.AdvStart = records::wordBool(m_general->AdvStartCheck->isChecked()),
                                        .AdvChannel = records::i16(m_panel->channel())}});
    const QString caption = captionOf(m_screen);
    setWindowTitle(channels.empty() ? caption : caption + " - " + namesOf(channels));
    // The timer ends itself at the first tick after the dialog was hidden; openFor() starts it
    // again.
    if (isHidden())
        m_titleTimer.stop();
}

void Initialize2::Center()
{
    // Layout changes still waiting, such as a panel just shown, have to be done before sizes are
    // taken.
    QApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    // 95 average characters wide, or 95 + 150 = 245 with the panel.
    const int characters = listCharacters + (m_panel->isHidden() ? 0 : panelCharacters);
    // A visible dialog keeps its height, so toggling the panel changes the width; a hidden one
    // starts with 40 lines.
    const QSize wanted(characters * fontMetrics().averageCharWidth(),
                       isVisible() ? height() : lines * fontMetrics().height());
    const QRect available = parentWidget()->screen()->availableGeometry();
    layout()->activate();
    // The margins take 16 off the width and 38 off the height: 1920 x 1080 leaves 1904 x 1042. The
    // minimum size is applied last and wins over the screen's limit.
    QRect place({}, wanted.boundedTo(available.size().shrunkBy(roomForFrame)).expandedTo(minimumSizeHint()));
    place.moveCenter(available.center());
    setGeometry(place);
}

void Initialize2::procedureChanged(const QString &name)
{
    ChamberList *chambers = m_page->chamberList();
    // An empty name, sent when the choice is cleared, leaves the chamber list as it was, while the
    // calls below still run with it.
    if (chambers && !name.isEmpty())
        chambers->setNeeded(settings().Environmental_Chamber > 0 && usesChamber(name));
    m_general->offerSuspendedStart(!isRegime(name));
    m_archive->offerAppend(!isRegime(name));
    m_panel->LoadAdvancedGrid(name);
    m_archive->restorePoint();
}

} // namespace frontend::start
