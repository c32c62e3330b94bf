#include "formats/formation/trayxml.h"
#include "platform/time/datetime.h"
#include "testing/mutation.h"
#include "testing/support.h"
#include "utilities/statustray/core/trayresult.h"

#include <QDateTime>
#include <QtEndian>

using namespace statustray;

namespace {

// A file of the old binary form, by the places of its fields.
class OldFile
{
public:
    OldFile(int columns, int rows, int cells, int level) : m_cells(cells), m_level(level)
    {
        put(122, quint16(columns));
        put(124, quint16(rows));
        put(142, quint16(cells));
        put(144, quint16(level));
    }

    template<typename T>
    OldFile &put(qsizetype offset, T value)
    {
        qToLittleEndian(value, content.data() + offset);
        return *this;
    }
    OldFile &text(qsizetype offset, QByteArrayView text)
    {
        put(offset, qint32(content.size())).put(offset + 4, quint16(text.size()));
        content += text;
        return *this;
    }
    OldFile &layout(QByteArrayView text)
    {
        put(128, qint32(content.size()));
        content += text;
        put(134, qint32(content.size()));
        content += QByteArray(3 * m_cells, '\2');
        put(138, qint32(content.size()));
        return *this;
    }
    OldFile &cell(int grade, const QByteArray &end = QByteArray(3, '\0'))
    {
        constexpr std::array sizes{0, 8, 50, 106, 126, 382, 638};
        const qsizetype start = content.size();
        content += QByteArray(sizes[size_t(m_level)], '\0');
        put(start + 4, qint32(grade));
        if (m_level == 6)
            content.replace(start + 382, end.size(), end);
        return *this;
    }

    QByteArray content{146, '\0'};

private:
    const int m_cells, m_level;
};

QByteArray xmlFile()
{
    formats::FormationFile tray{.SystemID = "F1", .MfgCode = "LOT7 Operator: Ann", .ProcName = "First.000"};
    tray.header.TrayNo = 7;
    tray.header.TrayColumns = 2;
    tray.header.TrayRows = 1;
    tray.header.EndDateTime = platform::encodeDateTime(QDate(2024, 5, 6), QTime(7, 8, 9));
    tray.header.Cells = 2;
    formats::TXMLTrayFile xml("C:\\T1.Tray.007");
    xml.WriteHeader(tray, 45000);
    formats::FormCellData cell{.L1 = {.CellNo = 2, .ChannelNo = 1, .Grade = 3}};
    cell.L2.GradeCapacity = 2.5F;
    cell.L2.CoulEff = std::numeric_limits<float>::quiet_NaN(); // of a cell that was never charged
    xml.WriteData(1, 1, cell);
    xml.WriteData(2, 1, {.L1 = {.CellNo = 1, .ChannelNo = 2, .Grade = -12}});
    test::must(xml.WriteAndDeactive());
    return test::contentOf(xml.FileName);
}

} // namespace

TEST(BinaryTray, HasItsCellsWhereTheLayoutSays)
{
    const QByteArray file =
        OldFile(2, 2, 3, 1).text(56, "F1 \xB5").layout("1,2,0,3,").cell(1).cell(-9).cell(0).content;
    const TrayResult tray = test::must(LoadBinaryTrayFile(file));
    EXPECT_EQ(tray.places(), (std::vector{1, 2, 0, 3}));
    EXPECT_EQ(tray.SystemID, QString("F1 µ"));
    EXPECT_EQ(gradeText(tray.cells[1]), "Grade 1");
    EXPECT_EQ(gradeText(tray.cells[2]), "Slave I");
    EXPECT_EQ(gradeText(tray.cells[3]), "Empty");

    const TrayResult scrambled =
        test::must(LoadBinaryTrayFile(OldFile(4, 1, 4, 1).layout("1,2,3,4,SCRAMBLE4,3,2,1,").content));
    EXPECT_EQ(scrambled.places(), (std::vector{1, 2, 3, 4}));
    for (int cell = 1; cell <= 4; ++cell)
        EXPECT_EQ(scrambled.cells[size_t(cell)].TrayDefXref, 5 - cell);
}

TEST(BinaryTray, IsReadAtEachLevel)
{
    for (int level = 1; level <= 6; ++level) {
        const QByteArray file = OldFile(2, 1, 2, level).layout("1,2,").cell(4).cell(5, "\7\3\2").content;
        const TrayResult tray = test::must(LoadBinaryTrayFile(file));
        EXPECT_EQ(gradeText(tray.cells[1]), "Grade 4") << level;
        EXPECT_EQ(gradeText(tray.cells[2]), level == 6 ? "End Fail" : "Grade 5") << level;
        const TrayResult torn = test::must(LoadBinaryTrayFile(file.chopped(1)));
        EXPECT_EQ(gradeText(torn.cells[1]), "Grade 4") << level;
        EXPECT_EQ(gradeText(torn.cells[2]), "Empty") << level;
    }
}

TEST(BinaryTray, IsRefusedWhenItIsDamaged)
{
    const auto file = [] { return OldFile(2, 1, 2, 6).text(56, "F1").layout("1,2,"); };
    ASSERT_TRUE(LoadBinaryTrayFile(file().content));
    EXPECT_TRUE(LoadBinaryTrayFile(file().put(0, qint16(-1)).content));
    for (const QByteArray &damaged :
         {QByteArray(), file().content.first(145), file().content.first(150),
          file().put(0, qint16(1)).content, file().put(56, qint32(-5)).content,
          file().put(56, qint32(INT_MAX)).content, file().put(134, qint32(INT_MAX)).content,
          file().put(138, qint32(-1)).content, OldFile(2, 1, 2, 1).layout("1,2").content,
          OldFile(2, 1, 2, 1).layout("1,x,").content, OldFile(65535, 65535, 2, 1).layout("1,2,").content})
        EXPECT_FALSE(LoadBinaryTrayFile(damaged));
    // Numbers of cells that the tray doesn't have.
    EXPECT_EQ(test::must(LoadBinaryTrayFile(OldFile(3, 1, 2, 1).layout("9,2,1,").content)).places(),
              (std::vector{0, 2, 1}));
}

TEST(XmlTray, IsReadAsTheShellWritesIt)
{
    const QByteArray content = xmlFile();
    // Some older shells wrote a comma.
    for (const QByteArray &file : {content, QByteArray(content).replace("2.5</", "2,5</")}) {
        const TrayResult tray = test::must(LoadXMLTrayFile(file));
        EXPECT_EQ(tray.places(), (std::vector{2, 1}));
        EXPECT_EQ(tray.FormFileHdr.TrayNo, 7);
        EXPECT_EQ(platform::formatDateTime(u"yyyyMMdd hhmmss", tray.FormFileHdr.EndDateTime),
                  "20240506 070809");
        EXPECT_EQ(gradeText(tray.cells[1]), "Error 12");
        EXPECT_EQ(float(tray.cells[2].FormCellData.L2.GradeCapacity), 2.5F);
    }
}

TEST(XmlTray, IsRefusedWhenItIsDamaged)
{
    const QByteArray content = xmlFile();
    const auto changed = [&](const char *from, const char *to) {
        return QByteArray(content).replace(from, to);
    };
    EXPECT_EQ(LoadXMLTrayFile(changed("<Cells>2</Cells>", "")).error(),
              "\"\" is not a valid number for Cells.");
    for (const QByteArray &damaged :
         {QByteArray(), content.first(content.size() / 2), changed("<Cells>2", "<Cells>-2"),
          changed("<Grade>3", "<Grade>x"), changed("TrayData", "Other"),
          changed("<TrayCols>2", "<TrayCols>60000")})
        EXPECT_FALSE(LoadXMLTrayFile(damaged));
}

TEST(TrayFiles, SurviveAnyDamage)
{
    const auto look = [](const Result<TrayResult> &tray) {
        if (!tray)
            return;
        for (const int cell : tray->places())
            gradeText(tray->cells.at(size_t(cell)));
    };
    test::forEachMutation(
        OldFile(2, 1, 2, 6).text(56, "F1").layout("1,2,SCRAMBLE2,1,").cell(1).cell(2).content,
        [&](const QByteArray &file) { look(LoadBinaryTrayFile(file)); });
    test::forEachMutation(xmlFile(), [&](const QByteArray &file) { look(LoadXMLTrayFile(file)); });
}
