#include "nettools/nettest/windows/prompts.h"

#include "nettools/nettest/protocol/requests.h"
#include "platform/files/paths.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/remote/commands.h"
#include "records/remote/status.h"
#include "widgets/fields/form.h"
#include "widgets/windows/filedialogs.h"

namespace nettest {
namespace {

using platform::askText;

std::optional<QString> chooseName(QWidget *parent, const widgets::FileRequest &request)
{
    const auto path = widgets::chooseFileToOpen(parent, request);
    return path ? std::optional(platform::baseNameOf(*path)) : std::nullopt;
}

std::optional<QString> askComment(const QString &proposal = {})
{
    return askText("Enter test comment", "Comment", proposal);
}

std::optional<TestNames> askNames(const std::optional<QString> &procedure, bool withComment = true)
{
    const auto test = procedure ? askTestName() : std::nullopt;
    const auto comment = test && withComment ? askComment() : QString();
    if (!test || !comment)
        return std::nullopt;
    return TestNames{*test, *procedure, *comment};
}

Asked startOf(Request kind, int channel, const std::optional<TestNames> &names)
{
    return names && platform::orComplain(checkFileName(names->procedure, roomForProcedure(*names)))
               ? startTest(kind, channel, *names)
               : Asked();
}

Asked unlessRefused(const Result<QByteArray> &request, platform::Severity severity = platform::Severity::None)
{
    if (request)
        return *request;
    platform::notify({.text = request.error(), .severity = severity});
    return std::nullopt;
}

} // namespace

std::optional<QString> chooseProcedure(QWidget *parent)
{
    return chooseName(parent, {"Procedure", "C:\\Trevik\\Procedur", {"Test procedure (*.000)"}});
}

std::optional<QString> chooseRegime(QWidget *parent)
{
    const auto name =
        chooseName(parent, {"Regime", "C:\\Trevik\\Procedur\\RegimeFiles", {"Regime files (*.QRF)"}});
    return name && platform::orComplain(checkFileName(*name, sizeof(TStartData01::RegimeName)))
               ? name
               : std::nullopt;
}

std::optional<QString> askTestName(const QString &proposal)
{
    return askText("Enter test file name", "File name", proposal);
}

std::optional<int> askWholeNumber(const QString &title, const QString &prompt, const QString &proposal)
{
    return platform::parseInt(askText(title, prompt, proposal).value_or(proposal));
}

std::optional<float> typedSingle(const QString &text)
{
    const std::optional<double> number = widgets::typedNumber(text);
    if (number && std::abs(*number) <= std::numeric_limits<float>::max())
        return float(*number);
    return std::nullopt;
}

Asked askLogIn()
{
    const auto user = askText("Enter user name", "User name");
    const auto password = user ? platform::askSecret("Enter password", "Password") : std::nullopt;
    return password ? logIn(*user, *password) : Asked();
}

Asked askProcedureExists()
{
    const auto name = askText("Enter procedure name", "Procedure name");
    if (!name)
        return std::nullopt;
    return request(Request::ProcedureExists, allChannels,
                   platform::toAnsi(name->chopped(platform::extensionOf(*name).size())));
}

Asked askFileExists()
{
    const auto name = askTestName({});
    return name ? request(Request::TestNameExists, allChannels, platform::toAnsi(platform::fileNameOf(*name)))
                : Asked();
}

Asked askGlobalFlags(bool isNextGen)
{
    const auto flags = askText("Enter test Global Flag as in hex", "Global Flag",
                               isNextGen ? "0x0000000000000000" : "0x00000000");
    return flags ? unlessRefused(setGlobalFlags(*flags, isNextGen), platform::Severity::Warning) : Asked();
}

Asked askSelection()
{
    return selectChannels(askText("Select channels", "List of channel").value_or(QString()));
}

Asked askStartTest(QWidget *parent)
{
    return startOf(Request::StartTest, allChannels, askNames(chooseProcedure(parent)));
}

Asked askCheckStart(QWidget *parent, int channel)
{
    return startOf(Request::CheckStart, channel, askNames(chooseProcedure(parent), false));
}

Asked askStartRegime(QWidget *parent, int channel)
{
    const auto names = askNames(chooseRegime(parent));
    return names ? startRegime(channel, *names) : Asked();
}

Asked askVariable(int channel)
{
    const int number = askWholeNumber("Enter VARiable number [1..15]", "VAR num", "1").value_or(0);
    if (number < 1 || number > variableCount)
        return std::nullopt;
    const auto value = typedSingle(askText("Enter VARiable value", "VAR value").value_or(QString()));
    return value ? request(Request::SetVariable, channel, platform::bytesOf(TAsSetVAR{u8(number), *value}))
                 : Asked();
}

// The tester stores them for all further tests of the channel, and answers nothing that is shown.
Asked askSafetyLimits(int channel)
{
    constexpr TSafetySpec example{
        .VSafeMax = 3, .VSafeMin = 0.1f, .ISafeChg = 2, .ISafeDis = 2.7f, .PBatSafeChg = 5, .PBatSafeDis = 4};
    const QString question =
        QString("Channel %1 will get these safety limits and keep them for its next tests:\n"
                "Voltage: %2 V to %3 V\nCharge: %4 A, %5 W\nDischarge: %6 A, %7 W\nDo you want to set them?")
            .arg(channel + 1)
            .arg(example.VSafeMin)
            .arg(example.VSafeMax)
            .arg(example.ISafeChg)
            .arg(example.PBatSafeChg)
            .arg(example.ISafeDis)
            .arg(example.PBatSafeDis);
    return platform::confirmCarefully(question)
               ? request(Request::SetSafetyLimits, channel, platform::bytesOf(example))
               : Asked();
}

Asked askStartData(int channel)
{
    const auto test = askTestName({});
    const auto comment = test ? askComment("Demo comment") : std::nullopt;
    const auto rate = comment ? askText("Enter test C Rate", "C Rate", "1") : std::nullopt;
    return rate ? unlessRefused(setStartData(channel, *test, *comment, typedSingle(*rate))) : Asked();
}

} // namespace nettest
