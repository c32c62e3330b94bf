/*
 * Gathers what stands above a report's table from the header of a data file. cellHeaderOf() takes
 * the fields common to all files, and then those of the initial data if its kind is among the
 * wanted ones. Each kind has its own take(), and a field that a kind lacks keeps its default. For
 * a page with several cells, merge() folds one header after the other into the first.
 */
#include "datamgmt/reports/discharges/cellheader.h"

#include "datamgmt/reports/core/reportfile.h"
#include "formats/datafile/headerdata.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"

namespace datamgmt {
namespace {

using platform::trimmedText;

void take(CellHeader &header, const records::TInitial2Data &data)
{
    header.Comment = trimmedText(data.Comment);
    header.LotNo = trimmedText(data.LOTno);
    header.TestEndV = data.TestEndV;
    // The temperature is a number in this kind, so the unit is added here; kinds 3 and 5 bring a
    // text.
    header.Temperature = platform::shownNumber(u"0.##", data.TestTemp) + " deg C";
    header.Load = trimmedText(data.LoadResString);
    header.TestCode = trimmedText(data.TestCode);
    header.Storage = trimmedText(data.Storage);
    header.Manufacturer = trimmedText(data.Factory);
    header.TypeCode = trimmedText(data.TypeCode);
}

void take(CellHeader &header, const records::TInitial3Data &data)
{
    header.TypeCode = trimmedText(data.TypeCode);
    header.IECno = trimmedText(data.IECno);
    header.Manufacturer = trimmedText(data.Manufacturer);
    header.ProdDate = data.ProductionDate;
    header.Storage = trimmedText(data.Storage);
    header.Temperature = trimmedText(data.Temperature);
    header.Humidity = trimmedText(data.Humidity);
    // This kind has three end voltages and leaves TestEndV at 0; kinds 2 and 5 do the reverse.
    header.EndV = {data.EndV1, data.EndV2, data.EndV3};
    header.X = {data.XMin, data.XMax};
    header.Y = {data.YMin, data.YMax};
}

void take(CellHeader &header, const records::TInitial5Data &data)
{
    header.Comment = trimmedText(data.Comment);
    header.TypeCode = trimmedText(data.CellType);
    header.LotNo = trimmedText(data.LotNo);
    header.Manufacturer = trimmedText(data.Manufacturer);
    header.ProdDate = data.ProductionDate;
    header.Storage = trimmedText(data.Storage);
    header.Load = trimmedText(data.Load);
    header.Temperature = trimmedText(data.Temperature);
    header.TestCode = trimmedText(data.TestCode);
    header.TestEndV = data.TestEndV;
}

void take(CellHeader &header, const records::TInitial7Data &data)
{
    header.SerialNo = trimmedText(data.SerialNo);
    header.SpecCap = trimmedText(data.SpecCap);
    header.X = {data.XMin, data.XMax};
    header.Y = {data.YMin, data.YMax};
    header.Y2 = {data.Y2Min, data.Y2Max};
}

template<int kind>
void takeInitialData(CellHeader &header, const formats::THeaderData &from, std::initializer_list<int> kinds)
{
    const auto data = initialDataOf<kind>(from);
    // The subtype matters for kind 2 alone, but the expression is compiled for each kind, so every
    // record used here must have an InitDataSubType.
    if (!data || std::ranges::find(kinds, kind) == kinds.end() || (kind == 2 && data->InitDataSubType != 0))
        return;
    // merge() later goes by this kind to choose the fields it compares. It stays 0 when no initial
    // data was taken.
    header.kind = kind;
    take(header, *data);
}

} // namespace

void AxisLimits::include(const AxisLimits &other)
{
    // {1, 4} and {2, 6} become {1, 6}. Automatic limits count as 0 to 0 here.
    min = std::min(min, other.min);
    max = std::max(max, other.max);
}

CellHeader cellHeaderOf(const formats::THeaderData &header, std::initializer_list<int> kinds)
{
    CellHeader result;
    result.TestUnit = platform::trim(header.SystemID);
    result.Comment = platform::trim(header.TestInfo);
    result.ProcName = platform::trim(header.ProcName);
    result.ProcDesc = platform::trim(header.ProcDesc);
    result.StartDate = header.StartDateTime;
    // After the common fields, because kinds 2 and 5 replace the comment from TestInfo by their
    // own.
    takeInitialData<2>(result, header, kinds);
    takeInitialData<3>(result, header, kinds);
    takeInitialData<5>(result, header, kinds);
    takeInitialData<7>(result, header, kinds);
    return result;
}

void CellHeader::merge(const CellHeader &other)
{
    const auto compare = [&](std::initializer_list<QString CellHeader::*> texts) {
        for (QString CellHeader::*text : texts) {
            // Once set, the mark stays: for cells with "A", "B" and "A", the third is compared
            // with "Not identical" and differs as well.
            if (this->*text != other.*text)
                this->*text = "Not identical";
        }
    };
    compare({&CellHeader::TestUnit, &CellHeader::Comment, &CellHeader::ProcName, &CellHeader::ProcDesc});
    // The page covers the time from the earliest start to the latest end.
    StartDate = std::min(StartDate, other.StartDate);
    EndDate = std::max(EndDate, other.EndDate);
    if (other.kind == 3) {
        compare({&CellHeader::TypeCode, &CellHeader::IECno, &CellHeader::Manufacturer, &CellHeader::Storage,
                 &CellHeader::Temperature, &CellHeader::Humidity});
        ProdDate = std::min(ProdDate, other.ProdDate);
    } else if (other.kind == 7) {
        compare({&CellHeader::SerialNo, &CellHeader::SpecCap});
    } else {
        // For the other kinds just the four common texts and the dates of the test are merged; the
        // remaining fields stay those of the first cell.
        return;
    }
    X.include(other.X);
    Y.include(other.Y);
    Y2.include(other.Y2);
}

QString dayText(formats::DateTime date)
{
    // 0 means that the date isn't known, and must not be printed as a day.
    return date == 0 ? QString() : platform::formatDateTime(u"dd.MM.yy", date);
}

} // namespace datamgmt
