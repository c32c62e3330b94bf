#pragma once

#include "records/fields.h"

#include <array>
#include <cstddef>

// What the processor boards of the high-power model send and take over UDP.
namespace records {

inline constexpr u16 r950MeasurementPort = 16387;
inline constexpr int r950BlockSize = 24;

// The lock that the board loader holds while it runs; the engine then leaves the boot loaders to it.
inline constexpr char boardLoaderLock[] = "TREVIK_BOARD_LOADER";

enum class R950Request : u8 { Readings = 0, ReadCalibration = 1, WriteCalibration = 2 };
enum class R950LoaderCommand : u8 { Identify = 0, Begin = 3, Block = 4, End = 8 };
enum class R950Product : u8 {
    Controller = 1,
    Brick,
    Auxiliary,
    MiniBrick,
    MiniAuxiliary,
    Pic = 16,
    R560Controller = 32,
    R560Brick,
    R560ComboController,
    R560ComboBrick
};

#pragma pack(push, 1)

struct ETHERDATA_STRUCT_T {
    u16 DAC1_5608, DAC2_5608;
    u16 Battery_Vsense, HS_Vsense, LS_Vsense;
    u16 LEM1_Isense, LEM2_Isense;
    u16 PWM_Duty, Status_Flags;
};

struct ETHERCONFIG_STRUCT_T {
    u16 Vsense_Scalar;
    i16 Vsense_Offset;
    u16 Other_Scalar1;
    i16 Other_Offset1;
    u16 Other_Scalar2;
    i16 Other_Offset2;
};

// The head of a boot loader's frame; a block of the image follows it.
struct TCPDU {
    std::array<u8, 2> LIA_TAG{0x5A, 0xA5};
    u16 Target_ID = 0;
    u16 Control_seq = 0;
    R950LoaderCommand Command = R950LoaderCommand::Identify;
};

struct R950LoaderReply {
    TCPDU head;
    u8 product;
    u8 Spare[2];
    u16 Target_ID;
    std::array<u8, 4> address; // in dotted order
};

// Asks an auxiliary board who it is, on the measurement port. The reply's first data byte is its product.
struct TPCMsg {
    Text8<12> Header{'T', 'V', 'K', 'R', '9', '5', '0', 'B', 'R', 'I', 'C', 'K'};
    u16 Cmd = 0;
    std::array<u8, 484> AsBytes{};
};

#pragma pack(pop)

static_assert(sizeof(ETHERDATA_STRUCT_T) == 18 && sizeof(ETHERCONFIG_STRUCT_T) == 12 && sizeof(TCPDU) == 7);
static_assert(offsetof(R950LoaderReply, Target_ID) == 10 && sizeof(R950LoaderReply) == 16
              && sizeof(TPCMsg) == 498);

} // namespace records
