#pragma once

#include "datamgmt/frame/printedpage.h"
#include "platform/result.h"

namespace datamgmt {

Result<QByteArray> metafileOf(const DrawPage &draw, QSize size); // an enhanced one

} // namespace datamgmt
