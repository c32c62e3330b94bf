/*
 * Tests what is stored on disk for a system: the channels' parameters with their combination into
 * groups, the settings with the password, and the procedures copied from a master folder. The
 * tests of combining change the layout or the files, call SetCombConfig through combine, and read
 * ChData.cfg back to see which channels were joined. A single channel has a current of 2 there, so
 * a first channel with 4 stands for a pair and one with 8 for a group of four; the channels that
 * joined it keep their 2.
 */
#include "formation/core/files/combining.h"
#include "formation/core/files/mastersync.h"
#include "formation/core/tests/laboratory.h"
#include "platform/files/inifile.h"
#include "platform/files/paths.h"
#include "platform/processes/instancelock.h"
#include "records/combination.h"

#include <QDateTime>
#include <QFile>

namespace formation {
namespace {

using testing::ElementsAre;

class Files : public testing::Test
{
protected:
    FormationLaboratory lab;
    const QString parmsFile = lab.settings.SystemPath + "\\ChData.cfg";
    const QString groupsFile = lab.settings.SystemPath + "\\CombCh.cfg";

    // `others` is how many channels join the first one of each cell: 1 makes the pairs 1-2, 3-4
    // and so on, 3 makes the groups 1-4 and 5-8.
    void combine(quint16 others)
    {
        lab.layout.at(1, 1).Combined = others;
        test::must(SetCombConfig(lab.settings.SystemPath, lab.layout, FormationLaboratory::channels,
                                 channelsInUse(lab.settings, lab.layout)));
    }

    records::ChParm parm(int channel) const
    {
        // The file has no entry for a channel 0, so channel 3 starts after two records.
        return platform::valueAt<records::ChParm>(test::contentOf(parmsFile),
                                                  (channel - 1) * qsizetype(sizeof(records::ChParm)));
    }

    void change(int channel, const std::function<void(records::ChParm &)> &act) const
    {
        records::ChParm changed = parm(channel);
        act(changed);
        // Replaces exactly one record's length, so the records behind it stay where they are.
        test::putFile(parmsFile, test::contentOf(parmsFile).replace(
                                     (channel - 1) * qsizetype(sizeof changed), qsizetype(sizeof changed),
                                     platform::bytesOf(changed).toByteArray()));
    }

    std::vector<float> currents() const
    {
        std::vector<float> list;
        // Channel 9 lies behind the groups and has to stay at 2 in every test.
        for (int channel = 1; channel <= 9; ++channel)
            list.push_back(float(parm(channel).chg.Imax));
        return list;
    }
};

TEST_F(Files, CombineChannelsOnce)
{
    combine(1);
    EXPECT_THAT(currents(), ElementsAre(4, 2, 4, 2, 4, 2, 4, 2, 2));
    EXPECT_EQ(float(parm(1).chg.Plim), 20);
    const QByteArray parms = test::contentOf(parmsFile), groups = test::contentOf(groupsFile);
    // The groups file keeps the first channel's own current, 2, beside the sum of 4 in the
    // parameters.
    const auto first = platform::valueAt<records::StoredCombChan>(groups);
    EXPECT_EQ(first.NumBlocked, 1);
    EXPECT_EQ(float(first.chgImax), 2);
    // The same layout again must change neither file; adding the second channel once more would
    // give 6.
    combine(1);
    EXPECT_EQ(test::contentOf(parmsFile), parms);
    EXPECT_EQ(test::contentOf(groupsFile), groups);

    // The power failed before the sums were written.
    for (const int master : {1, 3, 5, 7})
        change(master, [](records::ChParm &cut) { cut.chg.Imax = cut.dis.Imax = 2; });
    // The groups file still lists the pairs while the currents are those of single channels, so a
    // look at the groups alone would miss that the sums are absent.
    combine(1);
    EXPECT_THAT(currents(), ElementsAre(4, 2, 4, 2, 4, 2, 4, 2, 2));
}

TEST_F(Files, SplitChannelsAndKeepTheirCalibration)
{
    change(1, [](records::ChParm &limited) { limited.chg.Ilim = 1; });
    combine(3);
    // Calibrated while joined, so parting the channels must not bring back the whole record from
    // before.
    change(1, [](records::ChParm &calibrated) { calibrated.chg.Vslope = 1.5; });
    // Goes from groups of four straight to pairs: channel 1 drops from 8 to 4, and channel 3
    // becomes the first of its own pair.
    combine(1);
    EXPECT_THAT(currents(), ElementsAre(4, 2, 4, 2, 4, 2, 4, 2, 2));
    combine(0);
    EXPECT_THAT(currents(), ElementsAre(2, 2, 2, 2, 2, 2, 2, 2, 2));
    EXPECT_EQ(float(parm(1).chg.Vslope), 1.5);
}

TEST_F(Files, KeepTheSafeCurrentOfAChannelThatIsJoinedAndParted)
{
    // Joins channel 1, whose own limit is `limit`, with channel 2 and parts them again;
    // `whileJoined` replaces the limit of the pair in between. Returns what channel 1 is left
    // with.
    const auto parted = [&](float limit, std::optional<float> whileJoined) {
        change(1, [=](records::ChParm &limited) { limited.chg.Ilim = limit; });
        combine(1);
        if (whileJoined)
            change(1, [=](records::ChParm &joined) { joined.chg.Ilim = *whileJoined; });
        combine(0);
        return float(parm(1).chg.Ilim);
    };
    EXPECT_EQ(parted(1, {}), 1);
    EXPECT_EQ(parted(2, {}), 2);
    // The limit was changed while joined, so the old 1 no longer holds: the other channel's 2 is
    // taken off the 2.5, which leaves 0.5.
    EXPECT_FLOAT_EQ(parted(1, 2.5F), 0.5F);
    // Taking off 2 here would give a negative limit, so the 1.5 stays whole.
    EXPECT_EQ(parted(2, 1.5F), 1.5F); // less than the other channel has
}

// It would store the currents of single channels again, with the next constant.
TEST_F(Files, StayAsTheyAreBesideTheCalibrationProgram)
{
    combine(1);
    const QByteArray parms = test::contentOf(parmsFile), groups = test::contentOf(groupsFile);
    // Held until the end of the test, as if the calibration program were running.
    const auto calibrates = test::must(platform::InstanceLock::tryAcquire("TREVIK_CALIBRATION_MUTEX"));
    // Succeeds in spite of the lock, since the files already fit this layout and nothing has to be
    // written.
    combine(1);
    // Both layouts need other sums, one by parting the pairs and one by larger groups, and have to
    // be refused before either file is touched.
    for (const quint16 others : {0, 3}) {
        lab.layout.at(1, 1).Combined = others;
        EXPECT_FALSE(SetCombConfig(lab.settings.SystemPath, lab.layout, FormationLaboratory::channels, {}));
        EXPECT_EQ(test::contentOf(parmsFile), parms);
        EXPECT_EQ(test::contentOf(groupsFile), groups);
    }
}

// A layout file may be damaged while cells charge with several channels each.
TEST_F(Files, KeepTheChannelsOfARunningTrayCombined)
{
    lab.layout.at(2, 1).Combined = 1;
    combine(1);
    formats::FormationFile file;
    // The run's file covers channels 1 to 8, the first channel and one for each cell status, so
    // neither parting nor larger groups may touch them.
    file.header.TrayFirstChan = 1;
    file.cellStatus.resize(8);
    const QString running = test::putFile(lab.activeFile("A.Tray.001"), formats::encodeFormationFile(file));
    lab.layout.at(2, 1).Combined = 0;
    combine(0);
    EXPECT_THAT(currents(), ElementsAre(4, 2, 4, 2, 4, 2, 4, 2, 2));
    combine(3);
    EXPECT_THAT(currents(), ElementsAre(4, 2, 4, 2, 4, 2, 4, 2, 2));

    // An unreadable file doesn't tell which channels its run uses, so all groups stay, even with
    // an empty layout. Once the file is gone, the same call parts them.
    test::putFile(running, "damaged");
    combine(0);
    lab.layout = {};
    combine(0);
    EXPECT_THAT(currents(), ElementsAre(4, 2, 4, 2, 4, 2, 4, 2, 2));
    test::must(platform::removeFile(running));
    combine(0);
    EXPECT_THAT(currents(), ElementsAre(2, 2, 2, 2, 2, 2, 2, 2, 2));

    // Nor does a cell get a channel more.
    file.header.TrayFirstChan = 3;
    file.cellStatus.resize(2);
    test::putFile(running, formats::encodeFormationFile(file));
    lab.layout.at(1, 1) = {.TrayPosNo = 1, .StartChannel = 1, .Channels = 8, .TrayLayoutName = "Eight"};
    combine(3);
    // The run now holds channels 3 and 4. The group 1-4 would take them in and isn't formed, while
    // 5-8 is free and gets its 8.
    EXPECT_THAT(currents(), ElementsAre(2, 2, 2, 2, 8, 2, 2, 2, 2));
}

// Somebody has started a test in the tester, on two channels or on one.
TEST_F(Files, KeepTheChannelsOfATestOfTheTester)
{
    combine(1);
    // The extension is the channel's number, counted from 1, so this test runs on channel 3 and
    // keeps the pair 3-4 while the others are parted.
    const QString data = test::putFile(lab.settings.SystemPath + "\\Active\\B000\\Hand.0003", "a test");
    combine(0);
    EXPECT_THAT(currents(), ElementsAre(2, 2, 4, 2, 2, 2, 2, 2, 2));
    test::must(platform::removeFile(data));
    combine(0);
    test::putFile(lab.settings.SystemPath + "\\Active\\B000\\Hand.0004", "a test");
    // Channel 4 would be the second of its pair; being in use, it keeps channel 3 single as well.
    combine(1);
    EXPECT_THAT(currents(), ElementsAre(4, 2, 2, 2, 4, 2, 4, 2, 2));
}

TEST_F(Files, KeepTheSettingsWithinTheirBounds)
{
    const formats::RootConfig root{"C:\\Lab", "f1"};
    lab.settings = test::must(GetIni({"C:\\Lab", "F1"}));
    EXPECT_EQ(lab.settings.SafetySettings.VSafeHi, 4.5F);
    // Has values above their bounds, a decimal comma, and a key that the shell doesn't know.
    test::putFile(lab.settings.settingsFile(), "[Options]\r\nStartDelay=25\r\nBarcodeType=9\r\nMine=1\r\n["
                                               "Safety]\r\nVSafeHi=4,2\r\nVSafeLo=2.5\r\n");
    TShellSettings settings = test::must(GetIni(root));
    EXPECT_EQ(settings.SystemID, "F1");
    // 25 is cut to the upper bound of 20, whereas the barcode type 9 becomes 1.
    EXPECT_EQ(settings.StartDelay, 20);
    EXPECT_EQ(settings.BarcodeType, 1);
    EXPECT_EQ(settings.SafetySettings.VSafeHi, 4.2F);
    EXPECT_EQ(settings.SafetySettings.VSafeLo, 2.5F);
    EXPECT_EQ(readStartDelay(settings), 20);

    settings.SafetySettings.VSafeHi = 4.2F;
    settings.CurrentStartInfo.comment = "\u00b5\u03a9";
    test::must(SetIni(settings));
    const QByteArray stored = test::contentOf(settings.settingsFile());
    // Numbers are written with a point, the unknown key survives, and a setting that the file
    // lacked is added.
    for (const char *line : {"StartDelay=20\r\n", "VSafeHi=4.2\r\n", "Mine=1\r\n", "VSafeAction=1\r\n"})
        EXPECT_TRUE(stored.contains(line)) << line;
    settings = test::must(GetIni(root));
    EXPECT_EQ(settings.SafetySettings.VSafeHi, 4.2F);
    // Characters outside ASCII have to survive the way through the file.
    EXPECT_EQ(settings.CurrentStartInfo.comment, "\u00b5\u03a9");
}

TEST_F(Files, KeepNoPasswordInTheClear)
{
    TShellSettings settings = test::must(GetIni({"C:\\Lab", "F1"}));
    EXPECT_TRUE(test::must(isShellPassword(settings, "zuplek")));
    EXPECT_FALSE(test::must(isShellPassword(settings, "")));
    settings.Password = "olm";
    // Not stored yet, the password is still plain text in the settings, and the check has to
    // accept it in that form too.
    EXPECT_TRUE(test::must(isShellPassword(settings, "olm")));
    test::must(SetIni(settings));
    settings = test::must(GetIni({"C:\\Lab", "F1"}));
    // What is read back is the stored form. The check must match the typed password against it,
    // and the former password must no longer pass.
    EXPECT_NE(settings.Password, "olm");
    EXPECT_TRUE(test::must(isShellPassword(settings, "olm")));
    EXPECT_FALSE(test::must(isShellPassword(settings, "zuplek")));
}

TEST_F(Files, FollowTheMasterFolder)
{
    lab.settings.ProcMasterFolder = "C:\\Master";
    const auto update = [&] { return UpdateFromMaster(lab.settings, [](const QString &, int) {}); };
    EXPECT_EQ(update().error(), "C:\\MasterMaster location does not exist.");
    const QString local = lab.settings.procedureFolder();
    test::putFile("C:\\Master\\New.000", "new");
    QFile older(platform::nativePath(test::putFile("C:\\Master\\Form.000", "changed")));
    // The master's file gets a date far in the past, to show that a differing file is copied even
    // if it is the older one.
    ASSERT_TRUE(older.open(QFile::ReadWrite)
                && older.setFileTime(QDate(2000, 1, 1).startOfDay(), QFile::FileModificationTime));
    older.close();
    // Taken before the update, to be compared with the copy that is kept as .OLD.
    const QByteArray edited = test::contentOf(local + "\\Form.000");
    test::putFile("C:\\Master\\RegimeFiles\\R.qrf", "New.000");
    test::putFile(local + "\\Own.000", "own");
    EXPECT_THAT(test::must(update()), testing::IsEmpty());
    EXPECT_EQ(test::contentOf(local + "\\New.000"), "new");
    EXPECT_EQ(test::contentOf(local + "\\Form.000"), "changed");
    EXPECT_EQ(test::contentOf(local + "\\Form.000.OLD"), edited);
    // Nothing was replaced by this new file, so there is nothing to keep.
    EXPECT_FALSE(platform::fileExists(local + "\\New.000.OLD"));
    EXPECT_EQ(test::contentOf(local + "\\RegimeFiles\\R.qrf"), "New.000");
    // A procedure that exists just locally is left alone.
    EXPECT_EQ(test::contentOf(local + "\\Own.000"), "own");

    test::must(platform::removeFile("C:\\Master\\New.000"));
    QStringList steps;
    test::must(UpdateFromMaster(lab.settings, [&](const QString &step, int) { steps << step; }));
    // All that the master still has is equal by now, so no copying is announced. What was deleted
    // there stays in the local folder.
    EXPECT_FALSE(steps.contains("Copying procedure from master..."));
    EXPECT_TRUE(platform::fileExists(local + "\\New.000"));
}

} // namespace
} // namespace formation
