#include "frontend/start/tests/desk.h"

#include "records/position.h"
#include "testing/windows/scan.h"

#include <QTest>

namespace test {

using namespace frontend;

Desk::Desk(int channels) : lab({.channels = channels, .fourRanges = false, .temperatures = false})
{
    lab.load();
}

void Desk::open(int channel)
{
    lab.bind();
    state().positions[channel].Stat = ChannelState::Selected;
    openAt(channel);
}

void Desk::openAt(int channel, Aim::From from)
{
    lab.bind();
    openWith({.aim = aimAt(channel, from)});
}

void Desk::openJump(int channel)
{
    lab.bind();
    openWith({.aim = aimAt(channel), .jump = true});
}

void Desk::openWith(const StartOpening &opening)
{
    if (!openStartDialog(mainWindow, opening) || !QTest::qWaitForWindowActive(&dialog()))
        throw std::runtime_error("The dialog did not open: " + told().join(u'|').toStdString());
}

void Desk::catchRequests()
{
    m_catcher.emplace(dll::StartTestDLL, [this](const auto *request) { requests.push_back(*request); });
}

void Desk::enter(const QString &field, const QString &text)
{
    QWidget &widget = child(dialog(), field);
    ASSERT_TRUE(widget.isVisible() && widget.isEnabled()) << field.toStdString() << " takes no text";
    widget.setFocus();
    widget.setProperty(qobject_cast<QComboBox *>(&widget) ? "currentText" : "text", text);
}

QString Desk::textOf(const QString &field) const
{
    const QWidget &widget = child(dialog(), field);
    return widget.property(qobject_cast<const QComboBox *>(&widget) ? "currentText" : "text").toString();
}

void Desk::choose(const QString &procedure)
{
    const QAbstractItemModel &model = *child<QTableView>(dialog(), "ProcGrid").model();
    const QModelIndexList found =
        model.match(model.index(0, 0), Qt::DisplayRole, procedure, 1, Qt::MatchExactly);
    ASSERT_FALSE(found.isEmpty()) << procedure.toStdString() << " is not listed";
    clickCell("ProcGrid", found.first().row(), 0);
}

void Desk::clickCell(const QString &table, int row, int column)
{
    auto &view = child<QTableView>(dialog(), table);
    const QModelIndex cell = view.model()->index(row, column);
    view.scrollTo(cell);
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, view.visualRect(cell).center());
}

void Desk::editCell(int row, int column, const QString &text)
{
    clickCell("AdvProcGrid", row, column);
    press(dialog(), Qt::Key_F2);
    auto *editor = qobject_cast<QLineEdit *>(dialog().focusWidget());
    ASSERT_TRUE(editor) << "the cell has no editor";
    editor->setText(text);
}

void Desk::scan(const QString &code)
{
    const qsizetype shown = lab.window.statusTexts.size();
    test::scan(dialog(), code);
    ASSERT_TRUE(
        eventually([&] { return lab.window.statusTexts.mid(shown).join(u' ').contains("Barcode: "); }));
}

void Desk::pickArchived(const QString &name, const QString &opener)
{
    onceOpen("SelectArchTestForm", [name](QWidget &form) {
        lookAt(form);
        auto &list = child<QListView>(form, "FileList");
        list.selectionModel()->clear();
        list.setCurrentIndex(list.model()->match(list.model()->index(0, 0), Qt::DisplayRole, name).value(0));
        test::click(form, name.isEmpty() ? "CancelBtn" : "SelectBtn");
    });
    click(opener);
}

QStringList Desk::told()
{
    return lab.user->seen().mid(std::exchange(m_told, lab.user->seen().size()));
}

} // namespace test
