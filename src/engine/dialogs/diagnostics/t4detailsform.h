#pragma once

#include "engine/base/unit.h"

#include <QStringList>

// The channel details of system types 4 and 5, behind the export ShowT4Details.
namespace engine::dialogs {

Unit &t4DetailsWindowUnit();

// The board's detail block; shown only while the window has that channel.
void showDownloadStatus(int channel, const QStringList &values);

} // namespace engine::dialogs
