#pragma once

#include "engine/library/linkedengine.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "testing/bench/tester.h"
#include "testing/windows/lists.h"

#include <QAction>
#include <QTableView>
#include <QTest>

namespace test {

struct SetupBench : Tester {
    explicit SetupBench(const TesterSetup &setup = {}) : Tester(engine::linkedApi(), setup) {}

    // Without boards.
    void bind()
    {
        initialize();
        engine->LoadPosXX();
        for (records::VBPositionData &position : positions)
            position.Stat = records::ChannelState::Available;
    }

    static QString file(const QString &name) { return sysPath + u'\\' + name; }

    // With the first item of its context menu.
    void enterPassword(QWidget &widget)
    {
        user.willAnswer(platform::Button::Ok, "quorvin58");
        widget.actions().at(0)->trigger();
    }

    bool isTold(const QString &text) const
    {
        return eventually([&] { return !user.seen().isEmpty() && user.seen().last().contains(text); });
    }
};

inline QWidget &opened(const QString &name)
{
    if (QWidget *window = openWindow(name))
        return *window;
    throw std::runtime_error(name.toStdString() + " is not open");
}

struct Grid {
    Grid(QWidget &window, const QString &name) : view(child<QTableView>(window, name)) {}

    QModelIndex at(int row, int column) const { return view.model()->index(row, column); }
    QString text(int row, int column) const { return at(row, column).data().toString(); }

    // The editor that the click opens, or null.
    QWidget *click(int row, int column) const
    {
        view.scrollTo(at(row, column));
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, view.visualRect(at(row, column)).center());
        return view.indexWidget(at(row, column));
    }

    void choose(int row, int column, const QString &item) const
    {
        auto *list = qobject_cast<QComboBox *>(click(row, column));
        ASSERT_TRUE(list);
        pick(*list, item);
    }

    QTableView &view;
};

} // namespace test
