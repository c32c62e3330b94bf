/*
 * Each call goes through a plain function pointer, so only a function or a captureless lambda
 * fits; until another is entered, the default answers with a fixed value and no caller needs a
 * null test.
 */
#pragma once

#include "platform/result.h"
#include "records/status.h"

namespace engine::neighbours {

// What lower rooms ask of the board link.
struct Link {
    using Reading = double (*)(int channel, const records::VBchInfoType &status);
    Reading ChannelVoltage = [](int, const records::VBchInfoType &) { return 0.0; };
    Reading ChannelCurrent = [](int, const records::VBchInfoType &) { return 0.0; };
    records::chInfoType (*GetLastReplyBlock)() = [] { return records::chInfoType{.Tag = '4'}; };
    QString (*specialFirmwareNames)() = [] { return QString(); };
    Result<void> (*StartEngineServices)() = []() -> Result<void> { return {}; };
};

Link &link();

} // namespace engine::neighbours
