#include "frontend/start/dialog/startdialog.h"

#include "frontend/maintenance/users/session.h"
#include "frontend/start/advanced/advancedpanel.h"
#include "frontend/start/advanced/procedurefile.h"
#include "frontend/start/advanced/startstep.h"
#include "frontend/start/archive/archivecontrols.h"
#include "frontend/start/archive/selectarchtestform.h"
#include "frontend/start/dialog/procedurelist.h"
#include "frontend/start/dialog/questions.h"
#include "frontend/start/firing/firing.h"
#include "frontend/start/pages/generalpage.h"
#include "frontend/start/rules/pagechecks.h"
#include "frontend/start/rules/request.h"
#include "frontend/start/rules/startrights.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/mainwindow.h"
#include "platform/messages.h"
#include "records/procedures/stepkind.h"

#include <QCheckBox>
#include <QEventLoop>
#include <QScopeGuard>

// The two ways out of the dialog: Start, or Jump, and Cancel.
namespace frontend::start {
void Initialize2::start()
{
    if (m_phase != Phase::Entering || dll::FiringControlVisible() || !m_checks.leaveField()
        || !m_panel->finishEditing())
        return;
    m_phase = Phase::Starting;
    const int outlined = state().CurrentChannel;
    bool requested = false;
    const auto ended = qScopeGuard([&] {
        m_phase = Phase::Entering;
        dll::FiringStartEnded(records::wordBool(requested));
    });

    if (!requireShownSteps())
        return;
    const StartEntries entered = entries();
    const tl::expected<QString, Refusal> procedure = check(entered);
    if (!procedure)
        return refuse(procedure.error());
    if (!confirmTest(entered, m_archive->chamberBefore()) || !confirmStep(entered) || !admitChannels(entered))
        return;
    // Told when the dialog has closed, but no supply is switched on for such a start.
    const Result<void> stepAllowed =
        entered.advanced.AdvStart ? checkStepType(m_panel->table(), entered.advanced.Step) : Result<void>();
    const FiringWaits waits{.pause = [this](std::chrono::milliseconds time) { return pause(time); },
                            .beyondCancel = [this] { m_phase = Phase::BeyondCancel; }};
    // A jump shows no voltage, so it leaves the supply as somebody has set it.
    const auto isPrepared = [&] { return m_jump || prepareFiring(m_general->firingVoltage(), waits); };
    if (stepAllowed && !(isPrepared() && admitChannels(entered)))
        return;
    // During the questions the test has gone on.
    if (const Verdict unchanged = entered.isOfRunningTest() ? checkIsAsItWas(entered) : Verdict(); !unchanged)
        return refuse(unchanged.error());

    storeAndHide();
    dll::ResetR950onStart();
    if (!stepAllowed)
        return alert(stepAllowed.error());
    if (entered.page.name.field.isEmpty() && !m_jump)
        return;
    m_page->fillRecord();
    state().AdvancedStartRecord = entered.advanced;
    const bool hasTurnedElsewhere = state().CurrentChannel != outlined; // while the supplies were prepared
    if (m_aim.toStart.size() == 1 && !hasTurnedElsewhere)
        mainWindow().turnToStarted(*m_aim.toStart.begin());
    StartTest(requestFor(entered, *procedure));
    requested = true;
}

// A plain start runs the newest file, but an advanced one begins in a step that was chosen among those shown.
bool Initialize2::requireShownSteps()
{
    const QString shown = m_procedures->chosen();
    if (!m_procedures->takeTypedName())
        return false;
    const QString name = m_procedures->chosen();
    if (m_jump || !m_general->AdvStartCheck->isChecked() || (name == shown && m_panel->isUpToDate()))
        return true;
    procedureChanged(name);
    alert(QString("\"%1\" has other steps than those that were shown. Nothing has been started. Choose among "
                  "the steps that are shown now, and start again.")
              .arg(name));
    return false;
}

void Initialize2::reject()
{
    if (dll::FiringControlVisible() || m_phase == Phase::BeyondCancel || !isVisible())
        return;
    if (m_phase == Phase::Starting)
        m_phase = Phase::Cancelled;
    if (m_pause)
        m_pause->quit();
    storeAndHide();
}

// The shared record is written only at the last moment: a remote start may use it while the dialog is open.
StartEntries Initialize2::entries() const
{
    records::TAdvancedStartData advanced{.AdvStart = records::wordBool(m_general->AdvStartCheck->isChecked()),
                                         .JumpStart = records::wordBool(m_jump)};
    m_panel->fill(advanced);
    m_archive->fill(advanced);
    std::vector<TypedNumber> numbers = m_general->numbers();
    std::ranges::copy(m_panel->numbers(), std::back_inserter(numbers));
    const StepTable &table = m_panel->table();
    return {.screen = m_screen,
            .aim = m_aim,
            .procedure = m_procedures->chosen(),
            .numbers = std::move(numbers),
            .page = m_page->entries(),
            .options = m_general->isHidden() ? StartOptions() : m_general->options(),
            .advanced = advanced,
            .atPauseStep = table.kindOf(advanced.Step) == records::StepKind::Pause,
            .lacksStep = table.stepCount() > 0 && !table.hasStep(advanced.Step)};
}

tl::expected<QString, Refusal> Initialize2::check(const StartEntries &entries)
{
    return checkStart(entries, [this](const QString &mask) { return searchArchive(this, mask); })
        .and_then([this](const QString &procedure) {
            const Result<void> written =
                m_jump ? writeJumpFile(m_panel->procedure(), m_panel->table()) : Result<void>();
            return written.map([&] { return procedure; }).map_error([](const QString &text) {
                return Refusal{text, {}};
            });
        });
}

// For a jump without a chosen step the dialog shows the one that the test was in when it opened.
bool Initialize2::confirmStep(const StartEntries &entries) const
{
    QString change, question = " Start nevertheless?";
    if (entries.options.suspendedChannel) {
        change = changeOfStepType(m_aim.channel, entries.procedure);
    } else if (m_jump && !m_panel->isStepChosen()) {
        change = changeSince(m_aim, Needed::SameStep);
        question = QString(" Jump to step %1 nevertheless?").arg(entries.advanced.Step);
    }
    return change.isEmpty() || platform::confirmCarefully(change + question);
}

// Channels can be selected while the dialog is open or waits for the supplies, and a suspended one opens it
// without a check. During a login or a question, too.
bool Initialize2::admitChannels(const StartEntries &entries)
{
    for (;;) {
        const std::set<int> channels = channelsStartedBy(entries);
        const Result<void> allowed =
            checkCanPosition(entries).and_then([&] { return checkRights(channels); });
        if (!allowed) {
            alert(allowed.error());
            return false;
        }
        if (m_phase != Phase::Cancelled && !m_jump
            && !confirmStartOf(channels, m_aim, m_general->offersSuspendedStart()))
            return false;
        if (m_phase == Phase::Cancelled) {
            alert("Nothing was started: the label of a channel was scanned meanwhile, which closes the start "
                  "dialog.");
            return false;
        }
        m_aim.toStart = channels;
        if (channelsStartedBy(entries) == channels)
            return true;
    }
}

// Of those that were not checked as the dialog opened, or of all for another user.
Result<void> Initialize2::checkRights(const std::set<int> &channels)
{
    if (m_admittedUser != loggedInUser())
        m_admitted.clear();
    std::set<int> others = channels;
    std::erase_if(others, [this](int channel) { return m_admitted.contains(channel); });
    return checkStartRights(others).map([&] {
        m_admitted.merge(others);
        m_admittedUser = loggedInUser();
    });
}

void Initialize2::refuse(const Refusal &refusal)
{
    if (refusal.text.isEmpty())
        return hide();
    alert(refusal.text);
    if (QWidget *field = refusal.field.isEmpty() ? nullptr : findChild<QWidget *>(refusal.field);
        field && field->isVisible())
        field->setFocus();
}

// What was checked is what starts: meanwhile only Cancel works.
bool Initialize2::pause(std::chrono::milliseconds time)
{
    const QWidgetList inputs{Frame1, m_panel, StartBtn, JumpBtn};
    Dot->setFocus();
    for (QWidget *input : inputs)
        input->setEnabled(false);

    QEventLoop loop;
    QTimer timer;
    timer.setSingleShot(true);
    timer.callOnTimeout(&loop, &QEventLoop::quit);
    timer.start(time);
    m_pause = &loop;
    platform::waitForOperator(loop);
    m_pause = nullptr;

    for (QWidget *input : inputs)
        input->setEnabled(true);
    return !timer.isActive() && m_phase != Phase::Cancelled;
}

void Initialize2::storeAndHide()
{
    m_checks.abandonField();
    const Result<void> stored = m_page->StoreComboHistory();
    hide();
    if (!stored)
        postAlert(stored.error());
}

} // namespace frontend::start
