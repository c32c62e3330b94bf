/*
 * Drives the client windows, and a Python process that loads the client library, against a
 * laboratory of eight simulated channels. Each test walks one channel through a whole life: start,
 * watch, suspend, release and, in two of them, fetching the data file. The fixture supplies the
 * procedure and the log-in settings, and the tests wait through the laboratory until a channel
 * state or a reply arrives. Channels count from 0 in the laboratory and from 1 in the windows, so
 * 7 here is channel 8 there.
 */
#include "nettools/jsonprobe/mainform.h"
#include "nettools/nettest/windows/mainform.h"
#include "platform/files/paths.h"
#include "testing/frontend/laboratory.h"
#include "testing/windows/windows.h"

#include <QCryptographicHash>
#include <QPlainTextEdit>
#include <QProcess>
#include <QSpinBox>

namespace {

using namespace test;
using platform::Button;
using records::ChannelState;

// The clients and a real engine on simulated boards.
class Live : public testing::Test
{
protected:
    Live() { putProcedure(sent, "Sent from outside", steps); }

    void requireLogIn()
    {
        // The key is the MD5 of the user name directly followed by the password, so it fits the
        // two answers that the tests give at log-in. The file must be there before the laboratory
        // is switched on.
        putFile(sample::sysPath + "\\TvkNetSettings.ini",
                "[General]\nUseAuthentication=1\n[User1]\nUserID=anna\nPasswordKey="
                    + QCryptographicHash::hash("annasecret", QCryptographicHash::Md5).toHex());
    }

    static QByteArray archived(const QString &name)
    {
        return contentOf(sample::sysPath + "\\Archive\\" + name);
    }

    // The text of the box that `action` leads to.
    QString told(const std::function<void()> &action, const QStringList &answers = {})
    {
        // Each answered prompt is itself counted as seen, so the wait is for one box more than
        // there are answers. With 5 boxes seen before and 2 answers, the eighth box is the one
        // returned.
        const qsizetype before = lab.user->seen().size();
        for (const QString &answer : answers)
            lab.user->willAnswer(Button::Ok, answer);
        action();
        EXPECT_TRUE(lab.runUntil([&] { return lab.user->seen().size() > before + answers.size(); }));
        return lab.user->seen().last();
    }

    Laboratory lab{{.channels = 8, .fourRanges = false}};
    // The step would last ten hours, so the tests have to end it themselves, while the one-second
    // report gives them data to fetch soon.
    const std::vector<Step> steps{
        charge("1").end("StepTime", " = ", "10:00:00").report("StepTime", "00:00:01"), endStep()};
    const QString sent = "D:\\Sent.000", fetched = "D:\\Outside.008";
};

TEST_F(Live, PythonRunsATestThroughTheLibrary)
{
    lab.switchOn(20);
    QProcess python;
    python.setProcessChannelMode(QProcess::ForwardedChannels);
    python.start("python3", {OUTSIDER, platform::programFolder() + "/libTvkNetLib.so",
                             platform::nativePath(sent), platform::nativePath(fetched)});
    // Waits through the laboratory instead of QProcess::waitForFinished(), which would block this
    // thread for as long as the script runs.
    ASSERT_TRUE(
        lab.runUntil([&] { return python.state() == QProcess::NotRunning; }, std::chrono::seconds(120)));
    ASSERT_EQ(python.exitCode(), 0);
    EXPECT_EQ(contentOf(fetched), archived("Outside.008"));
}

class LiveNetTest : public Live, public testing::WithParamInterface<bool>
{
protected:
    QString press(const QString &button, const QStringList &answers = {})
    {
        return told([&] { click(window, button); }, answers);
    }

    void inDialog(const QString &button, const QString &name, int fileType,
                  const std::function<void(QWidget &)> &act)
    {
        // Set up before the click that opens the dialog. The handler does all the work inside it
        // and closes it at the end.
        onceOpen(name, [&](QWidget &dialog) {
            auto &types = child<QComboBox>(dialog, "FileTypeBox");
            // Chosen by the data stored with the entry, not by its position in the list.
            types.setCurrentIndex(types.findData(fileType));
            act(dialog);
            lookAt(dialog);
            click(dialog, "CloseBtn");
        });
        click(window, button);
    }

    nettest::TForm1 window;
};

TEST_P(LiveNetTest, WalksFromTheLogInToTheFetchedDataFile)
{
    const bool isTcp = GetParam();
    requireLogIn();
    lab.switchOn(20);
    const FileAnswers files({sent, sent, sent, fetched});
    window.show();
    child<QSpinBox>(window, "PortSE").setValue(isTcp ? 57560 : 57550);
    // The link is open but nobody has logged in yet, so the first reply has to be the refusal.
    EXPECT_EQ(press(isTcp ? "OpenTCPBtn" : "OpenBtn"), "You are not logged in.");
    EXPECT_EQ(press("Btn8_1", {"anna", "secret"}), "Successfully logged in.");
    EXPECT_TRUE(press("Btn1_2").contains("Test Channels: 8"));
    // Row 7 is channel 8; the requests below act on the selected row.
    child<QTableView>(window, "Grid").selectRow(7);

    inDialog("Btn1_6", "FileSendForm", 3,
             [&](QWidget &dialog) { EXPECT_EQ(told([&] { click(dialog, "TransferBtn"); }), "Done"); });
    EXPECT_EQ(press("Btn6_11", {"Outside"}), "OK");
    // Queued before the click, because Btn6_1 asks for all three in turn: channel, test name and
    // comment.
    for (const char *answer : {"8", "Outside", "By mouse"})
        lab.user->willAnswer(Button::Ok, answer);
    // Clicked without waiting for a box: the proof is the state that the channel reaches. Every
    // later step needs the state before it, hence ASSERT_TRUE.
    click(window, "Btn6_1");
    ASSERT_TRUE(lab.reaches(7, ChannelState::Selected));
    click(window, "Btn6_2");
    ASSERT_TRUE(lab.reaches(7, ChannelState::Active));
    // The text has to repeat the three answers given to Btn6_1.
    EXPECT_TRUE(press("Btn4_11").startsWith("Channel: 8\n\nTest name: Outside\nComment: By mouse\n"));
    EXPECT_TRUE(press("Btn4_7").contains("Stat: 2\n"));
    click(window, "Btn6_3");
    ASSERT_TRUE(lab.reaches(7, ChannelState::Suspended));
    click(window, "Btn6_5");
    ASSERT_TRUE(lab.reaches(7, ChannelState::Available));

    // The data file is named after the test, with the channel number in three digits as its
    // extension: test Outside on channel 8 gives Outside.008.
    inDialog("Btn1_5", "FileListingForm", 2, [&](QWidget &dialog) {
        click(dialog, "GetListBtn");
        const QAbstractItemModel &listed = *child<QTableView>(dialog, "FileGrid").model();
        EXPECT_TRUE(lab.runUntil([&] { return listed.index(0, 0).data() == "Outside.008"; }));
    });
    EXPECT_EQ(press("Btn1_4", {"Outside"}), "File exists");
    inDialog("Btn1_7", "FileGetForm", 2,
             [&](QWidget &dialog) { EXPECT_EQ(told([&] { click(dialog, "TransferBtn"); }), "Done"); });
    EXPECT_EQ(contentOf(fetched), archived("Outside.008"));
    EXPECT_EQ(press("Btn8_2"), "Successfully logged out.");
}

// Runs the walk twice: false opens the UDP link on port 57550, true the TCP link on port 57560.
INSTANTIATE_TEST_SUITE_P(OverUdpAndTcp, LiveNetTest, testing::Bool());

TEST_F(Live, JsonProbeStartsWatchesAndStopsATest)
{
    requireLogIn();
    lab.putProcedure("Procedure Name", steps);
    lab.switchOn(20);
    jsonprobe::TMainForm window;
    window.show();
    click(window, "ConnectBtn");
    ASSERT_TRUE(window.isConnected());
    child<QSpinBox>(window, "ChanSE").setValue(8);
    // Lets the window fill in its example of the request, puts `own` in place of `example`, sends
    // it and returns the reply. With both left out, the example goes out as it stands.
    const auto replyTo = [&](const QString &request, const QString &example = {}, const QString &own = {}) {
        click(window, "Msg_" + request + "_Btn");
        window.write(child<QPlainTextEdit>(window, "SendMemo").toPlainText().replace(example, own));
        // Cleared before sending, or the reply to the previous request would end the wait at once.
        window.clearReply();
        click(window, "SendBtn");
        EXPECT_TRUE(lab.runUntil([&] { return !window.reply().isEmpty(); }));
        return window.reply().toStdString();
    };
    const auto isOk = testing::HasSubstr(R"("Result":"OK")");

    EXPECT_THAT(replyTo("6_2"), testing::Not(isOk));
    // One replacement covers both fields: it starts within the user's value and ends within the
    // password's, so the line break and indentation between them must match the example exactly.
    EXPECT_THAT(replyTo("8_1", "Alex\",\n    \"Password\": \"password", R"(anna", "Password": "secret)"),
                testing::HasSubstr("PASSED"));
    EXPECT_THAT(replyTo("6_2", "Random", "Outside"), isOk);
    ASSERT_TRUE(lab.reaches(7, ChannelState::Active));
    // Asks again at each check, as the first step may not have begun when the channel turns
    // active.
    EXPECT_TRUE(lab.runUntil([&] { return replyTo("4_7").find(R"("Step":1,)") != std::string::npos; }));
    EXPECT_THAT(replyTo("6_3"), isOk);
    ASSERT_TRUE(lab.reaches(7, ChannelState::Suspended));
    EXPECT_THAT(replyTo("6_5"), isOk);
    ASSERT_TRUE(lab.reaches(7, ChannelState::Available));
    EXPECT_FALSE(archived("Outside.008").isEmpty());
}

} // namespace
