/*
 * Turns the pair of numbers in an alarm report into the text for the operator. The source picks
 * either a fixed table of texts or a sentence that carries the code as a board number. A pair that
 * fits neither yields a null QString, which callers can tell by isEmpty().
 */
#include "formation/windows/main/alarms.h"

#include <map>

namespace formation {

QString alarmText(qint64 source, qint64 code)
{
    // Codes have a meaning only together with their source: 3 is a shutdown here, but running on
    // batteries in ofPower.
    static const std::map<qint64, const char *> ofTester{
        {TesterRunsAlready, "TvkTest32 already running - not restarted"},
        {TesterStarted, "TvkTest32 sucessfully started"},
        {3, "TvkTest32 shut down"},
        {10, "Low free resources"},
        {11, "Free resources restored"},
        {20, "Low harddisk"},
        {21, "Harddisk space restored"},
    };
    static const std::map<qint64, const char *> ofPower{
        {OnBatteries, "UPS running on batteries"},
        {PowerRestored, "Utility power restored"},
    };
    const auto textIn = [code](const auto &texts) {
        const auto found = texts.find(code);
        return found == texts.end() ? QString() : QString(found->second);
    };
    switch (AlarmSource(source)) {
    case AlarmSource::Tester:
        return textIn(ofTester);
    case AlarmSource::ResetBoard:
        return QString("Reset board #  %1").arg(code);
    case AlarmSource::PowerFail:
        return QString("Power fail board #  %1").arg(code);
    case AlarmSource::LostController:
        return QString("Lost controller board #  %1").arg(code);
    case AlarmSource::Power:
        return textIn(ofPower);
    }
    // Reached for a source outside the enum, as the switch has no default.
    return {};
}

} // namespace formation
