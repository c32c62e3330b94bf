/*
 * Copies records field by field between the packed layout and the front end's, widening or
 * narrowing the texts on the way. The public functions at the end only choose a direction. Each
 * hands its two records to a carry function, which lists the fields with CARRY, and CARRY leaves
 * the choice of conversion to carryField at compile time. Most lists are templates that serve both
 * directions; the start data only comes from the front end. Functions that fill a given target
 * change just the listed fields, so the rest of it keeps what it held.
 */
#include "records/layouts.h"

#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/fields.h"
#include "records/initialdata.h"
#include "records/numbers.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/procedures/compiled.h"

#include <cstring>

namespace records {
namespace {

// Takes the fields by address, since they may be misaligned.
template<typename From, typename To>
void carryField(const void *from, void *to)
{
    const auto *source = static_cast<const u8 *>(from);
    auto *target = static_cast<u8 *>(to);
    // Equal sizes are settled first, and then the bytes go over as they are, whatever the two
    // types. A pair of texts therefore has to differ in bytes: 50 narrow characters against 25
    // wide ones would be copied without conversion.
    if constexpr (sizeof(From) == sizeof(To)) {
        std::memcpy(target, source, sizeof(To));
    } else if constexpr (std::is_same_v<To, Text16<sizeof(To) / 2>>) {
        // The packed text has to be at least as long as the wide one, in this direction and in the
        // other. If it is longer, its tail is cut off here, and on the way back the target's tail
        // stays untouched.
        static_assert(std::is_same_v<From, Text8<sizeof(From)>> && sizeof(To) / 2 <= sizeof(From));
        for (std::size_t i = 0; i < sizeof(To) / 2; ++i) {
            // The low byte comes first: 'A' becomes 41 00. Each narrow byte is taken as the
            // character of that number, with no other encoding considered.
            target[2 * i] = source[i];
            target[2 * i + 1] = 0;
        }
    } else {
        // A number whose size differs between the layouts ends up here and fails to compile, since
        // its target is no text.
        static_assert(std::is_same_v<To, Text8<sizeof(To)>> && sizeof(From) / 2 <= sizeof(To));
        // Only the low byte of each character is kept, so texts survive up to U+00FF. U+0141,
        // stored as 41 01, turns into 'A'.
        for (std::size_t i = 0; i < sizeof(From) / 2; ++i)
            target[i] = source[2 * i];
    }
}

// Needs two records named from and to in scope, both with a field of that name. decltype of a
// plain member access gives the declared type without the const of from, and the comparisons with
// Text8 and Text16 rely on that.
#define CARRY(field) carryField<decltype(from.field), decltype(to.field)>(&from.field, &to.field)

// clang-format off

void carryStatus(const auto &from, auto &to)
{
    // A new field has to be added to this list too. Nothing reports one that was forgotten: it
    // just isn't carried.
    CARRY(Chan); CARRY(RF1); CARRY(RF2); CARRY(cycle); CARRY(Step); CARRY(current); CARRY(voltage);
    CARRY(status); CARRY(test_time); CARRY(step_time); CARRY(amp_ticks); CARRY(watt_ticks); CARRY(hc_time);
    CARRY(hc_amp_ticks); CARRY(hc_watt_ticks); CARRY(aux_data); CARRY(loopcount); CARRY(lastType);
    CARRY(Lhc_time); CARRY(Lhc_amp_ticks); CARRY(Lhc_watt_ticks); CARRY(Prev_Time); CARRY(Prev_AmpH);
    CARRY(Prev_Watt); CARRY(Rec_Number); CARRY(MRBstate); CARRY(MRBrequest); CARRY(Mcurrent);
    CARRY(Last_DP_Current); CARRY(Flags1); CARRY(HiChByte); CARRY(GOTO_byte1); CARRY(GOTO_byte2);
    CARRY(EXT_WATT_TICKS); CARRY(EXT_HC_WATT_TICKS); CARRY(EXT_LAST_HC_WATT); CARRY(EXT_PREV_WATT);
    CARRY(EV_Temp); CARRY(EV_Hum); CARRY(Tag);
}

void carryPosition(const auto &from, auto &to)
{
    // Each field is reached by its own address, so the order of this list is free and needn't
    // follow either layout.
    CARRY(EVchamber); CARRY(initCycle); CARRY(EndCycle); CARRY(Dref); CARRY(SubLvl); CARRY(Vrate);
    CARRY(Rrate); CARRY(HdrPtr); CARRY(WFStartPtr); CARRY(Mass); CARRY(AddInitInfo); CARRY(AdvVar00);
    CARRY(AdvVar01); CARRY(RegimePos); CARRY(smtbat); CARRY(test); CARRY(testDef); CARRY(datestart);
    CARRY(Stat); CARRY(SMRFlag); CARRY(StSubFlag); CARRY(SMBbrd); CARRY(SMBpos); CARRY(CANpos);
    CARRY(typeX); CARRY(Value); CARRY(ID); CARRY(Volume); CARRY(Area); CARRY(Erate); CARRY(Irate);
    CARRY(PresetData); CARRY(VGain); CARRY(LongDref); CARRY(Prate); CARRY(limtype); CARRY(limvalue);
    CARRY(ends); CARRY(recint); CARRY(vint); CARRY(iInt); CARRY(AbsTRepAlign); CARRY(WFReturnStep);
    CARRY(Flags); CARRY(SmartBatteryFlags); CARRY(PendingEScode); CARRY(PendingFlags); CARRY(LastGoodVoltage);
    CARRY(CrateVal); CARRY(WaveformBlock); CARRY(Spare19); CARRY(DataFileName); CARRY(TestComment);
    CARRY(ProcName); CARRY(ProcComment);
}

void carryPositionExt(const auto &from, auto &to)
{
    CARRY(ProcName); CARRY(ProcDesc); CARRY(EV_FRA_ReportType); CARRY(EV_FRA_ReportInterval);
    CARRY(EV_FRA_LastReport); CARRY(GlobalAuxVal); CARRY(ParallelR); CARRY(ParallelR_amp_ticks);
    CARRY(ParallelR_watt_ticks); CARRY(ParallelR_LastT); CARRY(ParallelR_LastV); CARRY(VarF);
    CARRY(VDivHiR); CARRY(VDivLoR); CARRY(EV_ReleaseTime); CARRY(EV_ReleasedStep);
}

void carryStep(const auto &from, auto &to)
{
    CARRY(SType); CARRY(ILim); CARRY(VLim); CARRY(PLim); CARRY(RLim); CARRY(EndPtr);
}

void carryCondition(const auto &from, auto &to)
{
    CARRY(SType); CARRY(Oper); CARRY(Value); CARRY(SGoto); CARRY(extPos_loopCnt); CARRY(pwrIon);
    CARRY(Range); CARRY(WorkArea);
}

void carryInput(const auto &from, auto &to)
{
    // RGE goes member by member. As a whole it could be carried only if it had the same size in
    // both layouts.
    CARRY(Priority); CARRY(RGE.high); CARRY(RGE.low); CARRY(RGE.Range); CARRY(RGE.engUnit); CARRY(Chan);
    CARRY(Cal); CARRY(Descriptor); CARRY(ConstB); CARRY(ConstC);
}

void carryPanel(const auto &from, auto &to)
{
    CARRY(Kind); CARRY(SubType); CARRY(Linearisation); CARRY(Constants);
    // Inputs hold fields that are converted one at a time, so the array is walked instead of being
    // copied in one piece.
    for (int input = 0; input < auxInputsPerPanel; ++input)
        carryInput(from.Input[input], to.Input[input]);
}

void carryAuxBoard(const auto &from, auto &to)
{
    // The target's number of panels counts, so the source must have at least as many.
    for (std::size_t panel = 0; panel < std::size(to.Panel); ++panel)
        carryPanel(from.Panel[panel], to.Panel[panel]);
}

void carryChannel(const auto &from, auto &to)
{
    CARRY(number); CARRY(chg); CARRY(dis); CARRY(minV); CARRY(maxV);
}

void carryBoard(const auto &from, auto &to)
{
    CARRY(brdType); CARRY(brkType); CARRY(activeChan); CARRY(minorTic); CARRY(ad_speed);
    CARRY(SpecialDevice); CARRY(ACimpInProgress); CARRY(BrdVersion); CARRY(SWFlags); CARRY(FirstChanOnBrd);
    CARRY(PowerFailFlag); CARRY(Flags); CARRY(DoorInterLockFlag); CARRY(SpecialRange); CARRY(RAttn);
    CARRY(SpareA); CARRY(LastERsetPos); CARRY(LastERsetTime); CARRY(PWR_OFF_USER); CARRY(CHG_CD_USER);
    CARRY(ISO_CONN_USER); CARRY(DL_lost_heartbeat);
}

void carryExtension(const auto &from, auto &to)
{
    CARRY(mode); CARRY(ECCmax); CARRY(ELCmax); CARRY(eccslope); CARRY(eccoffset); CARRY(ELCslope);
    CARRY(ELCoffset); CARRY(Idt); CARRY(Vdt); CARRY(extdt); CARRY(Flags); CARRY(EPCslope);
    CARRY(EPCoffset); CARRY(D3); CARRY(D4); CARRY(SlowChannel); CARRY(ECCmaxV); CARRY(ECCminV);
    CARRY(ELCmaxV); CARRY(ELCminV); CARRY(BrdNr); CARRY(BrdPos);
}

} // namespace

// InitDataType is copied but not looked at: the caller has to pick the function that fits the
// variant. LoadRes moves from offset 516 to 260 here, ManufactureDate from 1184 to 601.
void Initial2DataFromVB(const VBInitial2Data &from, TInitial2Data &to)
{
    CARRY(InitDataType); CARRY(InitDataSubType); CARRY(Comment); CARRY(LoadRes); CARRY(DisChSch);
    CARRY(TestEndV); CARRY(TestTemp); CARRY(SampleRate); CARRY(LOTno); CARRY(TestCode); CARRY(Storage);
    CARRY(Factory); CARRY(TypeCode); CARRY(LoadResString); CARRY(BatchName); CARRY(ManufactureDate);
}

void Initial3DataFromVB(const VBInitial3Data &from, TInitial3Data &to)
{
    CARRY(InitDataType); CARRY(InitDataSubType); CARRY(Comment); CARRY(TypeCode); CARRY(IECno);
    CARRY(Manufacturer); CARRY(ProductionDate); CARRY(Storage); CARRY(Temperature); CARRY(Humidity);
    CARRY(EndV1); CARRY(EndV2); CARRY(EndV3); CARRY(XMin); CARRY(XMax); CARRY(YMin); CARRY(YMax);
}

void Initial5DataFromVB(const VBInitial5Data &from, TInitial5Data &to)
{
    CARRY(InitDataType); CARRY(InitDataSubType); CARRY(Comment); CARRY(CellType); CARRY(LotNo);
    CARRY(Manufacturer); CARRY(ProductionDate); CARRY(Storage); CARRY(Load); CARRY(Temperature);
    CARRY(TestCode); CARRY(TestEndV); CARRY(XMin); CARRY(XMax); CARRY(YMin); CARRY(YMax);
}

void Initial6DataFromVB(const VBInitial6Data &from, TInitial6Data &to)
{
    CARRY(InitDataType); CARRY(InitDataSubType); CARRY(Comment); CARRY(Load); CARRY(TestedBy);
    CARRY(MinCap); CARRY(MinPlateauV);
}

void Initial7DataFromVB(const VBInitial7Data &from, TInitial7Data &to)
{
    CARRY(InitDataType); CARRY(InitDataSubType); CARRY(Comment); CARRY(SerialNo); CARRY(SpecCap);
    CARRY(XMin); CARRY(XMax); CARRY(YMin); CARRY(YMax); CARRY(Y2Min); CARRY(Y2Max);
}

// Five texts shrink from 100 bytes to 50 each, which accounts for the whole difference between 522
// and 272 bytes.
void Initial11DataFromVB(const VBInitial11Data &from, TInitial11Data &to)
{
    CARRY(InitDataType); CARRY(InitDataSubType); CARRY(CellType); CARRY(Chemistry); CARRY(Manufacturer);
    CARRY(ExpiryDate); CARRY(SampleID); CARRY(EndV1); CARRY(EndV2); CARRY(ChartType);
    CARRY(ExpiryDateText);
}

// clang-format on

void ChParmFromVB(const TVBChParm &from, ChParm &to)
{
    carryChannel(from, to);
}

void ChParmToVB(const ChParm &from, TVBChParm &to)
{
    carryChannel(from, to);
}

void BrdTypeFromVB(const TVBBrdTypeStruct &from, BrdTypeStruct &to)
{
    carryBoard(from, to);
}

void BrdTypeToVB(const BrdTypeStruct &from, TVBBrdTypeStruct &to)
{
    carryBoard(from, to);
}

void ExtParamFromVB(const TVBExtParam &from, ExtParam &to)
{
    carryExtension(from, to);
}

void ExtParamToVB(const ExtParam &from, TVBExtParam &to)
{
    carryExtension(from, to);
}

void AiBoardFromVB(const VBAiBoardParam &from, AiBoardParam &to)
{
    carryAuxBoard(from, to);
}

void AiBoardToVB(const AiBoardParam &from, VBAiBoardParam &to)
{
    carryAuxBoard(from, to);
}

void PackStatusRecord(const VBchInfoType &from, chInfoType &to)
{
    carryStatus(from, to);
}

// Takes its target first, unlike the other functions here.
void UnpackStatusRecord(VBchInfoType &to, const chInfoType &from)
{
    carryStatus(from, to);
}

void PositionDataToVB(const PositionData &from, VBPositionData &to)
{
    carryPosition(from, to);
}

void PositionDataFromVB(const VBPositionData &from, PositionData &to)
{
    carryPosition(from, to);
}

void PositionDataExtToVB(const PositionDataExt &from, VBPositionDataExt &to)
{
    carryPositionExt(from, to);
}

void PositionDataExtFromVB(const VBPositionDataExt &from, PositionDataExt &to)
{
    carryPositionExt(from, to);
}

dlAlgParamVB widened(const dlAlgParam &step)
{
    // Starts from an initialized record, so a member that carryStep doesn't list has a defined
    // value and not a leftover.
    dlAlgParamVB result{};
    carryStep(step, result);
    return result;
}

dlAlgParam narrowed(const dlAlgParamVB &step)
{
    dlAlgParam result{};
    carryStep(step, result);
    return result;
}

dlERParamVB widened(const dlERParam &condition)
{
    dlERParamVB result{};
    carryCondition(condition, result);
    return result;
}

// The argument's type selects between the overloads for steps and for conditions.
dlERParam narrowed(const dlERParamVB &condition)
{
    dlERParam result{};
    carryCondition(condition, result);
    return result;
}

} // namespace records
