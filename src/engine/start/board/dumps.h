#pragma once

#include <QByteArrayView>

// With DumpDLCheck in Debug.ini, the bytes of a failed check go to files in the system's Dump folder.
namespace engine::start {

enum class DumpKind {
    ProcedureStep = 1,
    ProcedureRecord,
    StatusPoint,
    MarkerStep,
    MarkerRecord,
    LevelStep,
    LevelRecord,
    WaitingReply,
    StatusInPlaceOfBlock,
};

// Either side may be empty. The numbers tell where the bytes belong and become part of the files' names.
void DumpBoardTransfer(int channel, DumpKind kind, QByteArrayView sent, QByteArrayView read, int a = 0,
                       int b = 0);

} // namespace engine::start
