/*
 * Gathers the content of the acceptance report from the data files of the tested cells. Each file
 * is first measured by itself, which gives its discharge curve, averages and final amounts. The
 * results are then gone through in the order of the files: the headers supply the texts, a later
 * file overwriting an earlier one, and finished cells are sorted into groups by temperature. At
 * the end each group is reduced to its means.
 */
#include "datamgmt/reports/acceptance/acceptancedata.h"

#include "datamgmt/reports/core/reportfile.h"
#include "formats/datafile/headerdata.h"
#include "formats/datafile/modecodes.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "platform/time/localdates.h"

namespace datamgmt {
namespace {

constexpr double milli = 1000, secondsPerHour = 3600;

struct TFileData {
    formats::THeaderData header;
    std::optional<double> AverageCurrent, AverageLoad; // mA, Ohms
    std::optional<double> MaxCapacity, MaxEnergy;      // mAh, mWh
    GraphCurve curve;
    double MaxX = 0, MaxY = 0;
};

// At the last record of a discharge.
void takeAverages(TFileData &data, const Delivery::Amount &delivered)
{
    // Without time or capacity the quotients below don't exist, and the earlier values stay.
    if (delivered.Time == 0 || delivered.Capacity == 0)
        return;
    // 2 Ah in 7200 s are 1 A, shown as 1000 mA. With 3 Wh the mean voltage is 3 / 2 = 1.5 V, and
    // over 1 A that makes a load of 1.5 ohms.
    const double amperes = delivered.Capacity / (delivered.Time / secondsPerHour);
    data.AverageCurrent = amperes * milli;
    data.AverageLoad = delivered.Energy / delivered.Capacity / amperes;
}

Result<TFileData> measure(const QString &path, const GoOn &goOn)
{
    const Result<std::unique_ptr<ReportFile>> file = openOfChannel(path, goOn);
    if (!file)
        return failure(file.error());
    TFileData data{.header = (*file)->header()};
    const Result<void> read = (*file)->forEachPoint([&](const formats::TTimeData &point) {
        if (point.Mode != formats::mode::discharge)
            return;
        data.curve.points.add(point.Capacity * milli, point.Voltage);
        data.MaxX = std::max(data.MaxX, point.Capacity * milli);
        data.MaxY = std::max(data.MaxY, point.Voltage);
        // Overwritten at each point of a discharge, so the values of the last one remain.
        takeAverages(data, (*file)->delivered());
        // Capacity and energy are set only where a step ends. A discharge that is still running
        // leaves them empty, by which loadAcceptance tells that the cell isn't finished.
        if (formats::endsStep(point.EndCode)) {
            data.MaxCapacity = point.Capacity * milli;
            data.MaxEnergy = point.Energy * milli;
        }
    });
    if (!read)
        return failure(read.error());
    return data;
}

void takeInitialData(THdrData &data, const records::TInitial8Data &initial)
{
    using platform::shownNumber, platform::trimmedText;
    data.TestType = platform::parseInt(trimmedText(initial.TestType)) == 0 ? "Acceptance" : "";
    data.Manufacturer = trimmedText(initial.Manufacturer);
    data.CellType = trimmedText(initial.CellType);
    data.Engineer = trimmedText(initial.Engineer);
    // The number is stored in two halves: an upper half of 1 and a lower one of 5 give 65536 + 5 =
    // 65541.
    data.BatchNum = QString::number(qint32(quint32(initial.BatchNumberEXT) << 16 | initial.BatchNumber));
    data.ReceiptDate =
        initial.ReceiptDate > 0 ? platform::formatDateTime(u"dd/MM/yyyy", initial.ReceiptDate) : QString();
    data.RatedCapacity = shownNumber(u"0.0###", initial.RatedCapacity);
    data.EndVolts = shownNumber(u"0.0###", initial.EndVolts);
    data.EndVoltsFloat = initial.EndVolts;
    // A number beyond the known modes isn't cast; LoadMode then keeps what it had.
    if (initial.DischargeMode <= quint16(LoadMode::Power))
        data.LoadMode = LoadMode(initial.DischargeMode);
    data.LoadValue = initial.DischargeValue;
    data.UseTo_mA = initial.UseTo_mA == 1;
    data.ToPct = initial.ToPct;
    data.AtmAh = initial.AtmAh;
    if (initial.TemperatureType < THdrData::GroupCount)
        data.groups[initial.TemperatureType].Temperature = shownNumber(u"0.0##", initial.Temperature);
}

std::optional<double> meanOf(const std::vector<const TFileData *> &files,
                             std::optional<double> TFileData::*value)
{
    double sum = 0;
    int measured = 0;
    for (const TFileData *file : files) {
        // A missing value adds nothing and isn't counted: 10, none and 20 give 15. If all are
        // missing there is no mean, rather than 0.
        sum += (file->*value).value_or(0);
        measured += (file->*value).has_value();
    }
    return measured > 0 ? std::optional(sum / measured) : std::nullopt;
}

} // namespace

QString THdrData::loadText(datamgmt::LoadMode mode, const QString &mask, const QString &other) const
{
    // Three cases: the number for the test's own kind of load, the other text for a different
    // kind, and an empty text if the kind is unknown.
    return LoadMode == mode ? platform::shownNumber(mask, LoadValue) : LoadMode ? other : QString();
}

printing::TColor colorOf(THdrData::Group group)
{
    // The colours stand in the order of Group, and GroupCount itself is no valid index.
    return std::array{printing::clBlue, printing::clBlack, printing::clRed}[group];
}

THdrData loadAcceptance(ReportReading &reading)
{
    THdrData data;
    std::array<std::vector<const TFileData *>, THdrData::GroupCount> groups;
    // The groups point to elements of files, so it must not be resized or destroyed before the
    // means are taken.
    auto files = reading.readEach<TFileData>(measure);
    // Counted by index because a file without a result is skipped, while names and results must
    // still match.
    for (size_t i = 0; i < files.size(); ++i) {
        if (!files[i])
            continue;
        TFileData &file = *files[i];
        const QString name = platform::baseNameOf(reading.files[qsizetype(i)]);
        // The third part between underscores: "a_b_17_c" gives "17", a name with fewer parts an
        // empty text.
        data.TestNum = name.section('_', 2, 2);
        data.StartDate = platform::dateText(platform::dateOf(file.header.StartDateTime));
        file.curve.color = printing::clGray; // of a cell whose temperature is unknown
        if (const auto initial = initialDataOf<8>(file.header)) {
            takeInitialData(data, *initial);
            if (const size_t group = initial->TemperatureType; group < groups.size()) {
                // Coloured before the test below, so an unfinished cell is drawn in the colour of
                // its group but doesn't count in the means.
                file.curve.color = colorOf(THdrData::Group(group));
                if (file.AverageCurrent && file.MaxCapacity) // its discharge is over
                    groups[group].push_back(&file);
            }
        }
        data.MaxX = std::max(data.MaxX, file.MaxX);
        data.MaxY = std::max(data.MaxY, file.MaxY);
        // Only the curve is moved out; the numbers that the groups still need stay in the file's
        // element.
        data.curves.push_back(std::move(file.curve));
    }
    for (size_t i = 0; i < groups.size(); ++i) {
        TemperatureGroup &group = data.groups[i];
        group.SampleSize = int(groups[i].size());
        group.AverageCurrent = meanOf(groups[i], &TFileData::AverageCurrent);
        group.AverageLoad = meanOf(groups[i], &TFileData::AverageLoad);
        group.MaxEnergy = meanOf(groups[i], &TFileData::MaxEnergy);
        group.MaxCapacity = meanOf(groups[i], &TFileData::MaxCapacity);
    }
    return data;
}

} // namespace datamgmt
