#pragma once

#include "records/forward.h"

#include <QtGlobal>

// The library TvkFRAlib, which drives one in-house FRA controller. A call waits for the controller, and for
// the call of another thread. Texts are 8-bit. A request gives 0 when done, 1 without an answer,
// 2 for a wrong answer and 3 when refused.
namespace fralib {

inline constexpr char libraryName[] = "TvkFRAlib";
inline constexpr qint32 interfaceVersion = 3;
inline constexpr qint32 wrongKindOfFile = 1000;
inline constexpr qint32 missingFile = 1001;

extern "C" {

qint32 FRAdllVersion();
qint32 FRAcmdVersion(); // 65535 without an answer
qint32 FRAcexpVersion();

// Stops a running test and brings the controller's programs up to the masters in the folder `Name`.
void InitFRA(const quint32 *IP, const quint16 *Port, const quint16 *Count, const char *Name,
             const char *BasePath);
// Also cuts short what another thread is waiting for.
void CloseFRA();

qint32 PingFRA(); // a records::FraInquiry
void GetFRAStat(records::TFRAStat *Dest);

qint32 FRASetMux(const quint16 *MuxChan);
qint32 FRALoadTest(const quint16 *MuxChan, const char *FileName);
qint32 FRAStartTest();
qint32 ResetFRA(); // always 1

float ComplexMag(const float *X, const float *Y);
float ComplexPhase(const float *X, const float *Y);
}

} // namespace fralib
