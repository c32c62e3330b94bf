#pragma once

#include "procedure_editor/core/vocabulary/codes.h"

class QWidget;

// The drawings that explain a dialog.
namespace editor {

QWidget *derivativePicture(Oper oper); // when an end on a rate of change is met
QWidget *addressingPicture();          // where the bytes of "Set SMB Ext" go

} // namespace editor
