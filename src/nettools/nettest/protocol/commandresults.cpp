#include "nettools/nettest/protocol/replytexts.h"
#include "platform/texts/text.h"
#include "records/remote/payload.h"

namespace nettest {
namespace {

using namespace records;
using namespace records::remote;
using Words = std::map<int, const char *>;

const Words startResults = {{10, "Cannot start regimes with more than one channel selected."},
                            {12, "Advanced start is not compatible with regimes."},
                            {14, "No test procedure was selected, please select a test procedure"},
                            {15, "Channel not Active. Jump start impossible"},
                            {16, "Channel not Selected. Advanced start impossible"},
                            {17, "Channel not Suspended, Cannot Restart"},
                            {18, "The maximum length of the data file name is 256 characters."},
                            {19, "Name is not a unique filename."},
                            {20, "Name is not a unique filename"},
                            {21, "EV Chamber in use"},
                            {22, "Invalid entry."},
                            {23, "Channel in use"},
                            {24, "No Channels were selected to be started."},
                            {25, "EV Chamber in use."}};

const Words checkResults = {{0, "OK"},
                            {1, "Channel not available or selected"},
                            {2, "Procedure does not exist"},
                            {3, "Sub routine procedures do not exist"},
                            {4, "File name exists in Archive"},
                            {5, "Invalid file name"},
                            {6, "Invalid EV chamber number"},
                            {7, "Compile error. Use function (6, 12) for details"}};

const Words restartResults = {{0, "OK"},
                              {1, "Invalid channel"},
                              {2, "Channel not available"},
                              {3, "Illegal combination of options"},
                              {4, "Archived file does not exist"},
                              {5, "Procedure from archived file does not exist"},
                              {6, "Illegal test step"},
                              {7, "Cannot start at a blank step type"},
                              {8, "Cannot start at this step type"},
                              {9, "Cannot remove the requested number of data points"}};

QString inWords(int result, const Words &words, const QString &otherwise)
{
    return words.contains(result) ? words.at(result) : otherwise + QString::number(result);
}

std::optional<QString> unlessDone(int result, const Words &words, const QString &otherwise)
{
    return result == 0 ? std::nullopt : std::optional(inWords(result, words, otherwise));
}

QString scanningSwitched(const TUDPData &reply, const QString &command)
{
    const char *outcome = reply.Len != 1 ? "no validation" : reply.get<u8>() == 1 ? "OK" : "Fail";
    return line("Channel", reply.Chan + 1) + "\nSMB " + command + u' ' + outcome;
}

} // namespace

std::optional<QString> resultOfCommand(const TUDPData &reply)
{
    const int result = reply.get<u16>();
    switch (reply.request()) {
    case Request::StartTest:
        return unlessDone(result, startResults, "Result of Start Test: ");
    case Request::StartDirectMode:
        return unlessDone(result, {}, "Result of starting direct mode: ");
    case Request::SetDirectOutput:
        return unlessDone(result, {}, "Result of setting direct mode: ");
    case Request::CheckStart:
        return inWords(result, checkResults, "Unknown problem ");
    case Request::NextEventText:
        return reply.Len == 0 ? "No more error messages"
                              : platform::fromAnsi(payloadBytes(reply, 0, reply.Len));
    case Request::Restart:
        return inWords(result, restartResults, "Unknown problem ");
    case Request::SmbStopScanning:
        return scanningSwitched(reply, "Suspend");
    case Request::SmbStartScanning:
        return scanningSwitched(reply, "Resume");
    case Request::LogIn:
        return reply.get<u8>() == 1 ? "Successfully logged in." : "Log in failed.";
    case Request::LogOut:
        return reply.get<u8>() == 1 ? "Successfully logged out." : "Log out failed.";
    default:
        return std::nullopt;
    }
}

} // namespace nettest
