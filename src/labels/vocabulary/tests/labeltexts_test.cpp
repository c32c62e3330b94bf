/*
 * Pins the texts that the label functions give out and take in, because programs outside this code
 * scan them. One group of tests reads texts back through payloadOf and isMeantAsCommand, another
 * compares whole lists of printed labels, and one prints two batches in close succession to see
 * that their numbers don't meet.
 */
#include "labels/vocabulary/labeltexts.h"

#include "testing/support.h"

using namespace labels;

TEST(LabelTexts, AreKnownByTheirEndings)
{
    EXPECT_EQ(payloadOf("463830041234.TRAY", trayEnding), "463830041234");
    // No ending at all, the ending twice, other capitals, a blank behind it and more letters
    // behind it: the ending must match exactly and stand last.
    for (const char *text : {"ABCD", "X.TRAY.TRAY", "X.tray", "X.TRAY ", "X.TRAY_BC"})
        EXPECT_EQ(payloadOf(text, trayEnding), std::nullopt) << text;
}

// Another label that was taken for one would leave the next command to the tray before it.
TEST(LabelTexts, TellCommandsWithASlipFromOtherTexts)
{
    for (const char *text : {"Stop.CMD", "xSuspend.CMD", "suspend.cmd", "Suspend.CM", "Suspend", "Resume,CMD",
                             "Suspe", "nd.CMD", "MD"})
        EXPECT_TRUE(isMeantAsCommand(text)) << text;
    for (const char *text :
         {"STOP-4711", "Stopper", "Clear.4711.TRAY", "OK-17.TRY", "002.TrayLo", "ayLoc", "Resume lot 7"})
        EXPECT_FALSE(isMeantAsCommand(text)) << text;
}

TEST(LabelTexts, GiveNoTwoTraysTheSameNumber)
{
    // A moment counts days, and 46383.5 becomes 463835000000, so one second is about 115 numbers.
    // A second batch numbered by its moment alone would start near 463835000115, inside the first,
    // which runs to 463835000999.
    constexpr double second = 1 / 86'400.0;
    const QStringList first = newSerialLabels(46383.5, 1000, trayEnding);
    EXPECT_GT(newSerialLabels(46383.5 + second, 1000, trayEnding).first(), first.last());
}

TEST(LabelTexts, AreWrittenAsTheirReadersExpect)
{
    // An unfinished range such as "5-" stands for its first number, and the letter after Z is
    // simply the next character, "[".
    const struct {
        QStringList labels;
        const char *texts;
    } cases[] = {
        {channelLabels(100, 2), "00000101.CHANNEL|00000102.CHANNEL"},
        {groupLabels(12), "001-005.CHANNEL|006-010.CHANNEL|011-012.CHANNEL"},
        {locationLabels("5-,9", 12), "005.TrayLoc|009.TrayLoc"},
        {locationLabels("ALL", 2), "001.TrayLoc|002.TrayLoc"},
        {letteredLocationLabels(27).sliced(25), "Z.TrayLoc|[.TrayLoc"},
        {commandLabels(false), "Start.CMD|Clear.CMD|Suspend.CMD|Resume.CMD|Cancel.CMD|Stop.CMD|Ok.CMD"},
        {commandLabels(true), "Start.CMD|Clear.CMD|Stop.CMD|ResetBins.CMD|Ok.CMD"},
        {serialLabels(serialOf(46383.5), 2, carrierEnding), "463835000000.CARRIER|463835000001.CARRIER"},
        {{filled("Ok.CMD"), filled("Stop.CMD")}, "Ok.CMD   |Stop.CMD"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.labels.join(u'|'), c.texts);
}
