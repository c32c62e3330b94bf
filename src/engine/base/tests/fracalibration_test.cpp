#include "engine/base/stores/fracalibration.h"
#include "engine/library/linkedengine.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "testing/bench/bench.h"

using namespace engine::base;
using namespace test;
using platform::valueAt;

namespace {

const QString storedPath = Bench::sysPath + "\\FRAData.cfg";

} // namespace

TEST(FraCalibration, IsBuiltFromTheTextFile)
{
    Bench bench(engine::linkedApi());
    bench.initialize();
    EXPECT_FALSE(must(LoadFRACalInfo(Bench::sysPath, 1)));
    EXPECT_FALSE(platform::fileExists(storedPath));

    const QByteArray text = "Hz\tdeg\tgain\r\n10\t180\t4\tmore\r\n20\t1\t0\r\n30\tx\t2\r\n"
                            + QByteArray("5\t0\t1\r\n").repeated(100);
    putFile(Bench::sysPath + "\\FraMuxData.txt", text);
    VBFRAGetCalInfo(2);

    const QByteArray stored = contentOf(storedPath);
    const auto point = [&](int index) {
        const int offset = 7 * 1600 + 20 * index;
        return std::tuple(valueAt<float>(stored, offset), valueAt<double>(stored, offset + 4),
                          valueAt<double>(stored, offset + 12));
    };
    EXPECT_EQ(point(0), std::tuple(10, M_PI, 0.25));
    EXPECT_EQ(point(1), std::tuple(0, 0, 0));
    EXPECT_EQ(point(2), std::tuple(30, 0, 0));
    EXPECT_EQ(point(79), std::tuple(5, 0, 1));
    EXPECT_EQ(stored.mid(12800), QByteArray(12800, '\0'));
}

TEST(FraCalibration, ReadsBothLayoutsOfTheStoredFile)
{
    Bench bench(engine::linkedApi());
    const QByteArray table = platform::bytesOf(50.0f).toByteArray().leftJustified(12800, '\0');
    for (const QByteArray &content : {table, QByteArray('\1' + table), table.left(20)}) {
        putFile(storedPath, content);
        EXPECT_TRUE(must(LoadFRACalInfo(Bench::sysPath, 1)));
        EXPECT_EQ(+fraCalibration()[0].MuxPos[0][0].Freq, 50);
        EXPECT_EQ(contentOf(storedPath), content);
    }
}
