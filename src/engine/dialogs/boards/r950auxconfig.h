#pragma once

#include "platform/result.h"

namespace engine::dialogs {

// The auxiliary processor boards of an R950 system, as System.ini names them.
struct TR950AuxConfig {
    quint8 BoardCnt = 0;
    QString FirstAddr = "192.168.127.80";
    quint16 Port = 16389;

    // Boards without their firmware image are a system event.
    static Result<TR950AuxConfig> GetConfig();
    Result<void> SaveConfig() const;
};

} // namespace engine::dialogs
