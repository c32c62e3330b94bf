/*
 * Lets the operator pick a channel, edit its specifications and run it by hand. The session's
 * channel is the shared state: ChannelNrChange moves it, and showChannel brings the panels in line
 * with it. Entries that were typed but not set are guarded by mayDropEntries, which is asked
 * before another channel is shown. Set and Reset change the tester's stored data first and then
 * download it to the boards. While a run is active, the entries and the channel number are locked.
 */
#include "calibration/windows/channels/channeltab.h"

#include "calibration/core/channels/saving.h"
#include "calibration/core/start/startup.h"
#include "calibration/windows/channels/epcmaintform.h"
#include "calibration/windows/channels/runpanel.h"
#include "calibration/windows/channels/specpanel.h"
#include "calibration/windows/messages.h"
#include "calibration/windows/verification/checkactions.h"
#include "platform/texts/numbers.h"
#include "records/channelstate.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/fields/stepbox.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/windowslot.h"

#include <QBoxLayout>

namespace calibration {
namespace {

using platform::Button, platform::Severity;
using records::ChannelState;

// The place marker receives what rescaledBy reports for the chosen channels.
constexpr char fullScaleWarning[] =
    "All values on this page are set, also I Max, V Min, V Max and the lower ranges. That changes the full "
    "scale of %1. Unless it is that of their hardware, their currents or voltages will be wrong. What a cell "
    "may get belongs into I safe and V safe.";

// Ties the channel number, the specifications and the manual run together. enter and leave form a
// pair: the first switches the auxiliary panel on and sets the reading, the second ends both.
class ChannelTab : public Tab
{
public:
    explicit ChannelTab(Session &session);

    void showSettings() override;
    void storeSettings() override;
    void refresh() override { m_reset->setVisible(session().AdminPrivileges); }
    void enter() override;
    bool mayLeave() override { return !m_run->isRunning(); }
    bool mayDropEntries() override;
    void leave() override;
    void stopByHand() override;

private:
    Tester &tester() const { return session().tester; }
    // The shown number of the last channel, which may differ from its index.
    int lastNumber() const { return tester().shownNumber(tester().channelCount() - 1); }
    QWidget *makeHead();
    void ChannelNrChange(int number);
    void showChannel();
    void showUse();
    void SaveChSettingsButtonClick();
    void ResetChButtonClick();
    std::optional<std::vector<int>> askChannels();
    bool askSafeVoltages(Specifications &specs);
    void download(const std::vector<int> &channels, const QString &success);
    void openEPC();

    widgets::StepBox *m_channelNr;
    QLabel *m_place;
    widgets::RadioGroup *m_onSet;
    QWidget *m_set, *m_reset;
    SpecPanel *m_specs;
    RunPanel *m_run;
    widgets::WindowSlot m_EPC;
};

// The run panel gets mayDropEntries as a function, so it can ask about unsaved entries without
// knowing the specifications panel.
ChannelTab::ChannelTab(Session &session)
    : Tab("Maintenance", session),
      m_specs(new SpecPanel(session.tester)),
      m_run(new RunPanel(session, [this] { return mayDropEntries(); }))
{
    auto *content = new QHBoxLayout(this);
    QWidget *checks =
        widgets::row({makeComparisonButton(session), makeTestLogButton(session), widgets::stretch});
    content->addWidget(widgets::column({makeHead(), m_specs, checks}));
    content->addWidget(widgets::column({m_run, m_specs->externals()}), 1);
    connect(m_run, &RunPanel::statusChanged, this, &Tab::statusChanged);
    // The externals sit in the other column, outside the layout of m_specs, and are therefore
    // locked separately.
    connect(m_run, &RunPanel::runningChanged, this, [this](bool isRunning) {
        m_specs->setEnabled(!isRunning);
        m_specs->externals()->setEnabled(!isRunning);
        m_channelNr->setEnabled(!isRunning);
        showUse();
    });
    connect(m_specs, &SpecPanel::EPCmaintenanceWanted, this, [this] { openEPC(); });
}

QWidget *ChannelTab::makeHead()
{
    const int first = tester().shownNumber(0);
    m_channelNr = new widgets::StepBox("ChannelNr", first, lastNumber(), first);
    // Steps past either end have to reach ChannelNrChange, which wraps them around.
    m_channelNr->letStepsGoBeyond();
    connect(m_channelNr, &QSpinBox::valueChanged, this, [this](int number) { ChannelNrChange(number); });
    m_place = widgets::label("CtrlBdNr");
    m_onSet = new widgets::RadioGroup(
        "rgOnSetReset", "On Set", {"Single Channel", "Group of Channels", "All Channels"}, 0, Qt::Horizontal);
    m_set = widgets::button("SaveChSettingsButton", "S&et", [this] { SaveChSettingsButtonClick(); });
    m_reset = widgets::button("ResetChButton", "&Reset", [this] { ResetChButtonClick(); });
    QLabel *caption = widgets::label("ChannelLabel", "&Channel:");
    caption->setBuddy(m_channelNr);
    return widgets::column(
        {widgets::row({caption, m_channelNr, m_place, widgets::stretch, m_set, m_reset}), m_onSet});
}

void ChannelTab::showSettings()
{
    m_run->showSettings(session().settings.channel);
    m_onSet->setCurrent(std::clamp(session().settings.channel.onSetReset, 0, 2));
    // This system type has control mode 0 only. The setting is corrected and shown again, or
    // storeSettings would read the old mode back from the panel.
    if (tester().settings.SystemType == 3) {
        session().settings.channel.controlMode = 0;
        m_run->showSettings(session().settings.channel);
    }
    session().channel = firstFreeChannel(tester()).value_or(0);
    m_channelNr->setValue(tester().shownNumber(session().channel));
    // Needed although the number was just set: the session already has this channel, so
    // ChannelNrChange sees no other one and shows nothing.
    showChannel();
}

void ChannelTab::storeSettings()
{
    m_run->storeSettings(session().settings.channel);
    session().settings.channel.onSetReset = m_onSet->current();
}

void ChannelTab::enter()
{
    refresh();
    // The limit is set before the number, since the channel count may have changed while another
    // tab was open.
    m_channelNr->setLast(lastNumber());
    m_channelNr->setValue(tester().shownNumber(session().channel));
    m_run->showSettings(session().settings.channel);
    showChannel();
    m_run->setReading(session().link.isOpen());
    session().commands.switchPanel(session().auxPanel, true);
}

void ChannelTab::leave()
{
    m_run->setReading(false);
    m_run->storeSettings(session().settings.channel);
    session().commands.switchPanel(session().auxPanel, false);
}

void ChannelTab::stopByHand()
{
    // mayDropEntries and the EPC window call this too, also when nothing runs, hence the check.
    if (m_run->isRunning())
        m_run->StartStopMaintenanceClick();
}

// Steps pass over a channel that another one has taken over.
void ChannelTab::ChannelNrChange(int number)
{
    const int count = tester().channelCount();
    const int typed = tester().channelOfShown(number);
    // Wraps around at both ends. With 8 channels, index 8 becomes 0 and -1 becomes 7.
    const int wanted = typed >= count ? 0 : typed < 0 ? count - 1 : typed;
    // The direction comes from the number before wrapping. A step up from channel 7 of 8 gives 8,
    // which is still upwards, while the wrapped 0 would look like a step down.
    const int step = typed < session().channel ? -1 : 1;
    int channel = wanted;
    // A blocked channel can still be reached by typing its number, as this holds for steps alone.
    const auto passesOver = [this](int each) {
        return m_channelNr->isStepping() && tester().stateOf(each) == ChannelState::Blocked;
    };
    // Stepping up from 1 with 2 and 3 blocked ends at 4. The count of tries ends the loop if all
    // channels are blocked, and adding count keeps the remainder from going negative: (0 - 1 + 8)
    // % 8 is 7.
    for (int tried = 0; tried < count && passesOver(channel); ++tried)
        channel = (channel + step + count) % count;
    // The question comes only if the channel really changes. A refusal keeps the old channel, and
    // its number is put back below.
    const bool isOther = channel != session().channel && mayDropEntries();
    if (isOther)
        session().channel = channel;
    // Without the blocker, correcting the number would call this method again.
    const QSignalBlocker unnoticed(m_channelNr);
    m_channelNr->setValue(tester().shownNumber(session().channel));
    if (isOther)
        showChannel();
}

// A cell isn't driven while the question waits for its answer.
bool ChannelTab::mayDropEntries()
{
    if (!m_specs->isChanged())
        return true;
    stopByHand();
    // Refusing keeps the entries but doesn't resume a run that was stopped above.
    if (!widgets::mayLose("Channel settings", "Continue", widgets::Keeping::Set))
        return false;
    // Loads the panel afresh for the current channel, which discards what was typed.
    m_specs->showChannel(session().channel);
    return true;
}

void ChannelTab::showChannel()
{
    const int channel = session().channel;
    m_place->setText(tester().shownPlace(channel));
    const bool isInUse = tester().stateOf(channel) != ChannelState::Available;
    m_channelNr->setStyleSheet(isInUse ? "color: red" : "");
    if (const auto *open = m_EPC.window<TEPCmaintForm>(); open && open->channel() != channel)
        m_EPC.close(); // its "Start" drives the shown channel
    m_specs->showChannel(channel);
    m_run->showChannel();
    showUse();
}

void ChannelTab::showUse()
{
    // Set and Reset are also closed for a channel that may hold a test, even if nothing runs here.
    const bool isFree = !m_run->isRunning() && !tester().mayHoldTest(session().channel);
    m_set->setEnabled(isFree);
    m_reset->setEnabled(isFree);
}

// Turns the "On Set" choice into channels and has the operator confirm them. Nothing is returned
// for a cancelled or blank list, an unreadable one or a refusal, and the caller then stops without
// a further message.
std::optional<std::vector<int>> ChannelTab::askChannels()
{
    const QString question = "Are you sure you want to SET the channel settings for ";
    const QString number = QString::number(tester().shownNumber(session().channel));
    QString list = number, whom = "channel " + number + " ?";
    if (m_onSet->current() == 1) {
        list = platform::askText("Group of Channels", "Enter Group of Channels to Save").value_or(QString());
        whom = "channels " + list + " ?";
        if (list.trimmed().isEmpty())
            return std::nullopt;
    } else if (m_onSet->current() == 2) {
        list = "all";
        whom = "all the channels?";
    }
    const auto channels = channelsIn(tester(), list);
    if (!channels) {
        warn(channels.error());
        return std::nullopt;
    }
    // Entries that can't be read yield no warnings here. SaveChSettingsButtonClick reads them
    // again and reports the error.
    const auto specs = m_specs->typed();
    QStringList warnings;
    if (const QString rescaled = specs ? rescaledBy(*specs, tester(), *channels) : QString();
        !rescaled.isEmpty())
        warnings << QString(fullScaleWarning).arg(rescaled);
    if (const QString shared = specs ? tellOfSharedSensor(*specs, tester(), *channels) : QString();
        !shared.isEmpty())
        warnings << shared;
    // If the full scale changes or a sensor is shared, the plain question gives way to the careful
    // one, with the warnings below it.
    const bool isSure = warnings.isEmpty()
                            ? confirm(question + whom)
                            : platform::confirmCarefully(question + whom + "\n\n" + warnings.join("\n\n"));
    return isSure ? std::optional(*channels) : std::nullopt;
}

// False when the operator cancels, since "No" sets the voltage as it is.
bool ChannelTab::askSafeVoltages(Specifications &specs)
{
    // Yes takes the proposal and No keeps the voltage; both let the saving go on. If the highest
    // is 4.18 and Vsafe is 4.2, Yes sets 4.18 and No leaves 4.2.
    const auto replace = [](double &voltage, double proposal, const QString &question) {
        const Button answer = platform::ask({.text = question,
                                             .severity = Severity::Question,
                                             .buttons = {Button::Yes, Button::No, Button::Cancel}});
        if (answer == Button::Yes)
            voltage = proposal;
        return answer != Button::Cancel;
    };
    const double highest = highestSafeVoltage(specs), lowest = lowestSafeVoltage(specs);
    // A voltage within its bound isn't asked about. Cancelling the first question skips the
    // second.
    return (specs.chg.Vsafe <= highest
            || replace(specs.chg.Vsafe, highest,
                       "Do you want to reduce VSafe Charge to 1% of voltage span below Max V Charge?"))
           && (specs.dis.Vsafe >= lowest
               || replace(
                   specs.dis.Vsafe, lowest,
                   "Do you want to increase VSafe Discharge to 1% of voltage span above Min V Discharge?"));
}

// Every check and question comes before storeSpecifications, so leaving early stores nothing. Only
// then are the channel shown afresh and the boards supplied.
void ChannelTab::SaveChSettingsButtonClick()
{
    const auto channels = askChannels();
    if (!channels)
        return;
    // Takes both the administrator's rights and a service installation; one alone isn't enough.
    const bool isPrivileged = session().AdminPrivileges && isServiceInstallation(tester().paths().SystemPath);
    // A tester without a link can be set up too.
    const bool hasController = !session().link.isOpen() || m_run->hasController();
    const SetRights rights{hasController, isPrivileged, session().channel};
    if (const auto checked = checkSet(tester(), *channels, rights); !checked)
        return warn(checked.error());
    auto specs = m_specs->typed();
    if (!specs)
        return warn(specs.error());
    if (!askSafeVoltages(*specs))
        return;
    if (const auto stored = storeSpecifications(tester(), *channels, *specs); !stored)
        return complain(stored.error());
    // Shown before the download, so the panel has the stored values even if a board can't be
    // reached.
    showChannel();
    download(*channels, m_onSet->current() == 0 ? "Channel saved" : "Channels saved");
}

void ChannelTab::ResetChButtonClick()
{
    const int channel = session().channel;
    // Refused before the question, so the operator isn't asked to confirm a reset that can't be
    // done.
    if (tester().isCombined(channel))
        return warn("This channel is combined with others.  It must be uncombined to set the specs.");
    if (!platform::acceptCarefully(
            "If you click OK, specs and ratios for this channel will be reset. The channel will not "
            "operate properly until new specs are entered."))
        return;
    if (const auto reset = resetChannel(tester(), channel); !reset)
        return complain(reset.error());
    showChannel();
    // The empty text means that a successful reset gives no message, while a failed download still
    // warns.
    download({channel}, {});
}

// Sends the stored settings of these channels to the boards. By now they are saved in any case, so
// a failure is a warning about the boards and not about the saving.
void ChannelTab::download(const std::vector<int> &channels, const QString &success)
{
    downloadCalConstants(tester(), session().commands, channels, [success](const Result<void> &sent) {
        if (!sent)
            warn("The settings are saved, but not every board has them. " + sent.error());
        else if (!success.isEmpty())
            inform(success);
    });
}

void ChannelTab::openEPC()
{
    // The window leaves the tab usable and has no run of its own: its signals start and stop the
    // one in the run panel.
    m_EPC.open(
        [this] {
            auto *window = new TEPCmaintForm(session(), this);
            connect(window, &TEPCmaintForm::started, m_run, &RunPanel::startECC);
            connect(window, &TEPCmaintForm::stopped, this, &ChannelTab::stopByHand);
            return window;
        },
        Qt::NonModal);
}

} // namespace

// The tab is made without a parent, so the caller has to take ownership of it.
Tab *makeChannelTab(Session &session)
{
    return new ChannelTab(session);
}

} // namespace calibration
