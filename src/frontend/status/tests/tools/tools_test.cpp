#include "frontend/status/tests/desk.h"

#include "testing/leftovers.h"

#include <QToolBar>

namespace {

using namespace frontend;
using namespace test;

TEST(Tools, StartTheirPrograms)
{
    Laboratory lab;
    lab.bind();
    Desk desk;
    for (const auto &[item, program] : {std::pair("mnuProcedureEditor", "ProcedureWorkbenchProject"),
                                        {"mnugraph", "KVELclient2"},
                                        {"mnuDataViewer", "DataScope2"},
                                        {"mnuEditWaveform", "TvkWaveForm"},
                                        {"mnuPrintBarcode", "TvkPrintBarcode"}}) {
        click(desk.window, item);
        EXPECT_TRUE(lab.runUntil([&] { return leftovers().join('\n').contains(program); })) << program;
        endLeftovers(program);
    }
    EXPECT_THAT(lab.user->seen(), testing::IsEmpty());
}

TEST(Tools, OpenOnceWithADoubleClick)
{
    Laboratory lab;
    lab.bind();
    Desk desk;
    QToolBar &bar = child<QToolBar>(desk.window, "Toolbar1");
    QWidget *button = bar.widgetForAction(&child<QAction>(desk.window, "mnuProcedureEditor"));
    for (int times = 0; times < 2; ++times) {
        QTest::mouseClick(button, Qt::LeftButton);
        QTest::lastMouseTimestamp -= QTest::mouseDoubleClickInterval;
    }
    const auto editors = [] { return leftovers().join(' ').count("ProcedureWorkbenchProject"); };
    EXPECT_TRUE(lab.runUntil([&] { return editors() > 0; }));
    EXPECT_EQ(editors(), 1);
    endLeftovers("ProcedureWorkbenchProject");
}

} // namespace
