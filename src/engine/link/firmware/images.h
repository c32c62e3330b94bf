#pragma once

#include "engine/api/link.h"
#include "engine/base/unit.h"
#include "platform/result.h"

// The firmware images in the installation's root, and the libraries that the engine works with. The exports
// CheckFileVersion and CheckBinVersions belong here. What is wrong is told without waiting for the operator.
namespace engine::link {

Unit &imagesUnit();

bool takesSecondGenImage(int channelBoard);

// The path of the board's image; empty for a number that no board has.
QString FirmwareFileName(int board);

// Whether the footer of the image of that name is sound and its build new enough.
bool CheckBinFileVersion(const QString &name);

// Notes that the board runs the image that is on the disk now.
Result<void> RefreshBinFooter(int board);
// Until the board has all that it needs beside its image, the footer stays forgotten. If the program ends in
// between, CheckBinVersions resets the board in its next run.
Result<void> forgetBinFooter(int board);
bool hasBinFooter(int board);

// The comments of the images that are special builds, each followed by "; ".
QString specialFirmwareNames();

} // namespace engine::link
