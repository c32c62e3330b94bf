#include "engine/library/linkedengine.h"
#include "engine/prompts/calinputform.h"
#include "engine/prompts/editpermission.h"
#include "engine/prompts/passworddlg.h"
#include "engine/prompts/rights.h"
#include "testing/bench/bench.h"
#include "testing/windows/windows.h"

namespace {

using namespace engine::prompts;
using platform::Button;

TEST(EditPermission, IsGrantedForTheMasterOrTheSessionPasswordAndEndsWithItsWindow)
{
    test::Bench bench(engine::linkedApi());
    bench.initialize();
    test::Operator &user = bench.user;
    const auto answer = [&](const QStringList &texts) {
        for (const QString &text : texts)
            user.willAnswer(Button::Ok, text);
    };
    {
        bool applied = false;
        EditPermission permission([&](bool granted) { applied = granted; });
        const auto grants = [&](const QString &password) {
            permission.withdraw();
            answer({password});
            permission.enterPassword();
            return applied && hasEditPermission();
        };
        EXPECT_FALSE(grants(""));
        EXPECT_FALSE(grants("Quorvin58"));
        answer({"quorvin58", "ours", "our"});
        permission.changePassword();
        EXPECT_FALSE(grants("ours"));
        answer({"quorvin58", "ours", "ours"});
        permission.changePassword();
        EXPECT_TRUE(grants("ours"));
        EXPECT_TRUE(grants("quorvin58"));
        {
            const EditPermission ofAnotherWindow([](bool) {});
            EXPECT_FALSE(applied || hasEditPermission());
        }
        EXPECT_TRUE(grants("quorvin58"));
    }
    EXPECT_FALSE(hasEditPermission());
}

TEST(Prompts, ServicePasswordRightsAndCalibrationValue)
{
    test::Bench bench(engine::linkedApi());
    bench.initialize();
    test::Operator &user = bench.user;
    test::onceOpen("TPasswordDlg", [](QWidget &dialog) {
        test::lookAt(dialog);
        test::type(dialog, "Password", "QWPLTRZN");
        test::click(dialog, "OKBtn");
    });
    EXPECT_TRUE(askServicePassword(nullptr));

    SetOperatorRights(records::flagOf(records::Right::Combine));
    EXPECT_TRUE(requireRight(records::Right::Combine));
    EXPECT_FALSE(requireRight(records::Right::Calibration));

    TCalInputForm form;
    form.ask("Enter the meter's reading", "1,5");
    test::lookAt(form);
    test::press(form, Qt::Key_Return);
    EXPECT_TRUE(test::eventually([&] { return user.seen().contains("1,5 is not a valid number"); }));
    test::type(form, "InputEdit", "1.5");
    form.setOkEnabled(false);
    test::press(form, Qt::Key_Return);
    EXPECT_FALSE(form.OK);
    form.setOkEnabled(true);
    test::press(form, Qt::Key_Return);
    EXPECT_TRUE(form.OK && !form.isVisible());
    EXPECT_EQ(form.Value, 1.5);
}

} // namespace
