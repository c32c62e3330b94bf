#include "editors/canprofile/core/dbcimport.h"
#include "editors/canprofile/core/profilecheck.h"
#include "editors/canprofile/core/profilefile.h"
#include "formats/canprofile.h"
#include "testing/support.h"

namespace canedit {
namespace {

const QStringList dbcHead = {"VERSION \"\"", "NS_ :", "    SG_MUL_VAL_", "BS_:", "BU_: Pack Tester"};

SignalRow imported(const QString &signal)
{
    return ImportDBC(dbcHead + QStringList{"BO_ 2147483848 Cells: 8 Pack", signal}).rows.front();
}

bool goOn(double)
{
    return true;
}

QString faultOf(SignalRows rows)
{
    const std::optional<Fault> fault = TestExpressions(rows, goOn);
    return fault ? QString("%1,%2: %3").arg(fault->row).arg(fault->column).arg(fault->sentence) : QString();
}

SignalRow signal(const QString &name, const QString &bits = "8", const QString &formula = "X")
{
    return {"256", name, "0", bits, "0", littleEndian, isUnsigned, formula, "", "", ""};
}

// Puts the bits where the file says: a big-endian signal goes down from its start bit, into the next byte's
// top.
formats::CanData frameOf(quint64 raw, int start, int size, bool isBigEndian)
{
    formats::CanData data{};
    for (int k = 0; k < size; ++k) {
        const int place = isBigEndian ? (start / 8 * 8 + 7 - start % 8) + k : start + k;
        const int bit = isBigEndian ? 7 - place % 8 : place % 8;
        const int weight = isBigEndian ? size - 1 - k : k;
        data[size_t(place / 8)] |= quint8((raw >> weight & 1) << bit);
    }
    return data;
}

} // namespace

TEST(DbcImport, GivesTheValuesThatWerePacked)
{
    int failures = 0;
    for (const bool isBigEndian : {false, true})
        for (const bool hasSign : {false, true})
            for (int start = 0; start < 64; ++start)
                for (int size = 1; size <= 64; size = size == 53 ? 64 : size + 1) {
                    const int sent = isBigEndian ? start / 8 * 8 + 7 - start % 8 : start;
                    if (sent + size > 64)
                        continue;
                    const SignalRow row = imported(QString("SG_ S : %1|%2@%3%4 (0.5,-40) [0|0] \"\" Tester")
                                                       .arg(start)
                                                       .arg(size)
                                                       .arg(isBigEndian ? 0 : 1)
                                                       .arg(hasSign ? '-' : '+'));
                    SignalRows rows{row};
                    ASSERT_FALSE(TestExpressions(rows, goOn)) << row[Calculate].toStdString();
                    formats::CanProfile profile =
                        formats::parseCanProfile(profileContent("S.CAN", {"", rows}));
                    const quint64 top = quint64(1) << (size - 1);
                    for (const quint64 raw : {top, top | 1, top - 1}) {
                        const double value =
                            hasSign ? double(qint64(raw << (64 - size)) >> (64 - size)) : double(raw);
                        const float read =
                            formats::canValue(profile.DataReq.at(0), frameOf(raw, start, size, isBigEndian))
                                .value_or(NAN);
                        if (read != float(value * 0.5 - 40) && ++failures < 10)
                            ADD_FAILURE() << start << "|" << size << " big endian " << isBigEndian
                                          << " signed " << hasSign << ": " << read << " for " << value;
                    }
                }
    EXPECT_EQ(failures, 0);
}

TEST(DbcImport, ReadsNamesUnitsAndComments)
{
    const SignalRows rows = ImportDBC(dbcHead
                                      + QStringList{
                                          "BO_ 2147483848 Cells: 8 Pack",
                                          " SG_ Volt m3 : 12|4@1+ (1,0) [0|5] \"[V]\" Tester,Other",
                                          " SG_ Temp : 7|16@0- (0.1,5) [-40|80] \"deg C\"  Tester",
                                          "BO_TX_BU_ 200 : Pack,Tester;",
                                          " SG_ Lost : 0|8@1+ (1,0) [0|5] \"\" Tester",
                                          "BO_ 300 Last: 8 Pack",
                                          "SG_MUL_VAL_ 300 A B 1-1;",
                                          "CM_ SG_ 2147483848 temp \"Of the hottest cell\";",
                                          "CM_ SG_ 300 Volt \"Of another message\";",
                                      })
                                .rows;
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(rows[0],
              (SignalRow{"200", "Volt", "1", "4", "4", littleEndian, isUnsigned, "X", "[V]", "", ""}));
    EXPECT_EQ(rows[1], (SignalRow{"200", "Temp", "0", "16", "0", bigEndian, isSigned, "0.1*X+5", "degC",
                                  "Of the hottest cell", ""}));
    const DbcSignals withoutNodes =
        ImportDBC({"BO_ 1 NoNodes: 8 Pack", "SG_ S : 0|8@1+ (1,0) [0|5] \"\" Tester"});
    EXPECT_TRUE(withoutNodes.rows.empty());
    EXPECT_TRUE(withoutNodes.lacksNodes);
}

// As people and other programs write them. A temperature without its offset would be 40 degrees too high.
TEST(DbcImport, TakesASignalHoweverItsBlanksStand)
{
    for (const char *signal :
         {"SG_ T : 16|8@1+ (1,-40) [-40|85] \"C\" A", "SG_ T: 16|8@1+ (1,-40) [-40|85] \"C\" A",
          "SG_ T m0: 16|8@1+ (1,-40) [-40|85] \"C\" A", "SG_ T : 16|8@1+(1,-40) [-40|85] \"C\" A"})
        EXPECT_EQ(imported(signal),
                  (SignalRow{"200", "T", "2", "8", "0", littleEndian, isUnsigned, "X-40", "C", "", ""}))
            << signal;
    const DbcSignals tabbed =
        ImportDBC(dbcHead + QStringList{"BO_\t200\tCells:\t8\tPack", "\tSG_\tT\t:\t16|8@1+\t(1,-40)"});
    ASSERT_EQ(tabbed.rows.size(), 1u);
    EXPECT_EQ(tabbed.rows[0][Calculate], "X-40");
}

TEST(DbcImport, LeavesOutWhatTheTesterNeverHears)
{
    const auto signal = [](const char *name, const char *place) {
        return QString(" SG_ %1 : %2 (1,0) [0|0] \"\" A").arg(name, place);
    };
    const DbcSignals found = ImportDBC(
        dbcHead
        + QStringList{"BO_ 200 Short: 2 Pack", signal("BehindItsLength", "48|16@1+"),
                      signal("Beyond", "56|9@1+"), signal("BeyondToo", "56|9@0+"), "CM_ \"Of the pack",
                      "Version 2\";", "BO_ 201 Long: 64 Pack", signal("InLong", "0|8@1+"),
                      "BO_ 3221225472 VECTOR__INDEPENDENT_SIG_MSG: 0 Vector__XXX", signal("Unsent", "0|8@1+"),
                      "BO_ 202 Last: 8 Pack", signal("Last", "63|8@0+"), signal("Unclear", "4000000000|8@0+"),
                      signal("Empty", "0|0@1+"), "BO_ 0xCB Hex: 8 Pack", signal("InHex", "0|8@1+")});
    ASSERT_EQ(found.rows.size(), 2u);
    EXPECT_EQ(found.rows[0][Signal] + found.rows[1][Signal], "BehindItsLengthLast");
    EXPECT_EQ(found.unheard, (QStringList{"Beyond", "BeyondToo", "InLong", "Unsent"}));
    EXPECT_EQ(found.unclear, (QStringList{"Unclear", "Empty", "InHex"}));
}

// The tester would take 2.8 V for 1,077,097,267.
TEST(DbcImport, LeavesOutFloatingPointNumbers)
{
    QStringList lines = dbcHead + QStringList{"BO_ 2147483848 Cells: 8 Pack"};
    for (const char *name : {"Whole", "Single", "Plain", "Double", "Tight"})
        lines << QString(" SG_ %1 : 0|32@1- (1,0) [0|5] \"V\" Tester").arg(name);
    const DbcSignals found =
        ImportDBC(lines
                  + QStringList{"SIG_VALTYPE_ 2147483848 Whole : 0;", "SIG_VALTYPE_ 2147483848 Single : 1;",
                                "SIG_VALTYPE_ 300 Plain : 1;", "SIG_VALTYPE_ 2147483848 Double :2;",
                                "SIG_VALTYPE_ 2147483848 Tight:1;"});
    EXPECT_EQ(found.floatingPoint, (QStringList{"Single", "Double", "Tight"}));
    ASSERT_EQ(found.rows.size(), 2u);
    EXPECT_EQ(found.rows[0][Signal] + found.rows[1][Signal], "WholePlain");
}

TEST(CanProfileFile, KeepsTheValuesThatTheTesterTakes)
{
    const QString path = test::putFile(
        "C:\\Old.can", "[common]\r\nDataReqs=3\r\nComment=Old\r\n"
                       "[Data00]\r\nID=16\r\nName=A\r\nBits=8\r\nScale=0.5\r\nOffset=-4\r\n"
                       "[Data01]\r\nID=17\r\nName=B\r\nBits=8\r\nSign=\r\nUnit=V\r\nCalculate=X/2\r\n");
    const Profile profile = test::must(readProfile(path));
    ASSERT_EQ(profile.rows.size(), 3u);
    EXPECT_EQ(profile.missing, 1);
    EXPECT_EQ(profile.rows[0][Sign], isSigned);
    EXPECT_EQ(profile.rows[1][Sign], isUnsigned);
    EXPECT_EQ(profile.rows[1][Unit], "V");
    test::must(writeProfile("C:\\New.CAN", {"New", {profile.rows[0], profile.rows[1], {}, profile.rows[2]}}));
    EXPECT_EQ(
        test::contentOf("C:\\New.CAN"),
        "[Common]\r\nVersion=1\r\nProfileName=New.CAN\r\nComment=New\r\nDataReqs=2\r\n"
        "[Data00]\r\nID=16\r\nName=A\r\nByteNum=0\r\nBits=8\r\nBit0=0\r\nLittleEndian=1\r\nSign=Signed\r\n"
        "Calculate=0.500 *X - 4.000\r\nUnit=\r\nComment=\r\nWriteData=\r\n"
        "[Data01]\r\nID=17\r\nName=B\r\nByteNum=0\r\nBits=8\r\nBit0=0\r\nLittleEndian=1\r\nSign=Unsigned\r\n"
        "Calculate=X/2\r\nUnit=V\r\nComment=\r\nWriteData=\r\n");
    for (const char *content : {"", "\x01\x02\0\xFF"})
        EXPECT_FALSE(readProfile(test::putFile("C:\\Bad.CAN", content)));
}

TEST(CanProfileCheck, NamesTheFirstFault)
{
    EXPECT_EQ(faultOf({signal("Temp"), signal("Volt", "64", "X*2"), {}, signal("Temp")}), "");
    EXPECT_EQ(faultOf({signal("My Temp")}), "0,1: <space> is not a legal character in signal names: My Temp");
    EXPECT_EQ(faultOf({signal("Temp"), signal("A"), signal("TEMP ")}), "2,1: TEMP  is not a unique name.");
    EXPECT_EQ(faultOf({signal("T", "8", "(X")}), "0,7: Invalid expression when X = 0 in \"(X\"");
    EXPECT_EQ(faultOf({signal("T", "8", "1/(X-200)")}),
              "0,7: Invalid expression when X = 200 in \"1/(X-200)\"");
    EXPECT_NE(faultOf({signal("T", "8", "0,1*X")}), "");
    EXPECT_EQ(faultOf({signal("T", "", "X")}), "0,7: Invalid expression when X = 0 in \"X\"");
    SignalRow misplaced = signal("T");
    misplaced[ByteNum].clear();
    EXPECT_EQ(faultOf({misplaced}), "0,2: ByteNum of the signal \"T\" must be a whole number from 0 to 8.");
}

TEST(CanProfileFile, KeepsTheLettersOfEveryScript)
{
    SignalRow row = signal("电压");
    row[Unit] = "kΩ";
    row[Comment] = "绝缘电阻";
    EXPECT_EQ(faultOf({row}), "");
    test::must(writeProfile("C:\\Pack.CAN", {"电池包", {row}}));
    const Profile stored = test::must(readProfile("C:\\Pack.CAN"));
    EXPECT_EQ(stored.description, "电池包");
    EXPECT_EQ(stored.rows, SignalRows{row});
}

TEST(CanProfileRows, AreProposedTypedAndOrdered)
{
    struct Case {
        const char *byte, *bits, *nextByte, *nextBits;
    };
    for (const Case &c : {Case{"0", "8", "1", "8"}, Case{"7", "16", "1", "8"}, Case{"2", "5", "2", "3"},
                          Case{"2", "", "0", "8"}}) {
        SignalRows rows{signal("A", c.bits), {}};
        rows[0][ByteNum] = c.byte;
        proposeSignal(rows, 1);
        EXPECT_EQ(rows[1],
                  (SignalRow{"", "", c.nextByte, c.nextBits, "0", littleEndian, "", "X", "", "", ""}));
    }

    EXPECT_EQ(typedCell(Bits, "70"), "63");
    EXPECT_EQ(typedCell(ByteNum, "9"), "7");
    EXPECT_EQ(typedCell(ID, "900000000"), "536870911");
    EXPECT_EQ(typedCell(ID, "many"), std::nullopt);
    EXPECT_EQ(typedCell(Calculate, "IF(X<5,1,2)*(0,1*X)"), "IF(X<5,1,2)*(0.1*X)");

    const auto at = [](const char *id, const char *byte) { return SignalRow{id, "S", byte}; };
    SignalRows rows{at("300", "2"), {}, at("", "1"), at("256", "4"), at("256", "0")};
    orderSignals(rows);
    EXPECT_EQ(rows, (SignalRows{at("256", "0"), at("256", "4"), at("300", "2"), at("", "1"), {}}));
}

} // namespace canedit
