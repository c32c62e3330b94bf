#pragma once

#include "viewer/core/columns/gridcolumns.h"
#include "viewer/windows/dialogs/choicedialog.h"

class QLineEdit;

namespace viewer {

// Ok stores one value after the other, up to the first that it refuses.
class TEditMassForm : public ChoiceDialog
{
public:
    TEditMassForm(CellSize &inUse, const CellSize &ofHeader, QWidget *parent);

private:
    void display(const CellSize &size);
    bool OkButtonClick(CellSize &inUse);

    std::array<QLineEdit *, std::tuple_size_v<CellSize>> m_edits{};
};

} // namespace viewer
