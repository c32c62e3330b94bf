#pragma once

#include "records/auxiliary.h"
#include "records/channel.h"
#include "records/compiled.h"
#include "records/initialdata.h"
#include "records/position.h"

// Between the front end's layouts and the packed ones. Numbers keep their bits, a 16-bit character its low
// byte. Spare bytes and padding are not carried: the destination keeps what it held there.
namespace engine::base {

void PackStatusRecord(const records::VBchInfoType &from, records::chInfoType &to);
void UnpackStatusRecord(records::VBchInfoType &to, const records::chInfoType &from);

void PositionDataToVB(const records::PositionData &from, records::VBPositionData &to);
void PositionDataFromVB(const records::VBPositionData &from, records::PositionData &to);
void PositionDataExtToVB(const records::PositionDataExt &from, records::VBPositionDataExt &to);
void PositionDataExtFromVB(const records::VBPositionDataExt &from, records::PositionDataExt &to);

void ChParmFromVB(const records::TVBChParm &from, records::ChParm &to);
void BrdTypeFromVB(const records::TVBBrdTypeStruct &from, records::BrdTypeStruct &to);
void ExtParamFromVB(const records::TVBExtParam &from, records::ExtParam &to);
void AiBoardFromVB(const records::VBAiBoardParam &from, records::AiBoardParam &to);

void Initial2DataFromVB(const records::VBInitial2Data &from, records::TInitial2Data &to);
void Initial3DataFromVB(const records::VBInitial3Data &from, records::TInitial3Data &to);
void Initial5DataFromVB(const records::VBInitial5Data &from, records::TInitial5Data &to);
void Initial6DataFromVB(const records::VBInitial6Data &from, records::TInitial6Data &to);
void Initial7DataFromVB(const records::VBInitial7Data &from, records::TInitial7Data &to);
void Initial11DataFromVB(const records::VBInitial11Data &from, records::TInitial11Data &to);

records::dlAlgParamVB widened(const records::dlAlgParam &step);
records::dlAlgParam narrowed(const records::dlAlgParamVB &step);
records::dlERParamVB widened(const records::dlERParam &condition);
records::dlERParam narrowed(const records::dlERParamVB &condition);

} // namespace engine::base
