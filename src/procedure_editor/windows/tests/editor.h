#pragma once

#include "procedure_editor/core/files/procedurefile.h"
#include "procedure_editor/editing/tests/typist.h"
#include "procedure_editor/windows/child.h"
#include "procedure_editor/windows/grid/proceduregrid.h"
#include "procedure_editor/windows/mainform.h"
#include "testing/windows/lists.h"

#include <QTest>

namespace test {

inline const QString procedures = "C:\\Trevik\\Procedur\\";

// The editor as its user works it. Steps count from 1.
class Editor : public testing::Test
{
protected:
    using Column = editor::Column;

    void start(int systemType = editor::systems::standard)
    {
        installSystem(systemType);
        form = std::make_unique<editor::TMainForm>(platform::ProgramVersion{4, 2, 0, 17});
        form->show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(form.get()));
    }

    static QString store(const editor::Procedure &steps, const QString &path)
    {
        formats::TWriteXMLProcFile writer = editor::writerFor(steps, path);
        writer.WBV1 = 4;
        return putFile(path, must(writer.content()));
    }

    editor::Procedure &procedure() { return form->activeChild()->procedure; }
    editor::ProcedureGrid &grid() { return form->activeChild()->grid(); }
    QStringList rows(int step) { return rowsOf(procedure(), step); }

    void clickCell(int step, Column column, int slot = 0, Qt::KeyboardModifiers keys = {})
    {
        const int row = editor::GridLayout(procedure().StepInfo).rowOf({step - 1, slot});
        const QModelIndex cell = grid().model()->index(row, int(column));
        grid().scrollTo(cell);
        QTest::mouseClick(grid().viewport(), Qt::LeftButton, keys, grid().visualRect(cell).center());
    }

    QPoint placeInWindow(int step, Column column, int slot)
    {
        const int row = editor::GridLayout(procedure().StepInfo).rowOf({step - 1, slot});
        const QRect cell = grid().visualRect(grid().model()->index(row, int(column)));
        return grid().viewport()->mapTo(form.get(), cell.center());
    }

    // On whatever lies there, as a mouse does.
    void pointAt(int step, Column column, int slot, bool doubly = false)
    {
        const QPoint place = placeInWindow(step, column, slot);
        if (doubly)
            QTest::mouseDClick(form->windowHandle(), Qt::LeftButton, {}, place);
        else
            QTest::mouseClick(form->windowHandle(), Qt::LeftButton, {}, place);
    }

    void drag(int step, Column column, int firstSlot, int lastSlot)
    {
        QTest::mousePress(form->windowHandle(), Qt::LeftButton, {}, placeInWindow(step, column, firstSlot));
        QTest::mouseMove(form->windowHandle(), placeInWindow(step, column, lastSlot));
        QTest::mouseRelease(form->windowHandle(), Qt::LeftButton, {}, placeInWindow(step, column, lastSlot));
    }

    void typeKeys(const QString &text)
    {
        for (const QChar key : text)
            QTest::keyClick(form->focusWidget(), key.toLatin1());
    }

    // With a click for each cell, as in "Charge|Current|1.5".
    void fill(int step, const QString &cells, Column first = Column::Type, int slot = 0)
    {
        for (int column = int(first); const QString &text : cells.split(u'|')) {
            if (!text.isEmpty()) {
                clickCell(step, Column(column), slot);
                typeKeys(text);
                press(*form, Qt::Key_Return);
            }
            ++column;
        }
    }

    // Clicks the cell, and confirms the dialog that it opens after `act`.
    void inDialog(const QString &name, int step, Column column, int slot, std::function<void(QWidget &)> act)
    {
        bool opened = false;
        onceOpen(name, [&](QWidget &dialog) {
            opened = true;
            act(dialog);
            lookAt(dialog);
            click(dialog, "OKBtn");
            EXPECT_FALSE(dialog.isVisible());
        });
        clickCell(step, column, slot);
        ASSERT_TRUE(opened) << name.toStdString();
    }

    Operator user;
    std::unique_ptr<editor::TMainForm> form;
};

} // namespace test
