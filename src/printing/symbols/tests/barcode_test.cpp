#include "printing/symbols/barcode.h"
#include "printing/symbols/tests/scanner.h"

using namespace printing;
using test::must;

namespace {

TAsBarcode barcodeOf(TBarcodeType type, const QByteArray &text, bool checksum = false)
{
    TAsBarcode barcode;
    barcode.SetTyp(type);
    barcode.SetText(text);
    barcode.SetChecksum(checksum);
    return barcode;
}

QImage pictureOf(TAsBarcode barcode, double angle = 0)
{
    constexpr int quiet = 50;
    barcode.SetModul(3);
    barcode.SetRatio(barcode.Typ() == bcCode128B ? 1 : 2.5);
    barcode.SetHeight(120);
    barcode.SetLeft(quiet);
    barcode.SetTop(quiet);
    barcode.SetAngle(angle);
    QImage picture(must(barcode.CanvasWidth()) + 2 * quiet, must(barcode.CanvasHeight()) + 2 * quiet,
                   QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    must(barcode.DrawBarcode(painter));
    return picture;
}

QByteArray characters(int first, int last)
{
    QByteArray text;
    while (first <= last)
        text += char(first++);
    return text;
}

TEST(Barcode, ScansAsItsText)
{
    const QByteArray code39 = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-. $/+%";
    QByteArray pairs;
    for (int pair = 0; pair < 100; ++pair)
        pairs += QByteArray::number(pair).rightJustified(2, '0');
    struct Case {
        TBarcodeType type;
        QByteArray text;
        bool checksum = false;
        QByteArray scanned = text;
        // Newer readers undo the pairs of Code 39, and tell the start and stop of Codabar.
        QByteArray decoded = scanned;
    };
    for (const Case &c : std::initializer_list<Case>{
             {bcCode_2_5_interleaved, "01234567895", false, "0123456789"},
             {bcCode39, code39},
             {bcCode39, "CODE 39a", true, "CODE 39R"},
             {bcCode39Extended, "a-1", false, "+A/M1", "a-1"},
             {bcCode93, code39},
             {bcCode93Extended, characters(1, 127)},
             {bcCode128A, characters(' ', '_')},
             {bcCode128B, characters(' ', '~')},
             {bcCode128C, pairs.mid(1), false, pairs},
             {bcCodeEAN128A, "10LOT-7"},
             {bcCodeEAN128B, "10Lot-7"},
             {bcCodeEAN128C, "0101234567890", true, "01012345678904"},
             {bcCodeCodabar, "0123456789-$:/.+", false, "0123456789-$:/.+", "A0123456789-$:/.+B"},
             {bcCodeEAN8, "999638507", true, "96385074"},
             {bcCodeEAN13, "590123412345", true, "5901234123457"},
             {bcCodeUPC_A, "036000291450", true, "036000291452"},
         }) {
        const TAsBarcode barcode = barcodeOf(c.type, c.text, c.checksum);
        QList<QImage> turned;
        for (const int angle : {0, 90, 180, 270})
            turned << pictureOf(barcode, angle);
        EXPECT_THAT(scanner::zxing(turned), testing::AnyOf(c.scanned.repeated(4), c.decoded.repeated(4)))
            << barcode.TypeCaption().toStdString();
    }
}

TEST(Barcode, ScansAtEveryAngle)
{
    for (const double angle : {0, 5, 90, 180, 270, -90})
        EXPECT_EQ(scanner::zbar(pictureOf(barcodeOf(bcCode128B, "7.TRAY"), angle)), "7.TRAY") << angle;
}

TEST(Barcode, ArticleNumbersScanWithEveryParity)
{
    for (char digit = '0'; digit <= '9'; ++digit) {
        TAsBarcode ean = barcodeOf(bcCodeEAN13, digit + QByteArray("12345678901"), true);
        EXPECT_TRUE(scanner::zbar(pictureOf(ean)).startsWith(ean.Text())) << digit;
        for (const TBarcodeType type : {bcCodeUPC_E0, bcCodeUPC_E1}) {
            TAsBarcode upc = barcodeOf(type, QByteArray("52834") + digit + '0', true);
            must(upc.BuildPattern());
            EXPECT_EQ(scanner::zxing(pictureOf(upc)), (type == bcCodeUPC_E1 ? '1' : '0') + upc.Text());
        }
    }
    for (const char *text : {"04", "05", "06", "07"})
        EXPECT_EQ(scanner::zbar(pictureOf(barcodeOf(bcCodeUPC_Supp2, text, true)), {"-Sean2.enable"}), text);
    EXPECT_EQ(scanner::zbar(pictureOf(barcodeOf(bcCodeUPC_Supp5, "52495", true)), {"-Sean5.enable"}),
              "52495");
}

TEST(Barcode, HasThePatternsThatNoDecoderKnows)
{
    const auto pattern = [](TBarcodeType type, const char *text) {
        return must(barcodeOf(type, text).BuildPattern());
    };
    const auto joined = [](const char *groups) { return QByteArray(groups).replace(" ", ""); };
    EXPECT_EQ(pattern(bcCodeMSI, "1234"), joined("60 51515160 51516051 51516060 51605151 51605151 515"));
    EXPECT_EQ(pattern(bcCodePostNet, "07"), joined("51 5151A1A1A1 51A1A1A151 5"));
    EXPECT_EQ(pattern(bcCode_2_5_industrial, " 19 "), joined("606050 6050505060 5060506050 605060"));
    EXPECT_EQ(pattern(bcCode_2_5_matrix, "19"), joined("705050 605060 515150 70505"));
}

TEST(Barcode, RefusesWhatWouldScanAsSomethingElse)
{
    struct Case {
        TBarcodeType type;
        const char *text;
        const char *message;
    };
    for (const Case &c : {
             Case{bcCode128B, "M\xFCller.Oper", "TAsBarcode:Code128 bad Data <Müller.Oper>"},
             Case{bcCode128A, "abc", "TAsBarcode:Code128 bad Data <abc>"},
             Case{bcCode93, "abc", "TAsBarcode:Code93 bad Data <abc>"},
             Case{bcCodeCodabar, "1x", "TAsBarcode:Codabar bad Data <1x>"},
             Case{bcCodeMSI, "1 2", "Barcode must be numeric"},
             Case{bcCodeEAN8, "123456789", "Invalid Text len (EAN8)"},
             Case{TBarcodeType(23), "1", "TAsBarcode: wrong BarcodeType"},
         }) {
        EXPECT_EQ(barcodeOf(c.type, c.text).GetWidth(), failure(c.message));
    }
}

TEST(Barcode, FitsItsModuleAndLimitsItsRatioOnce)
{
    TAsBarcode barcode;
    EXPECT_EQ(barcode.CanvasWidth(), 96);
    for (const auto &[asked, got] : {std::pair(50, 95), {200, 190}, {4655, 4655}, {9000, 4655}}) {
        must(barcode.SetWidth(asked));
        EXPECT_EQ(barcode.GetWidth(), got);
    }

    int changes = 0;
    barcode.OnChange = [&] { must(barcode.BuildPattern()), ++changes; };
    barcode.SetRatio(1.5);
    EXPECT_EQ(std::pair(changes, barcode.Ratio()), std::pair(2, 2.0));
}

} // namespace
