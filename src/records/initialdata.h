/*
 * Lays out the start data of a test byte by byte, one struct for each variant. Most variants have
 * two forms: a packed one, which TInitialDataUnit gathers, and one with 16-bit texts and aligned
 * numbers. All begin with InitDataType and InitDataSubType, so the type can be read before the
 * variant is known. Fields that match have the same name in both forms, because layouts.cpp copies
 * them by name. The assertions at the end pin sizes and offsets, so a change that shifts them
 * stops the build.
 */
#pragma once

#include "records/fields.h"

// What the operator enters at the start of a test. InitDataType names the variant.
namespace records {

#pragma pack(push, 1)

// The 25 characters of DisChSch push the later numbers to odd offsets, TestEndV to 289 and
// ManufactureDate to 601, so they have to be copied out and not referred to. A text that fills its
// field has no terminator; read no further than its size.
struct TInitial2Data {
    u16 InitDataType, InitDataSubType;
    Text8<256> Comment;
    float LoadRes;
    Text8<25> DisChSch;
    float TestEndV, TestTemp, SampleRate;
    Text8<50> LOTno, TestCode, Storage, Factory, TypeCode;
    Text8<25> LoadResString, BatchName;
    DateTime ManufactureDate;
};

struct TInitial3Data {
    u16 InitDataType, InitDataSubType;
    Text8<256> Comment;
    Text8<20> TypeCode, IECno, Manufacturer;
    DateTime ProductionDate;
    Text8<20> Storage, Temperature, Humidity;
    float EndV1, EndV2, EndV3;
    float XMin, XMax, YMin, YMax;
};

struct TInitial5Data {
    u16 InitDataType, InitDataSubType;
    Text8<256> Comment;
    Text8<20> CellType, LotNo, Manufacturer;
    DateTime ProductionDate;
    Text8<20> Storage, Load, Temperature, TestCode;
    float TestEndV;
    float XMin, XMax, YMin, YMax;
};

struct TInitial6Data {
    u16 InitDataType, InitDataSubType;
    Text8<256> Comment;
    Text8<20> Load, TestedBy;
    float MinCap, MinPlateauV;
};

struct TInitial7Data {
    u16 InitDataType, InitDataSubType;
    Text8<256> Comment;
    Text8<20> SerialNo, SpecCap;
    float XMin, XMax, YMin, YMax, Y2Min, Y2Max;
};

// This variant has no Comment. Its texts start at offset 4, and five of 20 characters put
// BatchNumber at 104.
struct TInitial8Data {
    u16 InitDataType, InitDataSubType;
    Text8<20> Engineer, TestType, CellType, Manufacturer, Chemistry;
    u16 BatchNumber, UseTo_mA;
    float ReceiptDate, RatedCapacity, OpenCircuitVoltage, ToPct, AtmAh, EndVolts;
    u16 DischargeMode, SampleSize;
    float DischargeValue, Temperature;
    i32 LineColorHot;
    u16 TemperatureType, BatchNumberEXT;
};

struct TInitial10Data {
    u16 InitDataType, InitDataSubType;
    u16 Ptare[48]; // raw counts, for each auxiliary input
};

struct TInitial11Data {
    u16 InitDataType, InitDataSubType;
    Text8<50> CellType, Chemistry, Manufacturer;
    DateTime ExpiryDate;
    Text8<50> SampleID;
    float EndV1, EndV2;
    u16 ChartType;
    Text8<50> ExpiryDateText;
};

// As long as its longest variant, TInitial2Data with 609 bytes. A shorter one uses only the
// beginning, TInitial10Data for instance 100 bytes, and what lies behind that has no meaning.
union TInitialDataUnit {
    TInitial2Data Initial2Data;
    TInitial3Data Initial3Data;
    TInitial5Data Initial5Data;
    TInitial6Data Initial6Data;
    TInitial7Data Initial7Data;
    TInitial8Data Initial8Data;
    TInitial10Data Initial10Data;
    TInitial11Data Initial11Data;
};
using TInitialDataUnion = TInitialDataUnit;

#pragma pack(4)

// Two bytes for each character move LoadRes from 260 to 4 + 512 = 516. DisChSch then ends at 570,
// and two bytes of padding bring TestEndV to 572.
struct VBInitial2Data {
    u16 InitDataType, InitDataSubType;
    Text16<256> Comment;
    float LoadRes;
    Text16<25> DisChSch;
    float TestEndV, TestTemp, SampleRate;
    Text16<50> LOTno, TestCode, Storage, Factory, TypeCode;
    Text16<25> LoadResString, BatchName;
    DateTime ManufactureDate;
};

// ProductionDate falls on 516 + 3 * 40 = 636, a multiple of 4 but not of 8, which the limit of 4
// on the alignment allows.
struct VBInitial3Data {
    u16 InitDataType, InitDataSubType;
    Text16<256> Comment;
    Text16<20> TypeCode, IECno, Manufacturer;
    DateTime ProductionDate;
    Text16<20> Storage, Temperature, Humidity;
    float EndV1, EndV2, EndV3;
    float XMin, XMax, YMin, YMax;
};

struct VBInitial5Data {
    u16 InitDataType, InitDataSubType;
    Text16<256> Comment;
    Text16<20> CellType, LotNo, Manufacturer;
    DateTime ProductionDate;
    Text16<20> Storage, Load, Temperature, TestCode;
    float TestEndV;
    float XMin, XMax, YMin, YMax;
};

struct VBInitial6Data {
    u16 InitDataType, InitDataSubType;
    Text16<256> Comment;
    Text16<20> Load, TestedBy;
    float MinCap, MinPlateauV;
};

struct VBInitial7Data {
    u16 InitDataType, InitDataSubType;
    Text16<256> Comment;
    Text16<20> SerialNo, SpecCap;
    float XMin, XMax, YMin, YMax, Y2Min, Y2Max;
};

// Its fields fall on aligned places by themselves, and its size is no multiple of 4.
#pragma pack(2)

struct VBInitial11Data {
    u16 InitDataType, InitDataSubType;
    Text16<50> CellType, Chemistry, Manufacturer;
    DateTime ExpiryDate;
    Text16<50> SampleID;
    float EndV1, EndV2;
    u16 ChartType;
    // Runs from 422 to 522. With a packing of 4 the struct would be rounded up to 524 bytes, and
    // its assertion below would fail.
    Text16<50> ExpiryDateText;
};

#pragma pack(pop)

// Packed sizes are plain sums, here 4 + 256 + 4 + 25 + 12 + 250 + 50 + 8 = 609.
static_assert(sizeof(TInitial2Data) == 609 && offsetof(TInitial2Data, LoadRes) == 260);
static_assert(offsetof(TInitial2Data, TestEndV) == 289 && offsetof(TInitial2Data, LOTno) == 301);
static_assert(offsetof(TInitial2Data, LoadResString) == 551);
static_assert(offsetof(TInitial2Data, ManufactureDate) == 601);
static_assert(sizeof(TInitial3Data) == 416 && offsetof(TInitial3Data, ProductionDate) == 320);
static_assert(offsetof(TInitial3Data, EndV1) == 388 && offsetof(TInitial3Data, XMin) == 400);
static_assert(sizeof(TInitial5Data) == 428 && offsetof(TInitial5Data, ProductionDate) == 320);
static_assert(offsetof(TInitial5Data, TestEndV) == 408);
static_assert(sizeof(TInitial6Data) == 308 && offsetof(TInitial6Data, MinCap) == 300);
static_assert(sizeof(TInitial7Data) == 324 && offsetof(TInitial7Data, XMin) == 300);
static_assert(sizeof(TInitial8Data) == 152 && offsetof(TInitial8Data, BatchNumber) == 104);
static_assert(offsetof(TInitial8Data, DischargeMode) == 132 && offsetof(TInitial8Data, LineColorHot) == 144);
static_assert(sizeof(TInitial10Data) == 100);
static_assert(sizeof(TInitial11Data) == 272 && offsetof(TInitial11Data, ExpiryDate) == 154);
static_assert(offsetof(TInitial11Data, EndV1) == 212 && offsetof(TInitial11Data, ExpiryDateText) == 222);
static_assert(sizeof(TInitialDataUnit) == 609);
static_assert(sizeof(VBInitial2Data) == 1192 && offsetof(VBInitial2Data, LoadRes) == 516);
static_assert(offsetof(VBInitial2Data, TestEndV) == 572 && offsetof(VBInitial2Data, LOTno) == 584);
static_assert(offsetof(VBInitial2Data, LoadResString) == 1084);
static_assert(offsetof(VBInitial2Data, ManufactureDate) == 1184);
static_assert(sizeof(VBInitial3Data) == 792);
static_assert(sizeof(VBInitial5Data) == 824);
static_assert(sizeof(VBInitial6Data) == 604);
static_assert(sizeof(VBInitial7Data) == 620);
static_assert(sizeof(VBInitial11Data) == 522 && offsetof(VBInitial11Data, ExpiryDate) == 304);
static_assert(offsetof(VBInitial11Data, EndV1) == 412);

} // namespace records
