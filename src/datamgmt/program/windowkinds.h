#pragma once

#include "datamgmt/shell/mainwindow.h"

namespace datamgmt {

// In the order in which "New Chart" offers them.
std::vector<WindowKind> windowKinds();

} // namespace datamgmt
