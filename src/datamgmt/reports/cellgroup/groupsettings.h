#pragma once

#include "datamgmt/reports/celltest/entries.h"
#include "datamgmt/reports/celltest/scaletable.h"

namespace datamgmt {

// What the operator enters for the test report of a group of cells.
struct GroupSettings {
    enum CommonRow {
        CompanyLogo,
        ReportDate,
        CellBatteryPack,
        Chemistry,
        SponsorPart,
        Manufacturer,
        PartNumber,
        TransmittalNumber,
        LotNumber,
        ProjectEngineer,
        ProjectNumber,
        TestPurpose,
        SizeHeight,
        SizeWidth,
        SizeThickness,
        NominalWeight,
        NominalCapacity,
        DateManufacture,
        DateReceipt,
        NominalDrainTime,
        NominalCurrent,
        TargetResistor,
        DischargeTemperature,
        StorageTime,
        StorageTemperature,
        EnvironmentalTest,
        SystemID,
        Connection,
        DutyCycle,
        NumberCells,
        DischargeDepth,
        Channels,
        DateONDrain,
        DateOFFDrain,
        ScanInterval,
        commonRows
    };
    enum CellColumn {
        Chan,
        Name,
        Serial,
        Pre_Height,
        Pre_Width,
        Pre_Thick,
        Pre_Weight,
        Post_Height,
        Post_Width,
        Post_Thick,
        Post_Weight,
        Resistor,
        FName,
        Mass,
        cellColumns
    };
    using Cell = std::array<QString, cellColumns>;
    enum ScaleColumn {
        Potential = 1,
        Time,
        Temperature,
        Capacity,
        Energy,
        Height,
        Width,
        Thickness,
        Resistance,
        Weight,
        SpecificCapacity
    };

    static QString labelOf(int commonRow);

    std::array<QString, commonRows> common;
    QString ImagePath; // of the header image
    std::vector<Cell> cells;
    VCOList VCOs;
    ScaleTable scaling = usualScaling();
    QString notes, exclusions = "None";
    std::optional<int> decimals; // to which voltages are rounded before they are compared

    QStringList files() const;
    static ScaleTable usualScaling();
};

// The lines of a settings file, and back. What a damaged file lacks stays as it is, but for the notes, which
// belong to other cells.
QStringList linesOf(const GroupSettings &settings);
void takeLines(GroupSettings &settings, const QStringList &lines);

} // namespace datamgmt
