#pragma once

#include "records/forward.h"

// Between the front end's layouts and the packed ones. Numbers keep their bits, a 16-bit character its low
// byte. Spare bytes and padding are not carried: the destination keeps what it held there.
namespace records {

void PackStatusRecord(const VBchInfoType &from, chInfoType &to);
void UnpackStatusRecord(VBchInfoType &to, const chInfoType &from);

void PositionDataToVB(const PositionData &from, VBPositionData &to);
void PositionDataFromVB(const VBPositionData &from, PositionData &to);
void PositionDataExtToVB(const PositionDataExt &from, VBPositionDataExt &to);
void PositionDataExtFromVB(const VBPositionDataExt &from, PositionDataExt &to);

void ChParmFromVB(const TVBChParm &from, ChParm &to);
void BrdTypeFromVB(const TVBBrdTypeStruct &from, BrdTypeStruct &to);
void ExtParamFromVB(const TVBExtParam &from, ExtParam &to);
void AiBoardFromVB(const VBAiBoardParam &from, AiBoardParam &to);

void ChParmToVB(const ChParm &from, TVBChParm &to);
void BrdTypeToVB(const BrdTypeStruct &from, TVBBrdTypeStruct &to);
void ExtParamToVB(const ExtParam &from, TVBExtParam &to);
void AiBoardToVB(const AiBoardParam &from, VBAiBoardParam &to);

void Initial2DataFromVB(const VBInitial2Data &from, TInitial2Data &to);
void Initial3DataFromVB(const VBInitial3Data &from, TInitial3Data &to);
void Initial5DataFromVB(const VBInitial5Data &from, TInitial5Data &to);
void Initial6DataFromVB(const VBInitial6Data &from, TInitial6Data &to);
void Initial7DataFromVB(const VBInitial7Data &from, TInitial7Data &to);
void Initial11DataFromVB(const VBInitial11Data &from, TInitial11Data &to);

dlAlgParamVB widened(const dlAlgParam &step);
dlAlgParam narrowed(const dlAlgParamVB &step);
dlERParamVB widened(const dlERParam &condition);
dlERParam narrowed(const dlERParamVB &condition);

} // namespace records
