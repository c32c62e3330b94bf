#include "frontend/status/tests/desk.h"

#include "testing/leftovers.h"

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

} // namespace
