#pragma once

#include "engine/devices/smbsetup/draft.h"
#include "platform/files/inifile.h"

// ".SMB" files, in which a position's setup is passed on. They know nothing of plug-ins or error checking.
namespace engine::devices::smb {

Result<platform::IniFile> smbFileOf(const PositionDraft &draft, std::size_t mostRows);
void readSmbFile(const platform::IniFile &file, PositionDraft &draft);

} // namespace engine::devices::smb
