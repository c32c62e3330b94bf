#include "datamgmt/reports/singlecell/cellsettings.h"
#include "datamgmt/reports/tests/cellentry.h"
#include "datamgmt/reports/tests/reportsclient.h"
#include "platform/texts/text.h"

#include <QComboBox>

using namespace datamgmt;
using namespace test;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class SingleCellForm : public ReportsClient
{
protected:
    SingleCellForm()
    {
        QImage logo(300, 50, QImage::Format_RGB32);
        logo.fill(Qt::darkCyan);
        logo.save(platform::nativePath(logoPath));
    }

    static QByteArray temperatureInput(const char *unit, float slope, float offset)
    {
        QByteArray bytes(77, 0);
        legacy::putText(bytes, 14, unit);
        legacy::putText(bytes, 29, legacy::packed(slope, offset));
        return bytes;
    }

    // Rests for a minute, falls from 3.2 V with a record a minute, and rests again. The cell warms up.
    // Halfway a restart gives the inputs another unit.
    static QString putTested(const QString &name, int temperatures)
    {
        legacy::Section test{
            .steps = {{"  Rest  "}, {"  Rest  "}, {"Dischrge", " Resis  ", "0,25"}, {"  End   "}},
            .auxInputs = temperatureInput(" C ", 0.01f, 0).repeated(temperatures)};
        legacy::FileBuilder file(test);
        for (int minute = 0; minute <= 120; ++minute) {
            if (minute == 20) {
                test.auxInputs = temperatureInput(" F ", 0.018f, 32).repeated(temperatures);
                file.section(test);
            }
            const bool isLoaded = minute > 0 && minute <= 100;
            file.add({.number = minute + 1,
                      .mode = isLoaded ? 2 : 4,
                      .step = minute > 0 ? 3 : 1,
                      .seconds = 60.0 * minute,
                      .volts = isLoaded ? 3.2 - 0.01 * (minute - 1) : 3.3,
                      .amps = isLoaded ? 12.0 : 0,
                      .ampHours = isLoaded ? 0.2 * (minute - 1) : 0,
                      .aux = {2300, quint16(2300 + 10 * minute)}});
        }
        return putFile(active + name, file.bytes);
    }

    Pdf printedFrom(const QString &file, std::function<void(QWidget &form)> edit)
    {
        return printed("KVEL Report 010", {file}, [=](QWidget &) {
            onceOpen("KVELReport010", [=](QWidget &form) {
                edit(form);
                click(form, "PrnBtn");
                click(form, "CancelBtn");
            });
        });
    }

    static constexpr char logoPath[] = "C:\\Trevik\\Logo.bmp";
};

TEST_F(SingleCellForm, PrintsAPageForEachCutOffVoltage)
{
    const Pdf pdf = printedFrom(putTested("Lot7.001", 2), [&](QWidget &form) {
        click(form, "PrnBtn"); // without a logo
        FileAnswers answers({logoPath});
        click(form, "LogoBtn");
        enter(form, "VCOGrid", 0, 1, "2,755");
        enter(form, "VCOGrid", 1, 1, "1.5");
        lookAt(form);
    });
    EXPECT_THAT(user.seen(), ElementsAre("You must select a valid logo graphics file."));
    ASSERT_EQ(pdf.pageCount(), 2);
    for (int page = 1; page <= 2; ++page)
        keepPicture(pdf.picture(page, 110), QString("SingleCell%1").arg(page));
    // 44 minutes from 3.2 to 2.76 V, during which the cell warms up from 23.1 to 27.6 °C.
    EXPECT_THAT(pdf.text(1).toStdString(),
                HasSubstr("Ambient 23.0 Cell 25.3 Serial 00001 Tco (h) 0.733 Voc (V) 3.300"));
    EXPECT_THAT(pdf.text(1).toStdString(),
                HasSubstr("RL (mΩ) 250.000 Vbar (V) 2.980 Ibar (A) 11.9 E (Wh) 0.0 Q (Ah) 8.8"));
    // Never down to 1.5 V: the discharge's last record stands in.
    EXPECT_THAT(pdf.text(2).toStdString(), HasSubstr("Tco (h) 1.650"));
    EXPECT_THAT(pdf.text(2).toStdString(), HasSubstr("1.50 not reached"));
    EXPECT_THAT(pdf.text(2).toStdString(), HasSubstr("Q (Ah) 19.8 Lab1.1 Page 2 of 2"));
}

// Two cycles, each a charge and an hour's discharge from 4.2 to 3.6 V.
TEST_F(SingleCellForm, CountsTimeAndCapacityFromTheSameDischarge)
{
    legacy::FileBuilder file({.steps = {{" Charge "}, {"Dischrge"}, {"  Loop  "}, {"  End   "}}});
    for (int minute = 0, number = 0; minute < 240; minute += 10) {
        const int inStep = minute % 120, isDischarge = minute / 60 % 2;
        file.add({.number = ++number,
                  .mode = isDischarge ? 2 : 1,
                  .step = isDischarge ? 3 : 2,
                  .cycle = 1 + minute / 120,
                  .seconds = 60.0 * minute,
                  .volts = isDischarge ? 4.2 - 0.01 * (inStep - 60) : 3.6 + 0.01 * inStep,
                  .amps = 1.2,
                  .ampHours = 0.02 * (inStep % 60)});
    }
    const Pdf pdf = printedFrom(putFile(active + "Lot7.001", file.bytes), [&](QWidget &form) {
        FileAnswers answers({logoPath});
        click(form, "LogoBtn");
        enter(form, "VCOGrid", 0, 1, "3.0");
    });
    EXPECT_THAT(pdf.text(1).toStdString(), HasSubstr("Tco (h) 0.833"));
    EXPECT_THAT(pdf.text(1).toStdString(), HasSubstr("Q (Ah) 1.0"));
}

TEST_F(SingleCellForm, OpensWhatItSaved)
{
    const QString path = charts + "Lot7.Rep010";
    const Pdf pdf = printedFrom(putTested("Lot7.001", 0), [&](QWidget &form) {
        FileAnswers answers({logoPath, path, path});
        click(form, "LogoBtn");
        type(form, "Title1Edit", "[Logo] of a title, with a comma");
        type(form, "SerialEdit", "0815");
        enter(form, "VCOGrid", 0, 1, "Auto");
        enter(form, "VCOGrid", 1, 1, "2.7");
        enter(form, "ScaleGrid", ScaleTable::Units, 5, "m");
        enter(form, "ScaleGrid", ScaleTable::GraphMaximum, 2, "x");
        click(form, "SaveBtn");
        type(form, "Title1Edit", "Another");
        enter(form, "VCOGrid", 0, 1, "");
        click(form, "OpenBtn");
        EXPECT_EQ(child<QLineEdit>(form, "Title1Edit").text(), "[Logo] of a title, with a comma");
        EXPECT_EQ(cellText(form, "VCOGrid", 0, 1), "2.7");
        EXPECT_EQ(cellText(form, "ScaleGrid", ScaleTable::Units, 5), "mAh");
        EXPECT_EQ(cellText(form, "ScaleGrid", ScaleTable::GraphMaximum, 2), "4.0");
    });
    EXPECT_THAT(user.seen(), ElementsAre("Invalid entry \"Auto\"", "Invalid entry \"x\""));
    keepPicture(pdf.picture(1, 110), "SingleCellWithoutTemperatures");
    EXPECT_THAT(pdf.text(1).toStdString(), HasSubstr("0815"));
    EXPECT_FALSE(pdf.text(1).contains("Ambient Temperature"));

    QStringList lines = platform::decodeLines(contentOf(path));
    lines.removeOne("[Title 2]");
    CellSettings withoutHeader;
    takeLines(withoutHeader, lines);
    EXPECT_EQ(withoutHeader.Serial, "0815");
    EXPECT_EQ(withoutHeader.Title2, CellSettings().Title2);

    forEachMutation(contentOf(path), [&](const QByteArray &damaged) {
        CellSettings settings;
        takeLines(settings, platform::decodeLines(damaged));
        EXPECT_FALSE(linesOf(settings).isEmpty());
    });
}

TEST_F(SingleCellForm, SettingsOfAnotherCellLeaveTheChosenOneUnderTheReport)
{
    const QString path = charts + "Lot7.Rep010";
    CellSettings saved{
        .FName = putTested("Lot7.001", 0), .Title1 = "Ageing", .Serial = "0815", .Logo = logoPath};
    saved.VCOs.store(0, "2.7");
    putFile(path, linesOf(saved).join("\r\n").toLatin1());
    const Pdf pdf = printedFrom(putTested("Lot8.002", 0), [&](QWidget &form) {
        FileAnswers answers({path});
        type(form, "SerialEdit", "4711");
        user.willAnswer(platform::Button::No);
        click(form, "OpenBtn");
    });
    ASSERT_EQ(user.seen().size(), 1);
    EXPECT_TRUE(user.seen().first().contains("Lot7") && user.seen().first().contains("Lot8"));
    EXPECT_TRUE(pdf.text(1).startsWith("Lot8")) << pdf.text(1).toStdString();
    EXPECT_TRUE(pdf.text(1).contains("Ageing") && pdf.text(1).contains("4711"));
}

} // namespace
