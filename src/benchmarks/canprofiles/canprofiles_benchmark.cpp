/*
 * Writes a profile of 1,000 signals, then times the editor as it opens the file, checks it and
 * saves it under the same name. The bytes must be the same afterwards and the operator must have
 * seen no message, so the time is that of a full and faultless pass.
 */
#include "benchmarks/figures.h"
#include "editors/canprofile/core/profilefile.h"
#include "editors/canprofile/windows/mainform.h"
#include "testing/windows/windows.h"

TEST(CanProfileEditor, OpensChecksAndSavesAThousandSignals)
{
    using namespace canedit;
    Profile profile;
    // Four signals share each number in the first column: n = 5 gives 257 and a third column of 2,
    // n = 999 gives 505 and 6.
    for (int n = 0; n < 1000; ++n)
        profile.rows.push_back({QString::number(256 + n / 4), QString("Cell%1").arg(n),
                                QString::number(n % 4 * 2), "12", "0", littleEndian, isSigned,
                                "0.001*IF(X<2048,X,X-4096)+2", "V", "Voltage of a cell", ""});
    test::must(writeProfile("C:\\Many.CAN", profile));
    const QByteArray before = test::contentOf("C:\\Many.CAN");
    test::Operator person;
    const double seconds = bench::secondsOf([] {
        TTvkCANEditForm window("C:\\Many.CAN");
        window.show();
        test::FileAnswers files({"C:\\Many.CAN"});
        test::click(window, "SaveBtn");
        EXPECT_EQ(files.requests.size(), 1u);
    });
    EXPECT_EQ(test::contentOf("C:\\Many.CAN"), before);
    EXPECT_EQ(person.seen(), QStringList());
    bench::report("a profile of 1,000 signals opened, checked and saved", seconds, 2, "s");
}
