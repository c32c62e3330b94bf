#pragma once

#include "procedure_editor/editing/gridlayout.h"
#include "procedure_editor/editing/special/smbsteps.h"

class QWidget;

// Each shows its dialog, changes its argument on OK and returns whether it did.
namespace editor {

bool editSmbEnd(QWidget *parent, SmbEnd &end);
bool editSmbVoltAddress(QWidget *parent, SmbAddress &address);
bool editSetSmb(QWidget *parent, QString &ProcString);
bool editSetSmbExt(QWidget *parent, QString &ProcString);
bool editSmbRefresh(QWidget *parent, SmbRefresh &refresh, CellPlace clicked);

} // namespace editor
