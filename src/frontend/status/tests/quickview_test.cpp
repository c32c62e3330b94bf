#include "frontend/status/quick/quickview.h"

#include "frontend/startup/config/quickviewsettings.h"
#include "frontend/status/channels/channelmodel.h"
#include "frontend/status/tests/livechannels.h"

#include <QScrollBar>
#include <QTest>

namespace frontend {
namespace {

using records::Mode;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr records::Color red = 0x0000FF, green = 0x00FF00, blue = 0xFF0000;

class QuickTab : public LiveChannels
{
protected:
    QuickTile tile(const QuickTile &shown = {}) const { return nextQuickTile(channels, 0, shown); }

    QWidget &openSettings(QuickView &view)
    {
        QContextMenuEvent rightClick(QContextMenuEvent::Mouse, {5, 5}, {5, 5});
        QApplication::sendEvent(view.viewport(), &rightClick);
        return *test::openWindow("SetQuickForm");
    }

    ChannelModel channels;
    QuickViewSettings &quick = state().quickView;
};

TEST_F(QuickTab, ShowsTheChosenValueAndACurrentOnlyWhileActive)
{
    struct Case {
        QuickValueMode mode;
        const char *active, *suspended;
    };
    state().status[0].amp_ticks = qint64(hourAtFullScale * 0.61725);
    for (const Case &c : {Case{QuickVoltage, "4.00000", "4.00000"}, Case{QuickCurrent, "2.00000", "0.00000"},
                          Case{QuickCapacity, "1.23450", "1.23450"}, Case{QuickPower, "8.000", "0.000"}}) {
        quick.ValueMode = c.mode;
        run(0, Mode::Charge, 4, 1);
        EXPECT_EQ(tile().value, c.active);
        state().positions[0].Stat = ChannelState::Suspended;
        EXPECT_EQ(tile().value, c.suspended);
    }
}

TEST_F(QuickTab, ColorsByBandLatchAndProblem)
{
    quick.BackColorMode = VoltageBandGround;
    for (const auto &[volts, color] : {std::pair(2.9, blue), std::pair(4.3, red), std::pair(3.0, green)}) {
        run(0, Mode::Rest, volts);
        EXPECT_EQ(tile().backColor, color) << volts;
    }
    state().QuickTraces[0].LockState = QuickViewTrace::AboveBand;
    EXPECT_EQ(tile().backColor, red);
    state().positions[0].Stat = ChannelState::Problem;
    EXPECT_EQ(tile().backColor, red);
    EXPECT_EQ(tile(tile()).backColor, blue);
}

TEST_F(QuickTab, DrawsTheTraceFromItsOldestSample)
{
    EXPECT_EQ(tile().trace.last(), QPoint(1476, 1200));
    state().QuickTraces[0] = {.Samples = {0, 0, 65535}, .NextSlot = 3};
    EXPECT_EQ(tile().trace.first(), QPoint(180, 1200));
    EXPECT_EQ(tile().trace.last(), QPoint(1476, 700));
    test::putFile(systemFile(u"System.ini"), "[QuickView]\r\nYRangeMode=2\r\n");
    test::must(LoadQuickViewData());
    EXPECT_EQ(tile().trace.last(), QPoint(1476, 534));
}

TEST_F(QuickTab, StoresItsSettingsOnlyWithOk)
{
    const QString path =
        test::putFile(systemFile(u"System.ini"), "[QuickView]\r\nVBandHi=4.1V\r\nVBandLo=low\r\n");
    state().chParms[1].maxV = 0;
    test::must(LoadQuickViewData());
    QuickView view(channels);
    view.show();

    state().QuickTraces[5].LockState = QuickViewTrace::BelowBand;
    QWidget *dialog = &openSettings(view);
    test::lookAt(*dialog);
    test::click(*dialog, "ReleaseCBBtn");
    test::type(*dialog, "VBandHiEdit", "9");
    test::press(*dialog, Qt::Key_Return);
    EXPECT_FALSE(test::openWindow("SetQuickForm"));
    EXPECT_EQ(quick.VBandHi, 4.1f);
    EXPECT_EQ(state().QuickTraces[5].LockState, QuickViewTrace::InBand);

    dialog = &openSettings(view);
    test::click(*dialog, "BackColorRB2");
    test::type(*dialog, "YFixedScaleEdit", "1");
    test::type(*dialog, "XDurationEdit", "7200");
    test::click(*dialog, "OKBtn");
    EXPECT_EQ(state().QuickTraces[0].ScaleRaw, 13107);
    EXPECT_EQ(state().QuickTraces[1].ScaleRaw, 0);
    for (const char *line :
         {"BackColorMode=2\r", "VColorLo=16711680\r", "VBandHi=4.1\r", "VBandLo=0\r", "XDuration=3600\r"})
        EXPECT_THAT(test::contentOf(path).toStdString(), HasSubstr(line));
}

// If the first click scrolled, the second would fall on a tile of the next row.
TEST_F(QuickTab, ADoubleClickOnATileThatIsCutReachesNoOther)
{
    makeChannels(512);
    QuickView view(channels);
    std::vector<int> clicked;
    QObject::connect(&view, &QuickView::tileClicked, [&](int channel) {
        clicked.push_back(channel);
        channels.setCurrent(channel);
    });
    const QSize tile = view.tileRect(0).size();
    view.resize(5 * tile.width(), 3 * tile.height() + tile.height() / 2);
    view.show();
    QTest::mouseDClick(view.windowHandle(), Qt::LeftButton, {}, QPoint(5, view.height() - 5));
    ASSERT_EQ(clicked.size(), 2);
    EXPECT_EQ(clicked[0], clicked[1]);
}

TEST_F(QuickTab, ReachesTheLastOfManyChannels)
{
    makeChannels(512);
    quick.BackColorMode = StatusGround;
    for (int channel = 0; channel < 512; ++channel) {
        run(channel, std::array{Mode::Charge, Mode::Discharge, Mode::Rest, Mode::Idle}[channel % 4],
            3 + channel / 500.0);
        if (channel % 4 == 3)
            state().positions[channel].Stat = ChannelState(channel / 4 % 21);
        state().QuickTraces[channel] = {.Samples = {0, 4, 6, 7, 8, 8, 9, 9, 9, 9}, .NextSlot = channel % 10};
    }
    QuickView view(channels);
    std::vector<int> clicked;
    QObject::connect(&view, &QuickView::tileClicked, [&](int channel) { clicked.push_back(channel); });
    view.resize(1270, 600);
    view.show();
    EXPECT_EQ(view.tile(511).header, "");

    channels.setCurrent(511);
    const QRect last = view.tileRect(511);
    EXPECT_TRUE(view.viewport()->rect().contains(last));
    EXPECT_EQ(view.tile(511).header, "512 Selected ");
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, last.center());
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, last.center() + QPoint(last.width(), 0));
    QTest::keyClick(&view, Qt::Key_Left);
    QTest::keyClick(&view, Qt::Key_Space);
    EXPECT_THAT(clicked, ElementsAre(511, 510));
    test::lookAt(view);
}

} // namespace
} // namespace frontend
