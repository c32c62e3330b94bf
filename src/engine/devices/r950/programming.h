#pragma once

#include "engine/devices/r950/auxlink.h"

#include <QString>
#include <stop_token>

namespace engine::devices {

inline constexpr const char *r950ChannelImages[] = {"R950_PIC.bin", "R950_BRICK.bin", "R950_CONTROLLER.bin"};
inline constexpr char r950AuxImage[] = "R950_Aux.bin";

// One pass over the processor boards, which programs those that wait in their boot loader.
// It takes minutes at worst, and so runs on a thread of its own; that is where the handlers are called.
struct ProgrammingPass {
    std::vector<quint32> addresses;
    quint16 port = 0;
    QString imageFolder;
    std::map<quint32, records::ETHERCONFIG_STRUCT_T>
        calibrations; // by address, for a board that was programmed

    std::function<void()> handOver; // if set, a waiting board ends the pass with this call
    std::function<void(const QString &text)> showStatus;
    std::function<void(quint32 address)> programmed;
    std::function<void(const QString &sentence)> failed;

    std::chrono::milliseconds blockWait{2500};
    std::chrono::milliseconds bootTime{5000};
};

void ProgramThem(AuxLink &link, const ProgrammingPass &pass, const std::stop_token &stop);

} // namespace engine::devices
