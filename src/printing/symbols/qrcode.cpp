#include "printing/symbols/qrcode.h"

#include <QPainter>

namespace printing {
namespace {

constexpr int utf8Designator = 26;

enum ModeIndicator { StructuredAppend = 0b0011, Fnc1First = 0b0101, Eci = 0b0111, Fnc1Second = 0b1001 };

std::optional<int> digitsAt(QStringView text, qsizetype at, int count)
{
    const QStringView digits = text.mid(at, count);
    const bool isNumber =
        std::ranges::all_of(digits, [](QChar each) { return each >= u'0' && each <= u'9'; });
    return digits.size() == count && isNumber ? std::optional(digits.toInt()) : std::nullopt;
}

QString withoutTildes(QStringView text)
{
    QString result;
    for (qsizetype at = 0; at < text.size(); ++at) {
        const QString kind = text.mid(at + 1, 1).toString().toLower();
        if (text[at] != u'~') {
            result += text[at];
        } else if (kind == u"~") {
            result += text[++at];
        } else if (const auto character = digitsAt(text, at + 2, 3); kind == u"d" && character) {
            result += QChar(std::min(*character, 255));
            at += 4;
        } else if (kind == u"e" && digitsAt(text, at + 2, 6)) {
            result += u'0';
            at += 7;
        }
    }
    return result;
}

} // namespace

TQRCode::TQRCode(QWidget *parent) : QWidget(parent)
{
    resize(TQRCode::sizeHint());
}

TBitString TQRCode::headers(const std::vector<int> &values, int designator) const
{
    TBitString stream;
    if (structuredAppend) {
        int parity = 0;
        for (const int value : values)
            parity ^= value ^ (isKanjiValue(value) ? value >> 8 : 0);
        stream.addBits(StructuredAppend, 4);
        stream.addBits(structuredAppendIndex - 1, 4);
        stream.addBits(structuredAppendCounter - 1, 4);
        stream.addBits(parity, 8);
    }
    if (designator >= 0) {
        const int bytes = designator < 1 << 7 ? 1 : designator < 1 << 14 ? 2 : 3;
        stream.addBits(Eci, 4);
        stream.addBits(0b110, bytes);
        stream.addBits(designator, 7 * bytes);
    }
    if (fnc1Mode != NO)
        stream.addBits(fnc1Mode == FIRST ? Fnc1First : Fnc1Second, 4);
    if (fnc1Mode == SECOND)
        stream.addBits(applicationIndicator, 8);
    return stream;
}

Result<TQRBitMap> TQRCode::encode()
{
    const QString text = processTilde ? withoutTildes(code) : code;
    const bool isUtf8 =
        !m_binary && std::ranges::any_of(text, [](QChar each) { return each.unicode() > 0xFF; });
    std::vector<int> values;
    for (const char byte : isUtf8 ? text.toUtf8() : text.toLatin1())
        values.push_back(quint8(byte));
    if (m_binary)
        values = *m_binary;
    const auto isEncodable = [](int value) { return isByteValue(value) || isKanjiValue(value); };
    if (encoding == ENC_AUTO && !std::ranges::all_of(values, isEncodable))
        return failure("A QR symbol takes only bytes and Shift JIS codes.");

    TBitString stream;
    const int first = std::max(preferredVersion, 1);
    for (int version = first; version <= std::min(autoConfigurate ? lastQRVersion : first, lastQRVersion);
         ++version) {
        if (version == first || version == 10 || version == 27) { // where the counts get wider
            stream = headers(values, isUtf8 ? utf8Designator : eci);
            addSegments(stream, values, encoding, version);
        }
        if (stream.bytes().size() > dataCapacity(version, correctionLevel))
            continue;
        selectedVersion = version;
        TQRBitMap symbol(version);
        symbol.placeCodewords(finalCodewords(stream, version, correctionLevel));
        symbol.placeMask(correctionLevel);
        return symbol;
    }
    selectedVersion = -1;
    if (first > lastQRVersion)
        return failure(QString("The version of a QR symbol must be 1 to %1.").arg(lastQRVersion));
    return failure("The text is too long for the QR symbol. Shorten it, or choose less error correction.");
}

Result<void> TQRCode::paintBarcode(QPainter *canvas)
{
    return encode().map([&](const TQRBitMap &symbol) {
        const int extent = symbol.side() * moduleWidth + 2 * marginPixels;
        m_current = {offsetX + extent, offsetY + extent};
        if (!canvas)
            return;
        canvas->fillRect(offsetX, offsetY, width(), height(), backColor);
        const QPoint corner(offsetX + marginPixels, offsetY + marginPixels);
        for (int row = 0; row < symbol.side(); ++row) {
            for (int column = 0; column < symbol.side(); ++column) {
                if (symbol.isBlack(column, row))
                    canvas->fillRect(
                        QRect(corner + QPoint(column, row) * moduleWidth, QSize(moduleWidth, moduleWidth)),
                        barColor);
            }
        }
    });
}

Result<void> TQRCode::paintBarcodeAutoSize(QPainter &canvas)
{
    return paintBarcode(nullptr).and_then([&] {
        QImage picture(m_current + QSize(marginPixels, marginPixels), QImage::Format_RGB32);
        picture.fill(backColor);
        QPainter painter(&picture);
        return paintBarcode(&painter).map([&] {
            painter.end();
            canvas.drawImage(rect(), picture);
        });
    });
}

void TQRCode::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    if (const Result<void> painted = AutoFit ? paintBarcodeAutoSize(painter) : paintBarcode(&painter);
        !painted)
        painter.drawText(rect(), Qt::AlignCenter | Qt::TextWordWrap, painted.error());
}

} // namespace printing
