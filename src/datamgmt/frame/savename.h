#pragma once

#include "widgets/windows/filedialogs.h"

namespace datamgmt {

// Asks where to save. Whatever the program writes, it never takes the place of test data.
std::optional<QString> chooseNameToSave(QWidget *parent, widgets::FileRequest request);

} // namespace datamgmt
