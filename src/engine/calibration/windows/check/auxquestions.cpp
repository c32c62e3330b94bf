/*
 * Asks the operator which auxiliary inputs a channel uses and how hot it may get, and turns the
 * typed text into values for the caller. A number passes through askNumber() and then existing().
 * Nothing is stored here: an empty optional tells the caller to keep what it has.
 */
#include "engine/calibration/windows/check/auxquestions.h"

#include "engine/base/state/channelnumbers.h"
#include "engine/calibration/check/limits.h"
#include "engine/dialogs/auxinputs/assignments.h"
#include "metrology/temperaturesensor.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/form.h"

namespace engine::calibration {
namespace {

constexpr QStringView auxPrefix = u"AUX ch ";

// Returning std::nullopt_t lets the questions for a number and for a text both end with this call.
std::nullopt_t refuseEntry()
{
    platform::ask({.text = "Invalid entry", .severity = platform::Severity::Error});
    return std::nullopt;
}

std::optional<int> askNumber(const char *title, const char *prompt)
{
    const QString typed = platform::askText(title, prompt).value_or(QString());
    if (typed.isEmpty())
        return std::nullopt;
    const std::optional<int> number = platform::parseInt(typed);
    // A negative number counts as 0, so -3 deactivates just as 0 does.
    return number ? std::optional(std::max(*number, 0)) : refuseEntry();
}

std::optional<int> existing(int number)
{
    return number <= highestAuxNumber() ? std::optional(number) : refuseEntry();
}

bool mayWatch(int input, int channel)
{
    std::vector<qint64> assignedTo;
    // channelsListing() counts inputs from 0, so input 5 is looked up as 4.
    for (const int each : dialogs::channelsListing(input - 1))
        assignedTo.push_back(base::shownNumber(each));
    return metrology::mayWatch(input, base::shownNumber(channel), assignedTo);
}

std::optional<QString> askMaximum()
{
    constexpr double absoluteZero = -273.15, highestStored = 3276.7;
    const QString typed =
        platform::askText("Max. Temperature", "Enter max. temperature (deg C)").value_or(QString());
    if (typed.isEmpty())
        return std::nullopt;
    const std::optional<double> degrees = widgets::typedNumber(typed);
    // The upper bound is what a qint16 holds in tenths of a degree: 3276.7 * 10 = 32767.
    if (!degrees || *degrees < absoluteZero || *degrees > highestStored)
        return refuseEntry();
    return platform::formatMask(u"0.0", *degrees);
}

} // namespace

QString auxText(int number)
{
    return number > 0 ? auxPrefix.toString() + QString::number(number) : QString("Disabled");
}

qint16 auxNumberIn(const QString &text)
{
    // "Disabled" gives 0 here: past the seven characters of the prefix only "d" is left, which
    // toShort() can't read.
    return text.mid(auxPrefix.size()).toShort();
}

TemperatureAnswers askForTemperatureSafety(int channel, int present)
{
    const std::optional<int> number =
        askNumber("Temperature Safety", "Enter auxiliary number for temperature safety. 0 will deactivate.");
    if (!number)
        return {};
    if (*number == 0)
        return {0, "0"};
    // The input that the channel already has isn't questioned again, so its maximum alone can be
    // changed.
    if (*number != present && !mayWatch(*number, channel))
        return {};
    // Braces evaluate from left to right, so the input is checked before the maximum is asked.
    return {existing(*number), askMaximum()};
}

std::optional<int> askForMonitoredInput()
{
    const std::optional<int> number =
        askNumber("AUX Monitoring", "Enter auxiliary for monitoring. 0 will deactivate.");
    return number ? existing(*number) : std::nullopt;
}

} // namespace engine::calibration
