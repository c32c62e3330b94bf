#include "printing/symbols/qrcode.h"
#include "printing/symbols/tests/scanner.h"

using namespace printing;
using test::must;

namespace {

QImage pictureOf(TQRCode &symbol)
{
    symbol.moduleWidth = 3;
    must(symbol.paintBarcode(nullptr));
    QImage picture(symbol.CurrentX(), symbol.CurrentY(), QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    must(symbol.paintBarcode(&painter));
    return picture;
}

struct QRCodeLevel : testing::TestWithParam<TQRCodeECLevel> {
};

TEST_P(QRCodeLevel, ScansInEveryVersionFilledToTheLastByte)
{
    TQRCode symbol;
    symbol.correctionLevel = GetParam();
    for (int version = 1; version <= lastQRVersion; ++version) {
        QByteArray text;
        while (text.size() < dataCapacity(version, GetParam()) - (version < 10 ? 2 : 3))
            text += char('a' + (text.size() * text.size() + version) % 26);
        symbol.code = text;
        ASSERT_EQ(scanner::zxing(pictureOf(symbol), {"-ispure"}), text) << version;
        ASSERT_EQ(symbol.selectedVersion, version);
    }
    symbol.code += 'x';
    EXPECT_FALSE(symbol.paintBarcode(nullptr));
}

INSTANTIATE_TEST_SUITE_P(, QRCodeLevel, testing::Values(LEVEL_L, LEVEL_M, LEVEL_Q, LEVEL_H));

TEST(QRCode, ScansInEveryMode)
{
    TQRCode symbol;
    symbol.processTilde = true;
    for (const auto &[code, scanned] : {
             std::pair("HELLO WORLD", "HELLO WORLD"),
             {"12345678901234ABC:0000000000000x123456/ABCDEFGHIJKLM",
              "12345678901234ABC:0000000000000x123456/ABCDEFGHIJKLM"},
             {"a~~b~d065~e000026~x~", "a~bA0x"},
             {"Zelle Ω 電池", "Zelle Ω 電池"},
         }) {
        symbol.code = code;
        const QImage picture = pictureOf(symbol);
        EXPECT_EQ(scanner::zbar(picture), scanned);
    }

    symbol.setCodeBinary({0x935F, 0xE4AA, '1', 0xFF});
    symbol.structuredAppend = true;
    symbol.structuredAppendIndex = 2;
    symbol.structuredAppendCounter = 3;
    symbol.eci = 20;
    EXPECT_EQ(scanner::zxing(pictureOf(symbol)), QByteArray::fromHex("935F E4AA 31 FF"));
    EXPECT_TRUE(scanner::run("ZXingReader", {}, {pictureOf(symbol)}).contains("symbol 2 of 3"));
}

TEST(QRCode, PaintsNothingWhenTheTextDoesNotFit)
{
    TQRCode symbol;
    symbol.code = "first";
    symbol.AutoFit = true;
    EXPECT_EQ(scanner::zbar(symbol.grab().toImage()), "first");
    EXPECT_EQ(symbol.CurrentX(), 144);

    symbol.autoConfigurate = false;
    symbol.code = QString(18, u'x');
    QImage picture(200, 200, QImage::Format_RGB32);
    picture.fill(Qt::red);
    const QImage untouched = picture.copy();
    QPainter painter(&picture);
    EXPECT_FALSE(symbol.paintBarcode(&painter));
    EXPECT_EQ(picture, untouched);
}

} // namespace
