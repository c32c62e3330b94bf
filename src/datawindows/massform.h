#pragma once

#include "datastore/headertexts.h"
#include "widgets/windows/dialog.h"

class QLineEdit;

namespace datawindows {

// Mass, area and volume of the tested cell. Ok stores one value after the other, up to the first that it
// refuses.
class TEditMassForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TEditMassForm(datastore::CellSize &inUse, const datastore::CellSize &ofHeader, QWidget *parent);

private:
    void display(const datastore::CellSize &size);
    void OkButtonClick();

    datastore::CellSize &m_inUse;
    datastore::CellSize m_shown{};
    std::array<QLineEdit *, std::tuple_size_v<datastore::CellSize>> m_edits{};
};

} // namespace datawindows
