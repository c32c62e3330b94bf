#pragma once

#include "records/fields.h"
#include "records/numbers.h"

#include <QtGlobal>

// The records of an indexed data file. Pointers are byte positions from 0; one below 1 points at nothing.
namespace formats::indexed {

using records::DateTime, records::Text8;

inline constexpr int variableCount = 15;

#pragma pack(push, 1)

struct TIndexHdr {
    qint16 Revision, SystemType, FileType;
    Text8<12> TesterID; // ends in "~" when TesterID_EXT holds it
    qint16 TestCh;
    qint32 RecNum;
    qint32 OwnPtr, NextHdrPtr, DataPtr;
    qint16 DataLen; // above 52: each data point has a chamber reading
    qint32 HalfCyclePtr;
    qint32 TestNamePtr;
    qint16 TestNameLen;
    qint32 TestDescPtr;
    qint16 TestDescLen;
    qint32 TestProcPtr;
    qint16 TestProcLen; // in steps; the header row comes on top
    qint32 AIPtr;
    qint16 AIRecs;
    qint32 SBPtr;
    qint16 SBRecs; // 16-bit words in each data point
    float SCap, C_Rate, MaxV, MinV, MaxChI, MaxDisChI;
    quint8 MultiRange;
    DateTime StartDateTime;
    quint8 OnTest;
    qint32 TestInfoPtr;
    qint16 TestInfoLen;
    qint32 AddInitPtr, AddInitLen;
    qint32 AddDataPtr;
    quint8 HasDigIO; // 1: the last auxiliary input is the digital word
    qint16 RegimePos;
    quint16 EVChamberNum;
    qint32 AddSMBHdrPtr, SMBPosSettingsPtr, SMBHeaderSettingsPtr;
    float ParallelR;
    qint32 CANDataReq, CANHeaderStringPtr, CANHeaderStringLen;
    Text8<256> TesterID_EXT;
    quint16 Special_GUI;
    float FPulseV, FPulseI, FPulseT;
};

struct TAddSMBHdr {
    struct Register {
        quint8 unused1[3];
        Text8<32> name;
        quint8 unused2[13];
    };
    quint8 S[63];
    quint8 RegNum;
    std::array<Register, 20> RegPos;
};

// A chamber reading, the auxiliary values, the smart-battery data and the CAN values follow it.
struct TIndexDataPt {
    qint32 RecNum, CycleNumProc;
    qint16 StepNum;
    DateTime PtTime;
    double TestTime, StepTime; // minutes
    float Capacity, Energy, Current, Voltage;
    quint8 Mode; // bits 0-4 the mode code, 5-6 the main mode, 7 a new half-cycle
    quint8 EndCode;
};

struct TIndexEVData {
    qint16 EV_Temp, EV_Hum; // hundredths
};

// How a half-cycle summary and an added-data block start. Both stand between data points.
struct InsertHead {
    qint32 DataPtr; // of the data point behind it
    qint32 OwnPtr;
};

// Older files store only its beginning.
struct TIndexHalfCycleData {
    InsertHead head;
    qint32 RecNum;
    qint32 HalfCyclePtr;
    qint32 CycleNumProc, HalfCycleNumCalc;
    char Mode;
    float Capacity, MeanV, MeanP, Energy;
    double TOn, TTot, TEnd02;
    float IEnd0, VEnd0;
    double TEnd01;
    float VEnd1, VEnd2;
    double HalfCycleTime;
    float FirstPulseR, MeanPulseR, LastPulseR;
    float MeanCurrent, MeanResistance, MeanConductivity, VStart;
    float FirstDCIR, MeanDCIR, LastDCIR, FirstACImp, MeanACImp, LastACImp;
    float VarData[variableCount];
    quint32 GlobFlags;
};

enum class AddedData : quint16 { Impedance = 1, Variables = 2, GlobalFlags = 5 };

// Its payload follows it.
struct TIndexAddData {
    InsertHead head;
    qint32 RecNum;
    qint32 LastDataPtr; // of the data point before it
    qint32 AddDataPtr;
    AddedData AddDataType;
    quint16 AddSubDataType;
    qint32 AddDataRecs, AddDataLength;
};

#pragma pack(pop)

static_assert(sizeof(TIndexHdr) == 427 && offsetof(TIndexHdr, AddDataPtr) == 120);
static_assert(sizeof(TAddSMBHdr) == 1024 && sizeof(TIndexDataPt) == 52);
static_assert(sizeof(TIndexHalfCycleData) == 213 && sizeof(TIndexAddData) == 32);

constexpr bool isIndexedHeader(const TIndexHdr &header)
{
    return header.Revision == 0 && header.SystemType == 0 && header.FileType == 1;
}

} // namespace formats::indexed
