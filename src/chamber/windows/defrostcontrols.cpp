#include "chamber/windows/defrostcontrols.h"

#include "chamber/windows/controllerform.h"
#include "passwords/passwords.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"
#include "widgets/fields/controls.h"

namespace chamber {

using namespace widgets;

namespace {

// How often an operator has ended a chamber's problem state.
struct Resets {
    int count = 0;
    platform::DateTime last = 0;
};

void complain(const QString &sentence)
{
    platform::notify({.text = sentence, .severity = platform::Severity::Error});
}

void defrost(TTrevikEVcontrollerForm &form)
{
    const ChamberRange range = form.controller().range();
    const auto answer = platform::askText("Defrost chamber", "Chamber no.:", QString::number(range.first));
    if (!answer)
        return;
    const auto number = platform::parseInt(*answer);
    if (number && range.has(*number))
        form.controller().command(*number, "Defrost");
    else
        complain(*answer + " is not a legal chamber number.");
}

// Somebody who resets it again and again should find out what is wrong with the fan.
bool mayReset(const QString &systemFolder, const Resets &resets)
{
    constexpr int mostADay = 3;
    constexpr platform::DateTime aDay = 1;
    if (resets.count <= mostADay || platform::now() - resets.last > aDay)
        return true;
    const auto password = platform::askSecret(
        "Customer Service", QString("The problem state was last reset at %1. Enter Customer Service password")
                                .arg(platform::dateTimeText(resets.last)));
    if (!password || password->isEmpty())
        return false;
    const Result<bool> admitted =
        passwords::matchesSetting(systemFolder + "\\System.ini", passwords::customerService, *password);
    if (!admitted.value_or(false))
        complain(admitted ? "The password is wrong." : admitted.error());
    return admitted.value_or(false);
}

void onChamber(TTrevikEVcontrollerForm &form, int chamber, Resets &resets)
{
    Controller &controller = form.controller();
    if (!controller.statusOf(chamber).reportsError) {
        if (platform::confirmCarefully("Do you want to defeat safeties for 5 minutes?"))
            controller.command(chamber, "DefeatSafeties");
        return;
    }
    if (platform::confirmCarefully(
            "The chamber has entered the problem state for a reason, and resetting the problem state "
            "may cause "
            "permanent damage on the chamber. Are you absolutely sure you want to reset?")
        && mayReset(controller.host().configuration.systemFolder, resets)) {
        controller.command(chamber, "ResetStuckFan");
        resets = {.count = resets.count + 1, .last = platform::now()};
    }
}

} // namespace

void addDefrostControls(TTrevikEVcontrollerForm &form)
{
    form.addPanel(row({button("DefrostBtn", "Defrost", [&form] { defrost(form); }), stretch}));
    form.onDoubleClick = [&form, resets = std::map<int, Resets>()](int chamber) mutable {
        onChamber(form, chamber, resets[chamber]);
    };
}

} // namespace chamber
