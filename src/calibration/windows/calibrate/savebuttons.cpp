/*
 * Saves new calibration constants for the channels that the options select. Both buttons share one
 * path: find the channels, turn them and the options into targets, ask before defaults overwrite
 * anything, then hand the targets to SaveCalibration. Its result comes through a callback, which
 * emits saved and then tells the operator.
 */
#include "calibration/windows/calibrate/savebuttons.h"

#include "calibration/core/results/calactivity.h"
#include "calibration/core/run/choice.h"
#include "calibration/windows/messages.h"
#include "widgets/fields/controls.h"

#include <QBoxLayout>
#include <QPushButton>

namespace calibration {
namespace {

using platform::Button;

// Gives the channels as text for chooseChannels. Nothing is returned if the operator cancels the
// question for a group, and the current channel is offered there as a start.
std::optional<QString> InputChannelGroup(const Session &session)
{
    const QString shown = QString::number(session.tester.shownNumber(session.channel));
    if (session.settings.calibrate.allChannels)
        return "all";
    if (session.settings.calibrate.groupChannels)
        return platform::askText("Group Channels", "Enter Channel Range", shown);
    return shown;
}

// That all channels are chosen may date from the last calibration, while the tab shows a single one.
bool mayOverwrite(const Session &session)
{
    const QString whose = session.settings.calibrate.allChannels ? "All channels: " : "";
    return platform::confirmCarefully(whose
                                          + "You are about to overwrite with default cal values.  Overwrite?",
                                      platform::Severity::Warning, Button::Cancel);
}

} // namespace

// Both messages can appear for one saving, when some constants were stored and others rejected.
void tellOfSaved(const Tester &tester, const Result<SavedConstants> &saved)
{
    if (!saved)
        return complain(saved.error());
    if (!saved->channels.empty())
        inform("New calibration values have been saved.");
    if (saved->rejected > 0)
        warn(badCalsNotSaved(tester));
}

SaveButtons::SaveButtons(Session &session) : m_session(session)
{
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->addWidget(widgets::button("SaveChCalButton", "S&ave", [this] { SaveChCalButtonClick(false); }));
    if (isServiceInstallation(session.tester.paths().SystemPath))
        row->addWidget(widgets::button("btnReset", "Default", [this] { SaveChCalButtonClick(true); }));
}

void SaveButtons::SaveChCalButtonClick(bool setsDefaults)
{
    const auto list = InputChannelGroup(m_session);
    // A cancelled question and a blank list both end the click without a message.
    if (!list || list->trimmed().isEmpty())
        return;
    const auto chosen = chooseChannels(m_session, *list);
    if (!chosen)
        return warn(chosen.error());
    const auto targets =
        chosenTargets(m_session.tester, planOf(m_session.settings.calibrate), chosen->channels);
    // Defaults may already be waiting among the new constants when "Save" is clicked, so that
    // button asks for confirmation too.
    const bool hasDefaults = std::ranges::any_of(targets, [this](const Target &target) {
        const auto found = m_session.newConstants.find(target);
        return found != m_session.newConstants.end() && found->second.isDefault();
    });
    if ((setsDefaults || hasDefaults) && !mayOverwrite(m_session))
        return;
    // Comes after the question, so that Cancel leaves the new constants alone, and before the
    // saving, which works from them.
    if (setsDefaults)
        setDefaults(m_session, targets);
    if (!chosen->leftOut.isEmpty())
        warn("These channels are left out:\r\n" + chosen->leftOut);
    SaveCalibration(m_session, m_steps, targets, [this](const Result<SavedConstants> &stored) {
        // Listeners are told first, so they can refresh before a message is shown. The signal is
        // emitted for a failed saving too.
        Q_EMIT saved();
        tellOfSaved(m_session.tester, stored);
    });
}

} // namespace calibration
