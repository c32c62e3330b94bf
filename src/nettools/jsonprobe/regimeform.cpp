#include "nettools/jsonprobe/regimeform.h"

#include "formats/rangelist.h"
#include "formats/typedlist.h"
#include "nettools/jsonprobe/mainform.h"
#include "nettools/jsonprobe/replytext.h"
#include "nettools/jsonprobe/templates.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "widgets/fields/controls.h"

#include <QEventLoop>

namespace jsonprobe {
namespace {

constexpr double glance = 0.1, longestDelay = 86400; // seconds

void PauseSeconds(double seconds)
{
    QEventLoop loop;
    QTimer::singleShot(int(std::lround(1000 * seconds)), Qt::PreciseTimer, &loop, &QEventLoop::quit);
    loop.exec();
}

} // namespace

Result<std::vector<int>> startList(const QString &selection, const QString &list, int channels)
{
    std::vector<int> indexes;
    if (!selection.isEmpty()) {
        if (const Result<void> checked = formats::checkTypedList(selection); !checked)
            return failure(checked.error());
        for (int number = 1; number <= channels; ++number) {
            if (formats::rangeHolds(platform::toAnsi(selection), number))
                indexes.push_back(number - 1);
        }
        return indexes;
    }
    for (const QString &item : list.split(u',')) {
        const int number = platform::parseInt(item).value_or(0);
        if (number < 1)
            return failure(QString("\"%1\" is not a channel number.").arg(item));
        indexes.push_back(number - 1);
    }
    return indexes;
}

TRegimeForm::TRegimeForm(TMainForm &main) : Dialog("RegimeForm", "Regime Test", &main), m_main(main)
{
    using namespace widgets;
    add(label("Explanation",
              "Regimes can start with only one channel selected at a time. Use this form to test "
              "sequentially starting multiple channels with the same regime."))
        ->setWordWrap(true);
    auto *form = add(new Form);
    RegimeEdit = form->add("Regime to run", textField("RegimeEdit", "Regime1"));
    ChansEdit = form->add("(DEFAULT) Channels to start (1-based)", textField("ChansEdit"));
    CSVEdit = form->add("(ELSE USE) Channels as csv (1-based)",
                        textField("CSVEdit",
                                  "1,2,9,10,17,18,25,26,33,34,41,42,3,4,11,12,19,20,27,28,35,36,43,44,"
                                  "5,6,13,14,21,22,29,30,37,38,45,46,7,8,15,16,23,24,31,32,39,40,47,48"));
    CSVEdit->setMinimumWidth(fontMetrics().horizontalAdvance(CSVEdit->text()) / 2);
    CSVEdit->setCursorPosition(0);
    TimeEdit =
        form->add("Delay (sec) b/w chn starting", new NumberField("TimeEdit", {0, longestDelay}, glance));
    StartButton = addButton("StartButton", "Start", [this] { StartButtonClick(); });
}

void TRegimeForm::StartButtonClick()
{
    StartButton->setEnabled(false);
    const Result<void> done = startAll();
    StartButton->setEnabled(true);
    if (!done && m_main.isVisible())
        platform::notify({.text = done.error(), .severity = platform::Severity::Error});
}

Result<void> TRegimeForm::startAll()
{
    const Result<std::vector<int>> channels =
        exchange(templateOf(1, 2))
            .and_then([](const QString &reply) { return valueInReply(reply, "TestChannels"); })
            .and_then([this](int count) { return startList(ChansEdit->text(), CSVEdit->text(), count); });
    if (!channels)
        return failure(channels.error());
    for (const int channel : *channels) {
        const std::optional<double> delay = TimeEdit->value();
        if (!delay)
            return failure(QString("\"%1\" is not a delay in seconds.").arg(TimeEdit->text()));
        PauseSeconds(*delay);
        if (const Result<void> started = startIfAvailable(channel); !started)
            return started;
    }
    return {};
}

Result<void> TRegimeForm::startIfAvailable(int channel)
{
    const Result<int> activity = exchange(templateOf(4, 7), channel).and_then([](const QString &reply) {
        return valueInReply(reply, "RF1");
    });
    if (!activity)
        return failure(activity.error());
    if (*activity == 0)
        return exchange(regimeStart(RegimeEdit->text()), channel).map([](const QString &) {});
    platform::ask({QString("0-based channel %1 is not Available.").arg(channel)});
    return {};
}

Result<QString> TRegimeForm::exchange(const Template &request, int channel)
{
    const auto mayGoOn = [this] { return m_main.isConnected() && m_main.isVisible(); };
    PauseSeconds(glance);
    m_main.write(request.text(channel)); // at the last moment: both windows can be used meanwhile
    m_main.clearReply();                 // or the last reply would pass for this one's
    if (mayGoOn())
        m_main.SendBtnClick();
    while (mayGoOn() && m_main.reply().isEmpty())
        PauseSeconds(glance);
    if (m_main.reply().isEmpty())
        return failure("There is no connection to the tester. Connect in the main window.");
    return m_main.reply();
}

} // namespace jsonprobe
