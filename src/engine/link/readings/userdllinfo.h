#pragma once

#include "records/forward.h"

// `step` counts from 0; a negative one has no listing. The head's description stays as the caller has it.
namespace engine::link {

void FillUserDllSystemInfo(records::UserDllSystemInfo &info);
void FillUserDllTestInfo(int channel, int step, records::UserDllTestInfo &info);
void FillUserDllChannelInfo(int channel, int step, records::UserDllChannelInfo &info);

} // namespace engine::link
