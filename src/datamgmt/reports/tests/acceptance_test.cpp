#include "datamgmt/reports/tests/cellentry.h"
#include "datamgmt/reports/tests/reportsclient.h"

using namespace test;
using testing::HasSubstr;

namespace {

enum Temperature : quint16 { Cold, Ambient, Hot };

// By the format's offsets: a discharge with 600 mA down to 0.9 V.
QByteArray acceptanceData(Temperature type, float degrees, const QByteArray &TestType = "0",
                          const QByteArray &Manufacturer = "North")
{
    QByteArray data(152, ' ');
    legacy::put(data, 0, std::array<quint16, 2>{8, 0});
    const std::pair<int, QByteArray> texts[] = {
        {4, "A. Smith"}, {24, TestType}, {44, "LR6"}, {64, Manufacturer}, {84, "Zinc"}};
    for (const auto &[offset, text] : texts)
        data.replace(offset, text.size(), text);
    legacy::put(data, 104, std::array<quint16, 2>{5, 1});
    legacy::put(data, 108, std::array{45000.0f, 2500.0f, 1.6f, 80.0f, 34.5f, 0.9f});
    legacy::put(data, 132, std::array<quint16, 2>{0, 10});
    legacy::put(data, 136, std::array{600.0f, degrees});
    legacy::put(data, 148, std::array<quint16, 2>{type, 1});
    return data;
}

constexpr char name[] = "KVEL Report 007";

using AcceptanceReport = ReportsClient;

TEST_F(AcceptanceReport, ComparesTheCellsOfEachTemperature)
{
    // A record a minute with 0.01 Ah: 600 mA.
    const std::string text = printedText(
        name,
        {putDischarge("Lot_A_T17_X.001", {.initialData = acceptanceData(Cold, -20), .minutes = 4}),
         putDischarge("Lot_A_T17_X.002", {.initialData = acceptanceData(Cold, -20), .minutes = 6}),
         putDischarge("Lot_A_T17_X.003", {.initialData = acceptanceData(Ambient, 21.5), .minutes = 9}),
         putDischarge("Lot_A_T17_X.004", {.minutes = 5})}, // was no acceptance test
        [](QWidget &dialog) {
            lookAt(dialog);
            enter(dialog, "sgFtr", 0, 2, "22");
            type(dialog, "Engineer", "B. Jones");
        });
    EXPECT_EQ(user.seen(), QStringList());
    for (const char *part :
         {"Test Type Acceptance Manufacturer North Cell Type LR6", "Batch Number 65541 Test Number T17",
          "Engineer B. Jones", "Temperature -20.0 22 °C", "Sample Size 2 1 0",
          "Discharge Current 600.0 mA Average Current 600.0 600.0 mA",
          "Discharge Load xxxxx Ohms Average Load 2.5 2.5 Ohms", "Average Energy 75.0 135.0 mWH",
          "Rated Capacity 2500.0 mAh Average Capacity 50.0 90.0 mAh", "To 80% Cap @ 34.5 mA"})
        EXPECT_THAT(text, HasSubstr(part));
}

TEST_F(AcceptanceReport, LeavesOutWhatCannotBeReadOrIsNoChannel)
{
    const QByteArray initialData = acceptanceData(Hot, 55, "no number", "Wide TEXT of full L");
    const QStringList files = {active + "Lot7.001", putDischarge("Lot7.txt"),
                               putDischarge("Lot7.003", {.initialData = initialData, .minutes = 9})};
    const std::string text = printedText(name, files);
    ASSERT_EQ(user.seen().size(), 1);
    for (const char *part : {"Failed to open data file.", "Lot7.001", "Lot7.txt"})
        EXPECT_THAT(user.seen().first().toStdString(), HasSubstr(part));
    EXPECT_THAT(text, HasSubstr("Test Type Manufacturer Wide TEXT"));
    EXPECT_THAT(text, HasSubstr("Sample Size 0 0 1"));
}

} // namespace
