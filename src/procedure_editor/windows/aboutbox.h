/*
 * Declares the one call that shows the program's about box.
 */
#pragma once

#include "platform/processes/programversion.h"

class QWidget;

namespace editor {

void showAboutBox(QWidget *parent, platform::ProgramVersion version);

} // namespace editor
