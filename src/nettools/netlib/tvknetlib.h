#ifndef TVKNETLIB_H
#define TVKNETLIB_H

/* Drives a tester over the TCP port of its remote control (57560 by default). Plain C, for any host.
 *
 * Call OpenTvkNet, any number of requests, and CloseTvkNet, from one thread at a time. Each request waits for
 * its reply, a second at most, and writes its outputs only when it returns TVKNET_OK. That result says that
 * the tester has answered, not that it has agreed: read the channel's status to see what became of a command.
 *
 * Channels and steps count from 0. Texts are Windows-1252, or UTF-8 where that lacks a letter. A procedure is
 * found by the first 25 characters of its name; one whose name takes more than 25 bytes of UTF-8 isn't found
 * at all. Times are seconds since 1904, less one hour.
 *
 * Stat is 0 for an available channel, 1 selected, 2 active, 3 suspended, 4 completed, 5 problem, 8 start,
 * 9 power failure, 10 no controller (its board is silent, and may still drive the cell), 11 shut down,
 * 12 starting, 14 waiting for its chamber, 15 while its impedance is measured, 20 while its battery is read.
 * With any other the channel can't be used. RF1 is 1 in a charge, 2 in a discharge and 4 in a rest.
 *
 * docs/remote-control.md has a program that uses this library, and what else one has to know. */

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

enum {
    TVKNET_OK = 0,
    TVKNET_NOT_CONNECTED = 1,
    TVKNET_SEND_FAILED = 2, /* the connection is gone: close it and open it again */
    /* Within a second, or the tester asks for a log-in, which this library can't do. A command may still be
       carried out. A suspend that follows may be lost: read whether the channel is suspended. */
    TVKNET_NO_REPLY = 3
};

/* A dotted address, not a name. Closes an earlier connection. */
int32_t OpenTvkNet(const char *IPaddress, uint32_t PortNum);
int32_t CloseTvkNet(void);

/* Echo */
int32_t PingTvkNet_0_0(void);

/* Versions */
int32_t PingTvkNet_1_1(uint16_t *APIVersion, uint8_t *ExeMajor, uint8_t *ExeMinor, uint16_t *ExeBuild,
                       uint8_t *DllMajor, uint8_t *DllMinor, uint16_t *DllBuild, double *ExeDT,
                       double *DllDT);
/* The system; SystemID takes 50 bytes, without a terminator */
int32_t PingTvkNet_1_2(char *SystemID, uint8_t *SystemType, uint16_t *ControllerBoards,
                       uint16_t *TestChannels, uint16_t *AuxBoards, uint16_t *AuxChannels,
                       uint16_t *SMB1Boards, uint16_t *SMB3Boards);
/* Whether a procedure exists; 0 also without a reply */
int32_t PingTvkNet_1_3(const char *PProcName, uint8_t *ProcedurExists);

/* A channel's limits and ranges */
int32_t PingTvkNet_3_1(const uint16_t *Chan, float *TickSpeed, float *Vmax, float *Vmin, float *VSafeMax,
                       float *VSafeMin, float *IR4Chg, float *IR3Chg, float *IR2Chg, float *IR1Chg,
                       float *IR4Dis, float *IR3Dis, float *IR2Dis, float *IR1Dis, float *ISafeChg,
                       float *ISafeDis, float *PBatSafeChg, float *PBatSafeDis, float *PChanSafeChg,
                       float *PChanSafeDis, float *PSVChg, float *PSVDis);
/* Its calibration dates */
int32_t PingTvkNet_3_2(const uint16_t *Chan, double *VChg, double *VDis, double *IChgR4, double *IDisR4,
                       double *IChgR3, double *IDisR3, double *IChgR2, double *IDisR2, double *IChgR1,
                       double *IDisR1);

/* States, voltages and currents of Len channels from Chan on, 128 at most; 0 for those that don't exist */
int32_t PingTvkNet_4_1(const uint16_t *Chan, const uint16_t *Len, uint8_t *PRF1, uint8_t *PRF2,
                       uint16_t *PStat);
int32_t PingTvkNet_4_2(const uint16_t *Chan, const uint16_t *Len, float *PVolts);
int32_t PingTvkNet_4_3(const uint16_t *Chan, const uint16_t *Len, float *PCurrents);
/* Up to 48 auxiliary values, and their units of 4 characters each with one terminator: 193 bytes */
int32_t PingTvkNet_4_4(const uint16_t *Chan, uint16_t *Len, float *PValues);
int32_t PingTvkNet_4_5(const uint16_t *Chan, uint16_t *Len, char *PUnits);
/* The names of the test, into 26, 81, 26 and 81 bytes */
int32_t PingTvkNet_4_6(const uint16_t *Chan, char *PTestName, char *PComment, char *PProcName,
                       char *PProcDesc);
/* The channel's status */
int32_t PingTvkNet_4_7(const uint16_t *Chan, uint8_t *RF1, uint8_t *RF2, uint16_t *Stat, uint32_t *LastRecNum,
                       uint32_t *Cycle, uint16_t *Step, float *TestTime, float *StepTime, float *Capacity,
                       float *Energy, float *Current, float *Voltage, double *TesterTime);
/* The global flags and the channel's 15 variables */
int32_t PingTvkNet_4_8(const uint16_t *Chan, uint32_t *GlobFlags, float *PValues);

/* Sets the global flags */
int32_t PingTvkNet_5_1(const uint32_t *GlobFlags);

/* 6_1 selects a free channel and releases a selected one. 6_2 starts only what this connection has selected,
   if it has selected anything: release a channel that an operator has marked, and select it anew. What was
   refused stays selected for another 6_2, until 6_1 names another channel. The first two arguments of 6_2 are
   not read. */
int32_t PingTvkNet_6_1(const uint16_t *Chan);
int32_t PingTvkNet_6_2(const uint8_t *StartDataType, const uint8_t *StartDataVersion, const char *PTestName,
                       const char *PProcName, const char *PComment, const float *Crate,
                       const uint8_t *ChamberNum);
/* Suspend, resume, reset, archive */
int32_t PingTvkNet_6_3(const uint16_t *Chan);
int32_t PingTvkNet_6_4(const uint16_t *Chan);
int32_t PingTvkNet_6_5(const uint16_t *Chan);
int32_t PingTvkNet_6_6(const uint16_t *Chan);
/* Starts direct mode, and sets its output; CurrentRange is 1 to 4, ChMode 'C', 'D' or 'R' */
int32_t PingTvkNet_6_7(const uint16_t *Chan, const char *PTestName, const float *Current,
                       const float *Voltage, const float *Power, const float *Resistance,
                       const uint8_t *CurrentRange, const uint8_t *ChMode, const float *DataTime,
                       const float *DataV, const float *DataI);
int32_t PingTvkNet_6_8(const uint16_t *Chan, const float *Current, const float *Voltage, const float *Power,
                       const float *Resistance, const uint8_t *CurrentRange, const uint8_t *ChMode);
/* Sets variable 1 to 15 */
int32_t PingTvkNet_6_9(const uint16_t *Chan, const uint8_t *VarNum, const float *VARiable);

/* The smart-battery module; the two texts take 50 bytes each, without a terminator */
int32_t PingTvkNet_7_1(const uint16_t *Chan, uint8_t *SBbrd, uint8_t *SBPos, uint8_t *SBType,
                       uint8_t *ServerVersionMajor, uint8_t *ServerVersionMinor, uint8_t *ClientVersionMajor,
                       uint8_t *ClientVersionMinor, uint8_t *DLLVersionMajor, uint8_t *DLLVersionMinor,
                       uint16_t *DLLCompileNum, char *DLLversionString, char *DLLName, uint32_t *SecsLastRead,
                       uint32_t *SecsLastHeader, uint8_t *Status, uint16_t *BusVolt, int16_t *Temperature);
/* Reads a register of the battery; RegAddr comes back as 0 when that failed */
int32_t PingTvkNet_7_4(const uint16_t *Chan, uint8_t *RegAddr, uint16_t *Data);

#ifdef __cplusplus
}
#endif

#endif
