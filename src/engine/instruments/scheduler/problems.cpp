/*
 * Turns the code of a problem or of an analyzer's state into English text, by a search through a
 * fixed table. A code that isn't listed still gives a text with its number in it.
 */
#include "engine/instruments/scheduler/problems.h"

namespace engine::instruments {
namespace {

// Codes below 100 are values of FraProblem and must agree with it; those from 100 on belong to the
// analyzers. Two codes may share a text, as 200 and 201 do, so a text can't be turned back into
// its code. The order is free as long as each code stands here once, since the first match is
// taken.
constexpr std::pair<int, const char *> texts[] = {
    {1, "MUX not working."},
    {2, "Cannot connect to the frequency response analyzer."},
    {3, "Starting test on the frequency response analyzer failed."},
    {4, "Cannot connect to the Solartron frequency response analyzer."},
    {12, "Cell voltage outside FRA limits."},
    {13, "FRA profile is not the correct type or corrupt"},
    {14, "FRA profile does not exist."},
    {100, "EDA not downloaded."},
    {101, "EDA PB downloading."},
    {102, "EDA DSP downloading."},
    {103, "No EDA controller board."},
    {200, "Cell voltage out of FRA or EDA range."},
    {201, "Cell voltage out of FRA or EDA range."},
    {300, "FRA or EDA suspended by user."},
    {400, "Normal"},
    {410, "waiting to sync the 188 to the Sharc on reset"},
    {420, "Software control current auto zeroing"},
    {421, "Software control amplitude adjustment"},
    {422, "Applying polarization"},
    {423, "Delay between polarization and measurements"},
    {424, "Start of impedance measurements"},
    {450, "Over Voltage over 5V"},
    {451, "Adjusting Voltage  current is out of adjustment range. Readjusting"},
    {452, "Current range too low"},
    {453, "Current range too high"},
    {454, "Min Current reading range to low"},
    {455, "Current range too high"},
    {456, "The desired MUX channel cannot be selected"},
    {457, "MUX CHANNEL DESIRED NOT AVAILABLE"},
    {458, "voltage too high for shunt selected"},
    {460, "Channel selected"},
    {503, "Set System Type"},
    {504, "Download"},
    {505, "No reply from FRA"},
    {506, "FRA Busy"},
    {515, "FRA Error"},
    {551, "Unable to balance voltage"},
    {552, "Unable to achieve set voltage"},
    {553, "Over current"},
    {554, "Over voltage"},
    {555, "Test Debug"},
    {600, "OK"},
    {601, "Data point"},
    {604, "Download"},
    {605, "No reply"},
    {606, "Busy"},
    {607, "Lost its mind"},
    {700, "NotInUse"},
    {701, "InUse"},
    {702, "Measuring"},
    {703, "Stopping"},
    {704, "Paused"},
    {705, "SafetyLimit"},
    {706, "MeasuringOCV"},
    {707, "ExpEnd"},
};

} // namespace

// 12 gives "Cell voltage outside FRA limits.", while 0, for no problem, has no line and gives
// "Unknown 0". A caller that wants an empty text for no problem has to check for 0 itself.
QString problemText(int code)
{
    for (const auto &[known, text] : texts) {
        if (known == code)
            return text;
    }
    return QString("Unknown %1").arg(code);
}

} // namespace engine::instruments
