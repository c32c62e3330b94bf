#include "engine/devices/smb4/windows/loaderwindow.h"

#include "widgets/fields/controls.h"

#include <QApplication>
#include <QClipboard>
#include <QTimer>

namespace engine::devices::smb4 {

TBootloaderForm::TBootloaderForm(LoaderLog &log) : Dialog("BootloaderForm", "BootloaderForm"), m_log(log)
{
    using widgets::Cell;
    constexpr int followMs = 200;
    m_model = new widgets::TableModel(
        {{.title = "Brd #", .cell = [&log](int row) { return Cell(QString::number(log.rows[row].board)); }},
         {.title = "Chan #", .cell = [](int) { return Cell("SMB4 Server"); }, .widest = "SMB4 Server"},
         {.title = "Action",
          .cell = [&log](int row) { return Cell(log.rows[row].action); },
          .widest = "No firmware image. Nothing is erased"},
         {.title = "Response",
          .cell = [&log](int row) { return Cell(log.rows[row].response, {}, {}, log.rows[row].response); },
          .widest = "Version or CRC mismatch. File (1, 12), Loaded (1, 11)"}});
    m_state = add(widgets::label("StateLabel", "State"));
    m_grid = add(widgets::tableView("Grid", m_model), 1);
    widgets::showAllColumns(*m_grid, 18);
    addButton("CopyBtn", "Copy", [this] { copy(); });
    addButton("ClearBtn", "Clear", [this] {
        m_log.rows.clear();
        follow();
    });
    addButton(
        "CloseBtn", "Close", [this] { close(); }, QDialogButtonBox::RejectRole);

    auto *timer = new QTimer(this);
    timer->callOnTimeout(this, &TBootloaderForm::follow);
    timer->start(followMs);
    follow();
}

void TBootloaderForm::follow()
{
    setWindowTitle(QString("Dowloading firmware to board %1 controller").arg(m_log.board));
    m_state->setNum(m_log.state);
    const int rows = int(m_log.rows.size()), before = m_model->rowCount();
    m_model->refresh(rows);
    if (rows > before)
        m_grid->setCurrentIndex(m_model->index(rows - 1, 0));
}

void TBootloaderForm::copy() const
{
    QString text = "Brd #\tChan #\tAction\tResponse\r\n";
    for (const LoaderLog::Row &row : m_log.rows)
        text += QString::number(row.board) + "\tSMB4 Server\t" + row.action + u'\t' + row.response + "\r\n";
    QApplication::clipboard()->setText(text);
}

} // namespace engine::devices::smb4
