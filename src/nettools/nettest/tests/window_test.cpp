#include "nettools/nettest/windows/mainform.h"
#include "nettools/tests/scriptedtester.h"
#include "testing/windows/windows.h"

#include <QSpinBox>

namespace nettest {
namespace {

using namespace test;
using platform::Button;
using records::i16;
using records::u16;
using records::u8;
using testing::ElementsAre;

class Window : public testing::Test
{
protected:
    Window()
    {
        putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
        putFile("C:\\Trevik\\System\\Lab1\\System.ini", "");
        window.show();
    }

    void openUdp()
    {
        click(window, "OpenBtn");
        EXPECT_THAT(tester.take(), ElementsAre(header(1, 1)));
    }

    QByteArray sentBy(const QString &button, const QStringList &answers = {})
    {
        for (const QString &answer : answers)
            user.willAnswer(Button::Ok, answer);
        click(window, button);
        return tester.take().value(0);
    }

    qsizetype disabledButtons() const
    {
        return std::ranges::count(window.findChildren<QPushButton *>(), false, &QWidget::isEnabled);
    }

    Operator user;
    ScriptedTester tester;
    TForm1 window;
    QTableView &grid = child<QTableView>(window, "Grid");
};

TEST_F(Window, EnablesItsButtonsWithTheLinkAndLearnsTheVersionSilently)
{
    EXPECT_EQ(disabledButtons(), 46);
    click(window, "OpenTCPBtn"); // nobody listens on the UDP port
    EXPECT_TRUE(eventually([&] { return user.seen() == QStringList{"Connection failed."}; }));

    tester.alwaysAnswer(header(1, 1, 0, 18) + packed(u16(2), u16(1), u16(2), u16(3), u16(4)));
    openUdp();
    EXPECT_EQ(disabledButtons(), 1);
    ASSERT_TRUE(eventually([&] { return child<QPushButton>(window, "Btn4_8").text() == "VARs 108"; }));
    EXPECT_EQ(sentBy("Btn4_8"), header(4, 108));
    ASSERT_TRUE(eventually([&] { return user.seen().size() == 2; }));
    EXPECT_TRUE(user.seen().last().startsWith("API version: 2\nEXE version: 1.2.3.4\n"));

    click(window, "OpenBtn");
    child<QSpinBox>(window, "PortSE").setValue(57560);
    click(window, "OpenTCPBtn");
    EXPECT_EQ(disabledButtons(), 2);
    EXPECT_FALSE(child(window, "Btn6_14").isEnabled());
}

TEST_F(Window, SendsEachRequestForTheSelectedChannel)
{
    openUdp();
    grid.selectRow(2);
    const FileAnswers files(
        {"C:\\P\\Road.000", "C:\\P\\Day.QRF", putFile("C:\\data.bin", QByteArray(70, 'd'))});
    EXPECT_EQ(sentBy("Btn3_1"), header(3, 1, 2, 1) + '\0');
    EXPECT_EQ(sentBy("Btn4_3"), padded(header(4, 3, 0, 128), 512));
    EXPECT_EQ(sentBy("Btn6_5"), header(6, 5, 2));
    EXPECT_EQ(sentBy("Btn1_3", {"Road.000"}), header(1, 3, 65535, 4) + "Road");
    EXPECT_EQ(sentBy("Btn8_1", {"ann", "pw"}), header(8, 1, 0, 7) + "\3ann\2pw");
    EXPECT_EQ(sentBy("Btn6_2", {"T", "hi"}), header(6, 2, 65535, 211) + padded(packed(u8(3), u8(0), 1.f), 51)
                                                 + padded("\1T\4Road\2hi", 160));
    EXPECT_EQ(sentBy("RegimeBtn", {QString(30, u'n'), ""}),
              header(6, 2, 2, 211) + "\2\2" + padded(QByteArray(25, 'n'), 130) + padded(packed(1.f), 9)
                  + padded(packed(1.f), 18) + packed(i16(-1)) + QByteArray(25, ' ') + padded("Day", 25));
    EXPECT_EQ(sentBy("Btn6_14", {" T ", "hi", "0,5"}),
              header(6, 14, 2, 566) + padded(packed(0, 1000, 0.5f), 52) + padded("\1\2Thi", 514));
    type(window, "CurrentEdit", "1.5");
    EXPECT_EQ(sentBy("Btn6_7", {"D"}), padded(header(6, 7, 2, 128) + padded("D", 25) + packed(1.5f, 0, 0, 0)
                                                  + "\4C" + packed(1.f, 0.1f, 0.01f),
                                              512));
    EXPECT_EQ(sentBy("Btn7_9"), padded(header(7, 9, 8, 300) + "\x40\1" + QByteArray(60, 'd'), 512));
    EXPECT_EQ(sentBy("Btn7_21", {"2", "4", "7", "13", " V "}), header(7, 21, 8, 34) + "\x3F\x40\2\4"
                                                                   + packed(u16(7)) + padded("V", 25)
                                                                   + packed(u16(13), u8(22)));

    type(window, "CurrentEdit", "x");
    click(window, "Btn6_8");
    user.willAnswer(Button::Ok, "16");
    click(window, "Btn6_9");
    EXPECT_EQ(sentBy("EchoBtn"), header(0, 0)) << "one of the two before it was sent";
}

TEST_F(Window, AsksBeforeItGivesAChannelItsExampleLimits)
{
    openUdp();
    grid.selectRow(2);
    user.willAnswer(Button::No);
    click(window, "Btn6_10");
    EXPECT_EQ(sentBy("EchoBtn"), header(0, 0)) << "they were sent";
    EXPECT_TRUE(user.seen().last().startsWith("Channel 3 "));
    user.willAnswer(Button::Yes);
    EXPECT_EQ(sentBy("Btn6_10"), header(6, 10, 2, 24) + packed(3.f, 0.1f, 2.f, 2.7f, 5.f, 4.f));
}

TEST_F(Window, ShowsListsInTheGridAndBatteriesInTheMemo)
{
    openUdp();
    QByteArray bulk = header(4, 13, 0, 48);
    for (int channel = 0; channel < 48; ++channel)
        bulk +=
            padded(packed(u8(2), u8(1), u16(2), 3.7f, -0.25f, 3600.f, 24.5f), 76) + packed(float(channel));
    window.client().HandleReply(bulk);
    window.client().HandleReply(header(7, 14, 8, 12) + packed(u8(1), u8(22), u16(260), 4.85f, u16(50)));
    const QAbstractItemModel &model = *grid.model();
    EXPECT_EQ(model.headerData(22, Qt::Horizontal), "VAR15");
    EXPECT_EQ(model.index(47, 22).data(), "47.0");
    EXPECT_EQ(model.index(0, 5).data(), "-2.500E-1");
    lookAt(window);

    grid.selectRow(47);
    window.client().HandleReply(header(4, 2, 0, 3) + packed(1.f, 2.f, 3.f));
    EXPECT_EQ(model.rowCount(), 3);
    EXPECT_EQ(model.index(2, 4).data(), "3.000");
    EXPECT_EQ(model.index(2, 7).data(), "24.500");
}

TEST_F(Window, RestartsWithTheValuesOfTheAdvancedStart)
{
    openUdp();
    const FileAnswers files({"C:\\Archive\\Old.003"});
    onceOpen("AdvancedStartForm", [](QWidget &dialog) {
        click(dialog, "ArchivedTestName");
        eventually([&] { return !child<QLineEdit>(dialog, "ArchivedTestName").text().isEmpty(); });
        click(dialog, "Option1CB");
        type(dialog, "TestTimeEdit", "soon");
        child<QSpinBox>(dialog, "Loop4SE").setValue(65537);
        lookAt(dialog);
        click(dialog, "OKBtn");
    });
    EXPECT_EQ(sentBy("Btn6_13"), header(6, 13, 0, 199) + "\1\1" + padded("Random", 130) + packed(1.f) + "\1\2"
                                     + padded("Old.003", 31) + packed(-1.f, -1.f) + QByteArray(12, '\xFF')
                                     + packed(i16(1), -1.f, -1.f));
}

TEST_F(Window, StressTestGoesThroughTheGridAfterItsWindowIsClosed)
{
    openUdp();
    window.client().HandleReply(header(4, 1, 0, 2));
    const FileAnswers files({"C:\\Day.QRF"});
    onceOpen("RegStressTestForm", [](QWidget &dialog) {
        lookAt(dialog);
        click(dialog, "StartBtn");
        click(dialog, "CloseBtn");
    });
    click(window, "StressBtn");
    const QByteArrayList starts = tester.take(2);
    EXPECT_EQ(starts.value(0).left(8), header(6, 2, 0, 211));
    EXPECT_EQ(starts.value(1).left(8), header(6, 2, 1, 211));
}

} // namespace
} // namespace nettest
