/*
 * Names the record types of both namespaces without their layouts, so that a header can declare
 * functions that take or return them without pulling in the definitions. A reference, a pointer or
 * a function declaration needs no more than this, even one that returns a record by value. Code
 * that reads a field, takes a size or creates a record has to include the header that defines it.
 */
#pragma once

// The records that headers only pass on.
namespace records {

struct AiBoardParam;
struct AiParam;
struct AuxScreenRecord;
struct AIextThermParam;
struct StoredCombChan;
struct BrdTypeStruct;
struct CdParm;
struct ChannelMeasurements;
struct ChannelReadings;
struct ChannelScales;
struct chInfoType;
struct ChParm;
struct DetailedScreenRecord;
struct dlAlgParam;
struct dlAlgParamVB;
struct dlERParam;
struct dlERParamVB;
struct dtType;
struct EndParam;
struct ETHERCONFIG_STRUCT_T;
struct ETHERDATA_STRUCT_T;
struct ExtParam;
struct HeaderType;
struct IntermediateScreenRecord;
struct LimitParam;
struct MdlParam;
// The keyword has to match the definition: a type that is declared as a struct and defined as a
// union doesn't compile.
union MsgType;
struct PositionData;
struct PositionDataExt;
struct RunningStep;
struct StepParam;
struct TAdvancedStartData;
struct TAIBuf;
union TAuxBlockData;
struct TAuxBlockSettings;
struct TBinFooter;
struct TClient;
struct TCombChan;
struct TCommCounters;
struct TDebugData;
struct TDebugSwitches;
struct TEVChamberStatus;
struct TFRA01_Recv;
struct TFRADataPoint;
struct TFRAStat;
struct TInitial11Data;
struct TInitial2Data;
struct TInitial3Data;
struct TInitial5Data;
struct TInitial6Data;
struct TInitial7Data;
// This is the union's own name. Its alias TInitialDataUnion can't be declared this way.
union TInitialDataUnit;
struct TMaintDigIO;
struct TRawAuxReadings;
struct TRegimeSlot;
struct TSMBPosSettings;
struct TSMBrawData;
struct TSMBsetup;
struct TSMBstatus;
struct TSpecial_GUI_Data05;
struct TStartTestParams;
struct TSWDigXref;
struct TSysEventStruct;
struct TSystemRecord;
struct TVBBrdTypeStruct;
struct TVBChParm;
struct TVBExtParam;
struct TVoltDivSpec;
struct Type18ChamberRecord;
struct UserDllChannelInfo;
struct UserDllSystemInfo;
struct UserDllTestInfo;
struct VBAiBoardParam;
struct VBAiPanelParam;
struct VBAiParam;
struct VBchInfoType;
struct VBInitial11Data;
struct VBInitial2Data;
struct VBInitial3Data;
struct VBInitial5Data;
struct VBInitial6Data;
struct VBInitial7Data;
struct VBPositionData;
struct VBPositionDataExt;

} // namespace records

namespace records::remote {

struct TAsSetOutputDirectMode;
struct TAsSMBGenericWrite;
struct TAsSMBPosSetup;
struct TAsSMBScanField;
struct TAsSMBWriteBytes;
struct TCalDates;
struct TSMBInfoStatus;
struct TSMBScanListEntry;
struct TUDPData;

} // namespace records::remote
