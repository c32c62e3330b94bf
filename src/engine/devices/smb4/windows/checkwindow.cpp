#include "engine/devices/smb4/windows/checkwindow.h"

#include "engine/devices/smb4/link/linkstate.h"

#include <QScreen>

namespace engine::devices::smb4 {

TCheckFWForm::TCheckFWForm(const FirmwareCheck &check)
    : Dialog("CheckFWForm", "Checking and updating controller board firmware"), m_check(check)
{
    using widgets::Cell;
    const auto column = [](const char *title, const char *widest, std::function<Cell(int)> cell) {
        return widgets::Column{
            .title = title, .cell = std::move(cell), .alignment = Qt::AlignHCenter, .widest = widest};
    };
    m_model = new widgets::TableModel(
        {column("Board", "", [](int board) { return Cell(QString::number(board)); }),
         column("Address", "192.168.126.254", [](int board) { return Cell(serverBoard(board)->address.IP); }),
         column("Type", "Not Valid", [](int) { return Cell("SMB4"); }),
         column("Status", "  Checking board  ", [&check](int board) {
             const FirmwareCheck::Status status = check.statusOf(board);
             return Cell(status.text, Qt::black, status.color);
         })});
    m_model->refresh(check.boards());
    widgets::showAllColumns(*add(widgets::tableView("Grid", m_model), 1));

    // To the left of the middle, where the loader's window will appear.
    adjustSize();
    move(screen()->availableGeometry().center() - QPoint(width(), height() / 2));
}

void TCheckFWForm::follow()
{
    m_model->refresh(m_check.boards());
    if (m_check.isOver())
        accept();
}

} // namespace engine::devices::smb4
